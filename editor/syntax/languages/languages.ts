import {LanguageDescription} from "@codemirror/language"
import {languages} from "@codemirror/language-data"
import {type DiagramLanguage, diagrams, isMathLanguage} from "../../markdown"
import {iconOfExtension, iconOfLanguage} from "./icon-names"
import {hasLanguageIcon} from "./icons"

const describe = (language: LanguageDescription) => {
  const {name, extensions, filename} = language
  const known = language.alias.filter(hasLanguageIcon)
  const alias = known.filter(text => text !== name.toLowerCase())
  return known.length
    ? LanguageDescription.of({name, alias, extensions, filename, load: () => language.load()})
    : []
}

/** The languages of fenced code: those that have an icon. Their grammars load on first use. */
export const fenceLanguages: readonly LanguageDescription[] = [
  ...languages.flatMap(describe),
  LanguageDescription.of({
    name: "KaTeX",
    load: () => languages.find(({name}) => name === "LaTeX")!.load(),
  }),
]

/** The names of languages that are written alike, as "docker" and "dockerfile" or "console" and "sh": those with one icon. */
function relatedNames(name: string): string[] {
  const icon = iconOfLanguage.get(name) ?? iconOfExtension.get(name)
  return icon ? [...iconOfLanguage].flatMap(([other, its]) => (its === icon ? other : [])) : []
}

/** The language that a fence names in any of the usual ways: "python", "py". The whole name counts, not a part of it. */
export function findFenceLanguage(name: string): LanguageDescription | null {
  const id = fenceLanguageAlias(name)
  // Plain text, though a grammar claims files that end in ".text".
  if (!id) return null
  const find = (name: string) => LanguageDescription.matchLanguageName(fenceLanguages, name, false)
  const byExtension = () => fenceLanguages.find(({extensions}) => extensions.includes(id))
  return find(id) ?? byExtension() ?? relatedNames(id).map(find).find(Boolean) ?? null
}

/** Of the fences that are drawn, those with a language of their own: formulas are written in TeX. */
export const diagramLanguages = (Object.keys(diagrams) as DiagramLanguage[]).filter(
  name => !isMathLanguage(name),
)

const furtherNames = ["plaintext", "text", ...diagramLanguages, "latex", "katex"]

/** All names that a fence's language may be chosen from, sorted. */
export const fenceLanguageNames: readonly string[] = [
  ...new Set([...fenceLanguages.flatMap(({alias}) => alias), ...furtherNames]),
]
  .filter(hasLanguageIcon)
  .sort()

/** A typed language name as it is written into a fence; nothing when it can't be one. */
export function normalizeLanguageAlias(text: string): string | undefined {
  const name = text.trim()
  if (/^[\w#+.-]*$/.test(name)) return name
  return fenceLanguages.find(({alias}) => alias.includes(name.toLowerCase()))?.alias[0]
}

/** The name under which a fence's language is found among `fenceLanguages`; empty for plain text. */
export function fenceLanguageAlias(text: string): string {
  const name = text.trim().toLowerCase()
  if (name === "katex") return "latex"
  return name === "plaintext" || name === "text" ? "" : name
}
