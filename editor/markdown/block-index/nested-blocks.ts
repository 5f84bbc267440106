import {fenceLanguage, type MarkdownBlock} from "../blocks"
import {isMathLanguage, syntaxFeatures} from "../syntax-options"
import type {Token} from "../tokens"
import {lineIndex} from "../wiki/places"
import type {IndexedBlock} from "./records"

/** The marks of quotes and list items in front of a line's own text. */
const containerMarks = /^(?:[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t])))*[ \t]*/

/** A table as it would stand outside of its quote or item. */
function withoutMarks([first, ...others]: readonly string[], marks: string): string {
  // A cell may begin with such marks, too: further lines have no more of them than the first.
  const further = new RegExp(`^(?:[ \\t]*>){0,${marks.split(">").length - 1}}[ \\t]*`)
  return [first!.slice(marks.length), ...others.map(line => line.replace(further, ""))].join("\n")
}

type NestedType = "nested_table" | "nested_math" | "nested_fence"

const isDrawn = (language: string) =>
  isMathLanguage(language) || (syntaxFeatures.special as readonly string[]).includes(language)

function nestedType({type, level, map, info}: Token): NestedType | undefined {
  if (!level || !map) return
  if (type === "table_open") return "nested_table"
  if (type === "qz_math_block") return "nested_math"
  if (type === "fence" && isDrawn(fenceLanguage(info))) return "nested_fence"
}

/** The tables, formulas and diagrams in quotes and list items. */
export function nestedBlocks(text: string, blocks: readonly MarkdownBlock[]): IndexedBlock[] {
  const nested = blocks.flatMap(({tokens}) => tokens.filter(nestedType))
  if (!nested.length) return []
  const {lines, startOf} = lineIndex(text)
  return nested.map((token): IndexedBlock => {
    const [first, end] = token.map!
    const [marks] = containerMarks.exec(lines[first]!)!
    const type = nestedType(token)!
    return {
      from: startOf(first) + marks.length,
      to: startOf(end - 1) + lines[end - 1]!.length,
      type,
      tokens: [],
      content: type === "nested_table" ? withoutMarks(lines.slice(first, end), marks) : token.content,
      ...(type === "nested_fence" && {language: fenceLanguage(token.info)}),
    }
  })
}
