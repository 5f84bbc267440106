import {skipCodeSpan} from "../html-tags"
import {wikiLinkAt} from "../wiki/link"
import {escapeOpenings, writeCell} from "./cell-source"

/** Where the source of a cell stands, without the blanks around it. */
export interface CellRange {
  from: number
  to: number
}

function trimmedRange(text: string, from: number, to: number): CellRange {
  while (to > from && /\s/.test(text[to - 1]!)) to--
  while (from < to && /\s/.test(text[from]!)) from++
  return {from, to}
}

/** The cells of a pipe table's line. The bars of code and wiki links part no cells. */
function pipeCellRanges(line: string): CellRange[] {
  let {from, to} = trimmedRange(line, 0, line.length)
  if (line[from] === "|") from++
  if (to > from && line[to - 1] === "|" && line[to - 2] !== "\\") to--
  const row = line.slice(0, to)
  const ranges: CellRange[] = []
  for (let at = from; at < to; ) {
    const character = row[at]!
    if (character === "|") {
      ranges.push(trimmedRange(row, from, at))
      from = ++at
    } else if (character === "\\") at += 2
    else if (character === "`") at = skipCodeSpan(row, at)
    else at = (character === "[" || character === "!" ? wikiLinkAt(row, at)?.to : undefined) ?? at + 1
  }
  ranges.push(trimmedRange(row, from, to))
  return ranges
}

/** The sources of the cells of a pipe table's line. */
export const splitPipeRow = (line: string): string[] =>
  pipeCellRanges(line).map(({from, to}) => line.slice(from, to))

/** Where the cells of a pipe table stand in its source: one list a row, without the delimiter row. */
export function splitPipeTableCells(source: string): CellRange[][] {
  const rows: CellRange[][] = []
  let start = 0
  for (const [index, line] of source.split("\n").entries()) {
    if (index !== 1 && line.trim())
      rows.push(pipeCellRanges(line).map(({from, to}) => ({from: start + from, to: start + to})))
    start += line.length + 1
  }
  return rows
}

export const joinCells = (cells: readonly string[]) => `| ${cells.join(" | ")} |`

/** The line of a pipe table that holds these texts, each in a cell of its own. */
export function writePipeRow(texts: readonly string[]): string {
  const row = joinCells(texts.map(writeCell))
  // What begins in one cell might end in another one.
  const isParted = pipeCellRanges(row).length === texts.length
  return isParted ? row : joinCells(texts.map(text => writeCell(escapeOpenings(text))))
}
