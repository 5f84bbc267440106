import type {MarkdownBlock} from "./blocks"
import type {MarkdownEnvironment} from "./tokens"

export interface FootnoteDefinition {
  label: string
  /** Its place among the references, from 1; footnotes that nothing refers to count by their place in the text. */
  number: number
  /** Its Markdown without the marker and without the indentation of later lines. */
  content: string
  from: number
  to: number
}

const definition = /^ {0,3}\[\^([^\]\n]+)\]:[^\n]*(?:\n(?: {4}|\t)[^\n]*)*/gm
const opaque = new Set(["fence", "math", "front_matter"])

/** The footnote definitions of a text that stand outside code, math and front matter. */
export function footnoteDefinitions(
  text: string,
  blocks: MarkdownBlock[],
  environment: MarkdownEnvironment,
): FootnoteDefinition[] {
  const closed = blocks.filter(block => opaque.has(block.type))
  const found: FootnoteDefinition[] = []
  let next = 0
  for (const match of text.matchAll(definition)) {
    const from = match.index
    while (next < closed.length && closed[next]!.to < from) next++
    if (next < closed.length && closed[next]!.from <= from) continue
    const [source, label = ""] = match
    const reference = environment.footnotes?.refs[`:${label}`]
    found.push({
      label,
      number: (reference ?? found.length) + 1,
      content: source
        .slice(source.indexOf("]:") + 2)
        .trimStart()
        .replace(/\n(?: {4}|\t)/g, "\n"),
      from,
      to: from + source.length,
    })
  }
  return found
}
