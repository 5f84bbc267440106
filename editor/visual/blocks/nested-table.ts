/*
 * Draws tables from quotes and list items, and leads a click on a cell to the end of that cell's
 * text. The block kind passes on the content of the table, which the widget renders with the
 * editor's parser. For a click, the drawn row and column are looked up in that content and then
 * carried over to the lines of the document.
 */
import type {Text} from "@codemirror/state"
import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {splitPipeTableCells} from "../../markdown/tables"
import {claim, selectFromWidget, widgetIgnoresEvent} from "../widgets/pointer"
import type {BlockKind} from "./pass"
import {holdsSelection} from "./selection-tests"

class NestedTableWidget extends WidgetType {
  /**
   * Kept from when the widget was made, so that a later generation makes it unequal and the same
   * source is rendered again.
   */
  private readonly generation = this.editor.visualGeneration

  constructor(
    private readonly editor: EditorWith<"isReadOnly" | "parser" | "visualGeneration">,
    private readonly source: string,
  ) {
    super()
  }

  override eq({source, generation}: NestedTableWidget) {
    return source === this.source && generation === this.generation
  }

  toDOM(view: EditorView) {
    const dom = document.createElement("span")
    dom.className = "qz-nested-table"
    const body = document.createElement("div")
    body.className = "qz-table-body"
    body.innerHTML = this.editor.parser.html(this.source)
    dom.append(body)
    dom.addEventListener("mousedown", event => {
      if (event.button !== 0 || this.editor.isReadOnly()) return
      claim(event)
      selectFromWidget(view, this.endOfCell(view.state.doc, view.posAtDOM(dom), event.target as Element))
    })
    return dom
  }

  /** Where the text of a drawn cell ends in the document. */
  private endOfCell(doc: Text, from: number, target: Element) {
    const cell = target.closest<HTMLTableCellElement>("td, th")
    // Drawn rows count from 0 and leave out the parting line: row 0 is the table's first line, row
    // 1 stands two lines below it, row 2 three. A click outside the cells counts as one on the
    // first cell.
    const row = cell?.closest("tr")?.rowIndex ?? 0
    const range = splitPipeTableCells(this.source)[row]?.[cell?.cellIndex ?? 0]
    if (!range) return from
    // Measured from the end of the line, because the line in the document may begin with quote
    // marks or indentation that the content lacks. In "| a | b |", a cell that ends at offset 3
    // has 6 characters behind it.
    const behind = this.source.slice(range.to).split("\n", 1)[0]!.length
    // Below the first row stands the line that parts it from the others.
    return doc.line(doc.lineAt(from).number + (row && row + 1)).to - behind
  }

  override ignoreEvent(event: Event) {
    return widgetIgnoresEvent(event)
  }
}

/** Tables in quotes and list items stand there drawn, and as source while the caret is in them. */
export const nestedTableBlock: BlockKind = (pass, block) => {
  const {type, from, to, content = ""} = block
  if (type !== "nested_table") return false
  if (!pass.asks(holdsSelection, from, to) && !pass.showsSource(block))
    pass.list.replaceLines({from, to, widget: new NestedTableWidget(pass.editor, content)})
  return true
}
