import {HtmlTable} from "./html-table"
import {PipeTable} from "./pipe-table"
import type {ShowCell, TableParser} from "./table-model"

export {
  type CellBreak,
  type CellText,
  lineBreak,
  paragraphBreak,
  readCellText,
  writeCellText,
} from "./cell-text"
export {cellAsHtml, cellAsMarkdown, tableAsHtml, tableAsMarkdown} from "./conversions"
export type {GridPosition, TableCell} from "./grid"
export {readHtmlTable} from "./html-source"
export {cellsInSource, undrawnRow} from "./html-table"
export {type CellRange, splitPipeRow, splitPipeTableCells} from "./pipe-rows"
export type {Alignment, Step, TableModel} from "./table-model"

export type EditedTable = PipeTable | HtmlTable

/** Whether a table is written as HTML, by its source. */
export const isHtmlTable = (source: string) => source.trimStart().startsWith("<")

/** Reads the source of a table. Its cells are empty until they are rendered. Throws for an HTML block that isn't one. */
export const readTable = (source: string, parser: TableParser, show?: ShowCell): EditedTable =>
  isHtmlTable(source) ? new HtmlTable(source, show) : new PipeTable(source, parser, show)
