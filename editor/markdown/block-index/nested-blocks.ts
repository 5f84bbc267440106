import type {MarkdownBlock} from "../blocks"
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

/** The tables and formulas in quotes and list items. */
export function nestedBlocks(text: string, blocks: readonly MarkdownBlock[]): IndexedBlock[] {
  const nested = blocks.flatMap(({tokens}) =>
    tokens.filter(
      ({type, level, map}) => (type === "table_open" || type === "qz_math_block") && level > 0 && map,
    ),
  )
  if (!nested.length) return []
  const {lines, startOf} = lineIndex(text)
  return nested.map(({type, map, content}): IndexedBlock => {
    const [first, end] = map!
    const [marks] = containerMarks.exec(lines[first]!)!
    const place = {
      from: startOf(first) + marks.length,
      to: startOf(end - 1) + lines[end - 1]!.length,
      tokens: [],
    }
    return type === "table_open"
      ? {...place, type: "nested_table", content: withoutMarks(lines.slice(first, end), marks)}
      : {...place, type: "nested_math", content}
  })
}
