/*
 * Parses each code block that names a language with a grammar, and puts spans with the classes of
 * the editor's style in place of its text. Those classes show nothing without the rules that are
 * answered at the end.
 */
import {highlightCode} from "@lezer/highlight"
import {findFenceLanguage, codeTokenHighlightStyle as style} from "../../../editor/syntax/languages"

/** Gives code the colours that it has in the editor. Answers the rules that they need. */
export async function colourCode(page: Document): Promise<string> {
  for (const code of page.querySelectorAll("pre > code[class*=language-]")) {
    const name = /(?:^|\s)language-(\S+)/.exec(code.className)?.[1] ?? ""
    const grammar = await findFenceLanguage(name)?.load()
    // Such a block keeps its plain text.
    if (!grammar) continue
    const text = code.textContent!
    const colored = page.createDocumentFragment()
    const add = (part: string, classes: string) => {
      if (!classes) return colored.append(part)
      const token = page.createElement("span")
      token.className = classes
      token.textContent = part
      colored.append(token)
    }
    // Line breaks come through the last callback, apart from the text; without it all lines would
    // run together.
    highlightCode(text, grammar.language.parser.parse(text), style, add, () => colored.append("\n"))
    code.replaceChildren(colored)
  }
  return style.module?.getRules() ?? ""
}
