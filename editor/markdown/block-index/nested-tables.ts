import type {MarkdownBlock} from "../blocks"
import {lineIndex} from "../wiki/places"
import type {IndexedBlock} from "./records"

/** The marks of quotes and list items in front of a line's own text. */
const containerMarks = /^(?:[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t])))*[ \t]*/

/** The tables in quotes and list items. */
export function nestedTables(text: string, blocks: readonly MarkdownBlock[]): IndexedBlock[] {
  const tables = blocks.flatMap(({tokens}) =>
    tokens.filter(({type, level, map}) => type === "table_open" && level > 0 && map),
  )
  if (!tables.length) return []
  const {lines, startOf} = lineIndex(text)
  return tables.map(({map}): IndexedBlock => {
    const [first, end] = map!
    const [marks] = containerMarks.exec(lines[first]!)!
    // A cell may begin with such marks, too: further lines have no more of them than the first.
    const further = new RegExp(`^(?:[ \\t]*>){0,${marks.split(">").length - 1}}[ \\t]*`)
    const rows = [lines[first]!.slice(marks.length)]
    for (const line of lines.slice(first + 1, end)) rows.push(line.replace(further, ""))
    return {
      from: startOf(first) + marks.length,
      to: startOf(end - 1) + lines[end - 1]!.length,
      type: "nested_table",
      tokens: [],
      content: rows.join("\n"),
    }
  })
}
