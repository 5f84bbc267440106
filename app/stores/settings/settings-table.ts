import {PLANTUML_SERVER} from "../../../config/plantuml"
import {normalizeSyntaxOptions} from "../../../editor/markdown/syntax-options"
import {markdownShortcutDefinitions} from "../../../editor/shortcuts"
import {isRecord} from "../../../packages/core"
import {detectLocale, isLocale} from "../../i18n"
import {clampLoadTimeout, DEFAULT_LOAD_TIMEOUT_SECONDS} from "../../services/documents/load-guard"
import {type Check, flag, isNumber, text, textList} from "../../services/state-files"
import {DEFAULT_THEME} from "../../themes/builtin-themes"
import {checkValues, initialValues, type Table, type ValuesOf, valuesWhenAbsent} from "../stored-values"
import {normalizeGraphForces} from "./graph-forces"

export const SCROLL_SYNC_MODES = ["off", "source-follows-preview", "preview-follows-source", "both"] as const

// ------------------------------------------------------------------------------ kinds of settings

/** A switch. Records from before there was one don't hold it, and mean its initial value. */
const yesNo = (initial: boolean) => ({initial, absent: initial, check: flag})
/** Switches as old as their records: a missing one is off, or on. */
const truthy = (stored: unknown) => Boolean(stored)
const unlessOff = (stored: unknown) => stored !== false
const plainText = (stored: unknown) => text(stored, "")

/** One of the options; anything else is taken as `otherwise`. */
const choice = <const Option extends string>(options: readonly Option[], otherwise: NoInfer<Option>) => ({
  options,
  check: (stored: unknown): Option => options.find(option => option === stored) ?? otherwise,
})

const range = (min: number, max: number, tidy = (value: number) => value) => ({
  min,
  max,
  check: (stored: unknown, current: number) =>
    isNumber(stored) ? Math.min(max, Math.max(min, tidy(stored))) : current,
})

/** A day. Timers of browsers that shall wait for more than 24 days fire at once. */
const LONGEST_PAUSE = 86_400

function wholeSeconds(stored: unknown): number {
  const seconds = Math.round(Number(stored))
  return isNumber(seconds) && seconds > 0 ? Math.min(seconds, LONGEST_PAUSE) : 1
}

const uniqueTexts: Check<string[]> = (stored, current) => [...new Set(textList(stored, current))]

const folders = (stored: unknown) =>
  textList(stored, [])
    .map(path => path.trim())
    .filter(Boolean)

const shortcutIds = new Set(markdownShortcutDefinitions.map(({id}) => id))

/** Keys by command id. */
function shortcutOverrides(stored: unknown): Record<string, string> {
  const entries = Object.entries(isRecord(stored) ? stored : {}).map(([id, key]) => [
    id,
    plainText(key).trim(),
  ])
  return Object.fromEntries(entries.filter(([id, key]) => key && shortcutIds.has(id!)))
}

// ------------------------------------------------------------------------------ the tables

/**
 * The editor's preferences, in the order in which they are stored. Their controls are in `app/workbench/preferences`. One
 * that the editor itself must know also stands in its `EditorPreferences` and in the list below.
 */
export const editorPreferences = {
  autoSave: {initial: true, check: truthy, absent: true},
  /** Seconds between the last change and its save. */
  autoSaveInterval: {initial: 1, min: 1, max: LONGEST_PAUSE, check: wholeSeconds},
  documentLoadTimeoutSeconds: {
    initial: DEFAULT_LOAD_TIMEOUT_SECONDS,
    min: 1,
    max: 120,
    check: clampLoadTimeout,
  },
  spellcheck: {initial: false, check: truthy},
  selectionMenu: {initial: true, check: truthy},
  editingMode: {initial: "wysiwyg", ...choice(["wysiwyg", "split", "source"], "wysiwyg")},
  /** Very large Markdown files open as source. */
  largeMarkdownSourceMode: {initial: true, check: unlessOff},
  markdownFileAssociation: {initial: true, check: unlessOff},
  splitScrollMode: {initial: "preview-follows-source", ...choice(SCROLL_SYNC_MODES, "off")},
  /** Share of the source in the split view. */
  splitRatio: {initial: 0.5, ...range(0.2, 0.8)},
  /** Empty: the initial one. */
  plantumlServer: {initial: PLANTUML_SERVER, check: (stored: unknown) => plainText(stored).trim()},
  codeLineNumber: {initial: true, check: truthy},
  showHardBreaks: {initial: false, check: truthy},
  highlightCurrentBlock: yesNo(false),
  focusMode: yesNo(false),
  minimap: yesNo(false),
  /** In pixels. */
  minimapWidth: {initial: 96, ...range(48, 240, Math.round), absent: 96},
  completedTaskStrikethrough: {initial: true, check: unlessOff},
  showImageCaptions: {initial: true, check: unlessOff},
  syntaxOptions: {
    initial: normalizeSyntaxOptions(),
    check: (stored: unknown) => normalizeSyntaxOptions(stored),
  },
  referenceLinkFormat: {initial: "markdown", ...choice(["markdown", "wiki"], "markdown")},
  /** Folders in which wiki links look first. */
  wikiPathPriorities: {initial: [], check: folders},
  /** Where new embedded files are stored. */
  referenceLocation: {initial: "project", ...choice(["project", "document", "custom"], "document")},
  customReferenceDirectory: {initial: "", check: plainText},
} satisfies Table

/** What editors are told of them. */
export const knownToEditors = [
  "spellcheck",
  "selectionMenu",
  "plantumlServer",
  "codeLineNumber",
  "showHardBreaks",
  "highlightCurrentBlock",
  "focusMode",
  "completedTaskStrikethrough",
  "showImageCaptions",
  "syntaxOptions",
  "referenceLinkFormat",
] as const satisfies (keyof typeof editorPreferences)[]

/** Where pasted images are stored: at the workspace's root, beside the note, or in a folder of the user's. */
export const markdownImages = {
  location: {initial: "project", ...choice(["project", "document", "custom"], "document")},
  customDirectory: {initial: "", check: plainText},
} satisfies Table

export type EditorPreferenceValues = ValuesOf<typeof editorPreferences>

/** Older records tell only whether the two sides of the split view scroll together. */
function scrollModeIn(
  {splitScrollMode, syncSplitScroll}: Readonly<Record<string, unknown>>,
  current: string,
) {
  if (splitScrollMode) return splitScrollMode
  if (typeof syncSplitScroll !== "boolean") return current
  return syncSplitScroll ? "preview-follows-source" : "off"
}

export const checkEditorPreferences = (
  record: Readonly<Record<string, unknown>>,
  current: EditorPreferenceValues,
): EditorPreferenceValues => {
  const splitScrollMode = scrollModeIn(record, current.splitScrollMode)
  return checkValues(editorPreferences, {...record, splitScrollMode}, current)
}

const storedPreferences = (stored: unknown, current: EditorPreferenceValues) =>
  isRecord(stored)
    ? checkEditorPreferences({...valuesWhenAbsent(editorPreferences), ...stored}, current)
    : current

const storedImages = (stored: unknown, current: ValuesOf<typeof markdownImages>) =>
  isRecord(stored) ? checkValues(markdownImages, stored, current) : current

/** The settings file, in the order in which its keys are written. */
export const settings = {
  "plugins.installed": {initial: [], check: uniqueTexts},
  "plugins.enabled": {initial: [], check: uniqueTexts},
  "markdown.shortcuts": {initial: {}, check: shortcutOverrides},
  "markdown.images": {initial: initialValues(markdownImages), check: storedImages},
  "editor.preferences": {initial: initialValues(editorPreferences), check: storedPreferences},
  "appearance.theme": {initial: DEFAULT_THEME.id, check: (stored: unknown) => text(stored, DEFAULT_THEME.id)},
  "appearance.language": {
    get initial() {
      return detectLocale()
    },
    check: (stored: unknown) => (isLocale(stored) ? stored : detectLocale()),
  },
  "outline.showAutoNumber": {initial: false, check: (stored: unknown) => stored === true},
  "graph.forces": {initial: normalizeGraphForces(), check: normalizeGraphForces},
} satisfies Table
