import type {LanguageSupport} from "@codemirror/language"
import {fenceLanguageAlias, fenceLanguages} from "../../syntax/languages"

/** The grammar of a code language; nothing for texts without one. */
export async function loadCodeLanguage(name: string): Promise<LanguageSupport | undefined> {
  const id = fenceLanguageAlias(name)
  if (id === "log") return (await import("./log-language")).logLanguageSupport
  const description = fenceLanguages.find(
    language => language.name !== "Markdown" && language.alias.includes(id),
  )
  return description?.load()
}
