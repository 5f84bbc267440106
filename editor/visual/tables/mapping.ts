// How the rest of the editor finds text in the cells of a table by its place in the document.
import {
  type CellRange,
  cellsInSource,
  readHtmlTable,
  splitPipeTableCells,
  type TableCell,
} from "../../markdown/tables"
import {placeBehind, textsIn} from "../../page-nodes"
import {
  registerWidgetRange,
  tableCaretRegistry,
  tableDomRangeRegistry,
  tablePositionRegistry,
} from "../widget-registries"
import {cellLanguageFor, MarkdownInput} from "./markdown-input"
import {type TableView, tableExtension} from "./table-view"
import {type VisibleText, visibleText} from "./visible-text"

/** Where each cell's source stands in a table's text. */
function rangesOf({model, source}: TableView): Map<TableCell, CellRange> {
  const cells = model.html ? cellsInSource(model.table) : model.grid.cells
  const ranges = model.html
    ? (readHtmlTable(source)?.rows.flat() ?? [])
    : splitPipeTableCells(source).flatMap((row, index) =>
        Array.from(model.grid.rows[index]?.cells ?? [], (_, column) => row[column]),
      )
  const found = cells.map((cell, index) => [cell, ranges[index]] as const)
  return new Map(found.filter((entry): entry is [TableCell, CellRange] => entry[1] !== undefined))
}

/** The texts of a cell that show what it holds. Formulas and the editor's own elements aren't text. */
const shownTexts = (cell: Element) =>
  textsIn(cell).filter(text => !text.parentElement!.closest(".katex, [data-qz-editor-ui]"))

/** How many characters a cell shows before a point in it. */
function charactersBefore(cell: Element, node: Node, offset: number): number {
  const range = document.createRange()
  range.selectNodeContents(cell)
  range.setEnd(node, offset)
  let count = 0
  for (const text of shownTexts(cell)) {
    if (text === node) return count + offset
    if (!range.intersectsNode(text)) break
    count += text.length
  }
  return count
}

/** The point behind so many characters of a cell, or else its end. */
function pointAt(cell: Element, count: number): [node: Node, offset: number] {
  const texts = shownTexts(cell)
  const last = texts.at(-1)
  return placeBehind(texts, count) ?? (last ? [last, last.length] : [cell, 0])
}

/** The offset in the text that a pipe cell is written in, which has line breaks for tags and bars without escapes. */
const textOffset = (source: string, offset: number) =>
  source
    .slice(0, offset)
    .replace(/^<p>/, "")
    .replace(/<\/p><p>|<br\s*\/?>/gi, "\n")
    .replaceAll("\\|", "|").length

function sourceOffset(source: string, offset: number) {
  let at = 0
  while (at < source.length && textOffset(source, at) < offset) at++
  return at
}

/** Makes a table's text known to the rest of the editor until the table goes. */
function registerTable(table: TableView) {
  const {dom, signal, editor} = table
  let known: {grid: unknown; source: string; ranges: Map<TableCell, CellRange>} | undefined
  const ranges = () => {
    const {source} = table
    const {grid} = table.model
    if (known?.grid !== grid || known.source !== source) known = {grid, source, ranges: rangesOf(table)}
    return known.ranges
  }
  const shown = (range: CellRange): VisibleText => {
    const source = table.source.slice(range.from, range.to)
    return visibleText(source, table.model.html ? undefined : cellLanguageFor(editor.syntaxOptions))
  }
  const charactersUpTo = (range: CellRange, position: number) =>
    shown(range).filter(offset => range.from + offset < position).length

  const forget = registerWidgetRange(dom, () => table.range)
  signal.addEventListener("abort", forget)

  tableCaretRegistry.set(dom, position => {
    const at = position - table.range.from
    const entries = [...ranges()].sort(([, a], [, b]) => a.from - b.from)
    const entry = entries.findLast(([, {from}]) => from <= at) ?? entries[0]
    if (!entry || at < 0 || at > table.source.length) return false
    const [cell, range] = entry
    const source = table.source.slice(range.from, range.to)
    const offset = table.model.html
      ? charactersUpTo(range, at)
      : textOffset(source, Math.max(0, at - range.from))
    table.openCell(cell, {offset})
    return true
  })

  tableDomRangeRegistry.set(dom, (from, to) => {
    const start = table.range.from
    return [...ranges()].flatMap(([cell, range]) => {
      if (start + range.to <= from || start + range.from >= to) return []
      const selected = document.createRange()
      selected.setStart(...pointAt(cell, charactersUpTo(range, from - start)))
      selected.setEnd(...pointAt(cell, charactersUpTo(range, to - start)))
      return selected.collapsed ? [] : selected
    })
  })

  tablePositionRegistry.set(dom, (cell, node, offset) => {
    const range = ranges().get(cell as TableCell)
    if (!range) return
    const start = table.range.from + range.from
    const {open} = table
    if (open?.cell === cell && open.input instanceof MarkdownInput && open.input.dom.contains(node)) {
      const source = table.source.slice(range.from, range.to)
      return start + sourceOffset(source, open.input.view.posAtDOM(node, offset))
    }
    const offsets = shown(range)
    const count = charactersBefore(cell, node, offset)
    if (!count) return start + (offsets[0] ?? 0)
    return start + (offsets[count - 1] ?? range.to - range.from - 1) + 1
  })
}

/** Lets the rest of the editor reach into tables. */
export const tableMapping = tableExtension.of(registerTable)
