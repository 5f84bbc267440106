import {LanguageDescription} from "@codemirror/language"
import {fenceLanguageAlias, fenceLanguages} from "../../syntax/languages"

const log = LanguageDescription.of({
  name: "Log",
  load: async () => (await import("./log-language")).logLanguageSupport,
})

/** Where the grammar of a code language comes from, or is once it has loaded; nothing for texts without one. */
export function findCodeLanguage(name: string): LanguageDescription | undefined {
  const id = fenceLanguageAlias(name)
  if (id === "log") return log
  return fenceLanguages.find(language => language.name !== "Markdown" && language.alias.includes(id))
}
