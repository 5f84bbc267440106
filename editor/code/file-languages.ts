/*
 * Turns a file name or a language name into a language record. For a file, Markdown and plain text
 * are sorted out first, then whole names are tried before extensions, and names like `readme` come
 * last. What is found by a special name, a pattern or a grammar's extension goes through
 * `codeFileLanguage`, as a language name does.
 */
import type {LanguageDescription} from "@codemirror/language"
import {isMarkdownFile} from "../../packages/core"
import {diagrams} from "../markdown"
import {hasLanguageIcon, languageIcon, logIcon, textIcon} from "../syntax/languages/icons"
import {
  diagramLanguages,
  fenceLanguageAlias,
  fenceLanguageNames,
  fenceLanguages,
} from "../syntax/languages/languages"
import {codeFileIcon, fileNameOf, isMakefile} from "./file-icons"

export interface CodeFileLanguage {
  /** Empty for plain text. */
  id: string
  /**
   * Can be set while `id` is empty: an unknown language keeps its name here and is still plain
   * text.
   */
  name: string
  /** SVG markup. */
  icon: string
  /** Without the dot. */
  extensions: readonly string[]
}

const plainText: CodeFileLanguage = {
  id: "",
  name: "Plain text",
  icon: textIcon,
  extensions: ["text", "plaintext", "csv", "tsv"],
}

const idOf = ({name, alias}: LanguageDescription) => (hasLanguageIcon(name) ? name.toLowerCase() : alias[0]!)

/** The languages of `fenceLanguages` that code files may have; Markdown files have an editor of their own. */
const codeFileDescriptions = fenceLanguages.filter(({name}) => name !== "Markdown")

export const codeFileLanguages: readonly CodeFileLanguage[] = [
  plainText,
  {id: "log", name: "Log", icon: logIcon, extensions: ["txt", "log"]},
  ...codeFileDescriptions.map(language => {
    const id = idOf(language)
    return {id, name: language.name, icon: languageIcon(id), extensions: language.extensions}
  }),
  ...diagramLanguages.map(id => ({
    id,
    name: id,
    icon: languageIcon(id),
    extensions: diagrams[id].extensions ?? [id],
  })),
]

/** The language record of a language name. An unknown name is plain text under that name. */
export function codeFileLanguage(name: string): CodeFileLanguage {
  const id = fenceLanguageAlias(name)
  const language = codeFileDescriptions.find(({alias}) => alias.includes(id))
  if (language) return {id, name: language.name, icon: languageIcon(id), extensions: language.extensions}
  // Reaches the records that don't come from a grammar description, such as Log and the diagrams.
  return (
    codeFileLanguages.find(language => language.id === id) ?? {
      id: fenceLanguageNames.includes(id) ? id : "",
      name: id || plainText.name,
      icon: languageIcon(id),
      extensions: [],
    }
  )
}

const specialNames: [name: RegExp, language: string][] = [
  [/^dockerfile(?:\..*)?$/i, "dockerfile"],
  [/^cargo\.lock$/i, "toml"],
  [/^(?:\.env(?:\..*)?|\.npmrc|\.editorconfig)$/i, "properties"],
  [/^(?:\.bashrc|\.bash_profile|\.zshrc|\.profile)$/i, "shell"],
]

const plainNames = /^(?:readme|license|licence|notice|\.gitignore|\.gitattributes|\.gitmodules)$/

/**
 * Asked before the extensions that the descriptions list, so an entry here wins: `m` is Octave
 * whatever else claims it. Keys must be lower case, as the extension is lowered for the lookup.
 */
const languageOfExtension: Record<string, string> = {
  jsonc: "json",
  json5: "json",
  pyi: "python",
  csx: "csharp",
  fsx: "fsharp",
  fsi: "fsharp",
  hrl: "erlang",
  gemspec: "ruby",
  rake: "ruby",
  sc: "scala",
  cls: "latex",
  sty: "latex",
  conf: "properties",
  cfg: "properties",
  zsh: "shell",
  fish: "shell",
  m: "octave",
}

function findLanguage(base: string): CodeFileLanguage | undefined {
  // The part behind the last dot can mislead: `.env.local` would be looked up as `local`.
  const special = specialNames.find(([name]) => name.test(base))?.[1]
  if (special) return codeFileLanguage(special)
  const byPattern = codeFileDescriptions.find(({filename}) => filename?.test(base))
  if (byPattern) return codeFileLanguage(idOf(byPattern))
  const extension = base.split(".").at(-1)!
  const known = languageOfExtension[extension.toLowerCase()]
  if (known) return codeFileLanguage(known)
  const byExtension =
    base.includes(".") && codeFileDescriptions.find(({extensions}) => extensions.includes(extension))
  if (byExtension) return codeFileLanguage(idOf(byExtension))
  // Now in lower case and over the full list, where the first record with the extension wins:
  // `trace.LOG` gets here as `log`.
  return codeFileLanguages.find(({extensions}) => extensions.includes(extension.toLowerCase()))
}

/** The language of a code file, by its name; nothing for Markdown and for files that hold no text that is known. */
export function resolveCodeFileLanguage(fileName: string): CodeFileLanguage | undefined {
  const base = fileNameOf(fileName)
  const lower = base.toLowerCase()
  if (isMarkdownFile(base)) return
  if (/(?:^|\.)(?:text|plaintext)$/.test(lower)) return plainText
  // A name such as `LICENSE` has no extension to go by and is compared whole, in lower case.
  const language = findLanguage(base) ?? (isMakefile(lower) || plainNames.test(lower) ? plainText : undefined)
  // Records are shared, so the icon is set on a copy. The icon of the file name wins: `notes.txt`
  // shows the text icon even with the Log record.
  return language && {...language, icon: codeFileIcon(base) ?? language.icon}
}
