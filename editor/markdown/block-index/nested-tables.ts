import type {MarkdownBlock} from "../blocks"
import type {IndexedBlock} from "./records"

/** The marks of quotes and list items in front of a line's own text. */
const containerMarks = /^(?:[ \t]*(?:>|[-+*](?=[ \t])|\d{1,9}[.)](?=[ \t])))*[ \t]*/

/** The tables in quotes and list items. */
export function nestedTables(text: string, blocks: readonly MarkdownBlock[]): IndexedBlock[] {
  const tables = blocks.flatMap(({tokens}) =>
    tokens.filter(({type, level, map}) => type === "table_open" && level > 0 && map),
  )
  if (!tables.length) return []
  const lines = text.split("\n")
  const starts = [0]
  for (const line of lines) starts.push(starts.at(-1)! + line.length + 1)
  return tables.map(({map}): IndexedBlock => {
    const [first, end] = map!
    const [marks] = containerMarks.exec(lines[first]!)!
    // A cell may begin with such marks, too: further lines have no more of them than the first.
    const further = new RegExp(`^(?:[ \\t]*>){0,${marks.split(">").length - 1}}[ \\t]*`)
    const rows = [lines[first]!.slice(marks.length)]
    for (const line of lines.slice(first + 1, end)) rows.push(line.replace(further, ""))
    return {
      from: starts[first]! + marks.length,
      to: starts[end]! - 1,
      type: "nested_table",
      tokens: [],
      content: rows.join("\n"),
    }
  })
}
