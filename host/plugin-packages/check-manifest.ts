/*
 * Decides whether the parsed manifest of a plugin package can be used, and throws an error that
 * names the first field that is wrong. Each group of rules turns the fields into a list of results
 * that are already worked out, and `demand` looks for the first failed one. `checkManifest` puts
 * the groups in order: the general fields come first, the backend's only when an entry is
 * declared, the theme's only for themes. `hasBackend` asks the backend's rules for a yes or no
 * instead of an error.
 */
import {isRecord} from "../../packages/core"
import {
  isPluginId,
  isPluginVersion,
  isPreviewImage,
  isReservedPluginId,
  isThemeApiVersion,
  type PluginManifest,
} from "../../packages/plugin-core"
import {invalidPackage} from "./package-files"

type Fields = Record<string, unknown>

const isText = (value: unknown): value is string => typeof value === "string"
const isAbsent = (value: unknown) => value === undefined || value === null
const isListOf = (value: unknown, holds: (entry: unknown) => boolean) =>
  Array.isArray(value) && value.every(holds)
/**
 * Returns a check that fits `isListOf`. `isRecord` has to stand first: an entry such as `null`
 * then counts as wrong, where reading a field of it would throw a TypeError.
 */
const hasTexts =
  (...names: string[]) =>
  (value: unknown) =>
    isRecord(value) && names.every(name => isText(value[name]))

/** What a field has to be, in the words that follow its name. */
type Rule = [field: string, isRight: boolean, demand: string]

const anId = "has to be lower-case letters, digits and hyphens, beginning with a letter"

const ownRules = (fields: Fields): Rule[] => {
  const {id, version, name, packageFormat, supportedExtensions, createFileTypes, workspaceViews} = fields
  // All checks run while this list is built, even behind a failed one, so each must bear a value
  // of any type: `name.trim()` is reached only for a text. "id" has two rules, and the one for its
  // shape comes first.
  return [
    ["id", isPluginId(id), anId],
    ["id", !isReservedPluginId(id), "is a name of the application's own"],
    ["version", isPluginVersion(version), 'has to be three numbers, such as "1.0.0"'],
    ["packageFormat", packageFormat === "folivant-plugin-v1", 'has to be "folivant-plugin-v1"'],
    ["name", isText(name) && name.trim() !== "", "has to be a text"],
    [
      "supportedExtensions",
      isListOf(supportedExtensions, isText),
      'has to be a list, such as [".sketch"] or []',
    ],
    [
      "createFileTypes",
      isAbsent(createFileTypes) || isListOf(createFileTypes, hasTexts("id", "label", "extension")),
      "has to be a list of entries with id, label and extension",
    ],
    [
      "workspaceViews",
      isAbsent(workspaceViews) || isListOf(workspaceViews, hasTexts("id", "label")),
      "has to be a list of entries with id and label",
    ],
  ]
}

/**
 * The pattern allows no slash, so "../backend.cjs" is refused as well as "backend.js".
 */
const backendRules = ({backendEntry, backendApiVersion, permissions}: Fields): Rule[] => [
  [
    "backendEntry",
    isText(backendEntry) && /^[\w.-]+\.cjs$/.test(backendEntry),
    'has to be a file name that ends in ".cjs"',
  ],
  ["backendApiVersion", backendApiVersion === 1, "has to be 1"],
  [
    "permissions",
    Array.isArray(permissions) && permissions.includes("node-runtime"),
    'has to be a list with "node-runtime" in it',
  ],
]

/** Whether a manifest declares a backend that this host can run. */
export const hasBackend = (fields: Fields) => backendRules(fields).every(([, isRight]) => isRight)

const themeRules = ({id, mode, apiVersion}: Fields): Rule[] => [
  ["theme.id", isPluginId(id), anId],
  ["theme.mode", mode === "light" || mode === "dark", 'has to be "light" or "dark"'],
  ["theme.apiVersion", isThemeApiVersion(apiVersion), "has to be a number, such as 1"],
]

/** Throws for the first field that is wrong, and names it. */
function demand(message: string, rules: readonly Rule[]) {
  // The order of the rules decides which message appears when several fields are wrong.
  const broken = rules.find(([, isRight]) => !isRight)
  if (broken) throw invalidPackage(`${message}: "${broken[0]}" ${broken[2]}`)
}

/**
 * Accepts a manifest that hosts and windows can work with, or throws.
 * @param hasFile whether a file of this name lies beside it
 */
export function checkManifest(
  manifest: unknown,
  hasFile: (name: string) => boolean,
): asserts manifest is PluginManifest {
  // A manifest that is `null` or a bare text is treated as one without fields, so it fails with
  // the message for "id".
  const fields = isRecord(manifest) ? manifest : {}
  demand("Invalid compiled plugin manifest", ownRules(fields))
  demand("Invalid compiled plugin entry", [
    ["runtimeEntry", fields.runtimeEntry === "plugin.js", 'has to be "plugin.js"'],
  ])
  demand("Unsupported plugin host API", [["hostApiVersion", fields.hostApiVersion === 1, "has to be 1"]])
  // Only `undefined` means that there is no backend: a `backendEntry` of `null` is checked, and
  // refused.
  if (fields.backendEntry !== undefined) demand("Invalid plugin backend declaration", backendRules(fields))
  if (fields.kind !== "theme") return
  // A theme without its record fails at "theme.id" in the same way.
  const look = isRecord(fields.theme) ? fields.theme : {}
  demand("Invalid theme manifest", themeRules(look))
  demand("Theme stylesheet missing", [
    [
      "theme.stylesheet",
      look.stylesheet === "style.css" && hasFile("style.css"),
      'has to be "style.css", a file of the package',
    ],
  ])
  demand("Theme preview missing", [
    [
      "theme.previewImage",
      isPreviewImage(look.previewImage) && hasFile(look.previewImage),
      "has to be a PNG, JPEG or WebP file of the package",
    ],
  ])
}
