import {invertedEffects, isolateHistory} from "@codemirror/commands"
import {ensureSyntaxTree} from "@codemirror/language"
import {Facet, type StateCommand, StateEffect} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {
  type EditedTable,
  type GridPosition,
  isHtmlTable,
  readTable,
  splitPipeTableCells,
  type TableCell,
  type TableModel,
} from "../../markdown/tables"
import {outward, type TextRange} from "../../syntax"
import {compareTexts, lineChanges, textDifference} from "../../syntax/raw-text"
import {cachedWidgetHeight, rememberWidgetHeight} from "../live-blocks/heights"
import {measureNow} from "../live-blocks/keeper"
import {type Entry, type LiveBlock, liveBlocks} from "../live-blocks/live-block"
import {focusWidget} from "../navigation/focus-widget"
import {tablePositionFromDom} from "../widget-registries"
import {releaseCellContent, showCellContent} from "./cell-content"
import type {CaretPlace, CellInput, CellInputOwner} from "./cell-input"
import {CellSelection} from "./cell-selection"
import {HeldColumns} from "./held-columns"
import {HtmlInput} from "./html-input"
import {MarkdownInput} from "./markdown-input"
import {RowDrawing} from "./row-drawing"

/** What a table's widget says of it. */
interface ShownTable {
  readonly editor: EditorContext
  readonly source: string
  readonly space: string
  readonly isReadOnly: boolean
  looksLike(other: ShownTable): boolean
}

/** Positions in the document. */
interface TextSelection {
  anchor: number
  head: number
}

/** Adds tools, keys and the like to each table when it is drawn. */
export const tableExtension = Facet.define<(table: TableView) => void>()

/** Names what a table's height goes by. Its cells may change without making it another table. */
export function tableMeasurementKey(source: string) {
  const lines = source.split("\n")
  return `table:${lines.length}:${lines[0]!.slice(0, 200)}`
}

/** From which cell of the focused table to which one the user goes with a change of rows, columns or whole cells. */
const goesAlong = StateEffect.define<{from: GridPosition; to: GridPosition}>()

/** Brings the user back to that cell with undo, and along with redo. */
export const tableHistory = invertedEffects.of(({effects}) =>
  effects
    .filter(effect => effect.is(goesAlong))
    .map(({value: {from, to}}) => goesAlong.of({from: to, to: from})),
)

function middleOf(cell: TableCell) {
  const {top, bottom} = cell.getBoundingClientRect()
  return (top + bottom) / 2
}

let changing: EditorContext | undefined

/** Whether a table of the editor is changing its own text right now. */
export const isChangingTable = (editor: EditorContext) => changing === editor

/** A table in the document, which is written in cell by cell. */
export class TableView implements LiveBlock<ShownTable>, CellInputOwner {
  readonly dom = document.createElement("div")
  readonly body = document.createElement("div")
  readonly selection = new CellSelection(() => this.model)
  /** The cell that is written in. */
  open?: {cell: TableCell; input: CellInput}
  /** The place in the window that a run of vertical moves keeps to. */
  goalX?: number
  model!: EditedTable
  /** The table's text as it stands in the document. */
  source = ""
  /** Where the document has what was selected in the cell that the keyboard has just left. */
  private left?: TextSelection
  private columns!: HeldColumns
  /** The cell that the mouse button went down on, and where its middle was in the window. */
  private pressed?: {cell: TableCell; middle: number}
  private drawing?: RowDrawing
  /** Whether what is typed next is undone by itself. */
  private isNewStep = false
  private readonly stop = new AbortController()

  constructor(
    readonly view: EditorView,
    private widget: ShownTable,
  ) {
    const {dom, body} = this
    dom.className = "qz-table-widget"
    dom.dataset.qzTable = "true"
    body.className = "qz-table-body"
    dom.append(body)
    this.showSpace()
    this.show(widget.source)
    dom.addEventListener("focusout", ({relatedTarget}) => {
      this.left = dom.contains(relatedTarget as Node | null) ? undefined : this.selected
      setTimeout(() => this.closeWhenLeft())
    })
    dom.addEventListener("qz-editor-flush-input", () => this.flush())
    for (const extend of view.state.facet(tableExtension)) extend(this)
  }

  /** Ends with the table. */
  get signal() {
    return this.stop.signal
  }

  get editor() {
    return this.widget.editor
  }

  get isReadOnly() {
    return this.widget.isReadOnly
  }

  /** Where the table's text stands now. */
  get range(): TextRange {
    const from = this.view.posAtDOM(this.dom)
    return {from, to: from + this.source.length}
  }

  private showSpace() {
    this.dom.style.setProperty("--qz-table-top", this.widget.space)
  }

  private show(source: string) {
    const {editor, dom, body} = this
    this.source = source
    this.selection.clear()
    const gone = this.model?.html === isHtmlTable(source) ? this.model.reread(source) : undefined
    if (gone) for (const row of gone) releaseCellContent(row)
    else this.readAnew(source)
    this.drawing?.stop()
    const height = cachedWidgetHeight(editor, tableMeasurementKey(source))
    this.drawing = new RowDrawing(this.model, body, height)
    if (gone) return
    dom.dataset.tableFormat = this.model.html ? "html" : "markdown"
    body.replaceChildren(this.model.table)
  }

  private readAnew(source: string) {
    const {editor} = this
    if (this.model) releaseCellContent(this.model.table)
    this.model = readTable(
      source,
      {inline: text => editor.parser.inline(text, undefined, editor.currentVisualDocument()?.references)},
      (cell, html, source) => showCellContent(this, cell, html, source, this.model.html),
    )
    this.columns = new HeldColumns(this.model)
  }

  update(widget: ShownTable): boolean {
    if (!widget.looksLike(this.widget)) return false
    const isKnown = widget.source === this.source || this.isChanging
    const place = isKnown ? undefined : this.openPlaceIn(widget.source)
    if (!isKnown && !place && !this.isLike(widget.source)) return false
    this.widget = widget
    this.showSpace()
    // The view can't take another change while it draws this one.
    if (!isKnown) queueMicrotask(() => this.takeOver(widget.source, place))
    return true
  }

  /** Whether a new text is still that of this table. */
  private isLike(source: string): boolean {
    const difference = textDifference(this.source, source)
    const changed = difference && Math.max(difference.to - difference.from, difference.insert.length)
    return (changed ?? 0) < this.source.length / 2
  }

  /** Where the text of the open cell stands in another text of the table, which may have other columns and rows. */
  private openPlaceIn(source: string): GridPosition | undefined {
    const {open, model} = this
    const position = open && !model.html && !isHtmlTable(source) && model.grid.positionOf(open.cell)
    const range = position && splitPipeTableCells(this.source)[position.row]?.[position.column]
    if (!range) return undefined
    const differences = compareTexts(this.source, source)
    // An empty cell is known by the bar before it.
    for (let at = Math.min(range.from, range.to - 1); at < range.to; at++) {
      if (differences.some(({fromA, toA}) => fromA <= at && at < toA)) continue
      const before = differences.findLast(({toA}) => toA <= at)
      const found = before ? at + before.toB - before.toA : at
      const rows = splitPipeTableCells(source)
      const row = rows.findIndex(cells => found < cells.at(-1)!.to)
      return row < 0 ? undefined : {row, column: rows[row]!.findIndex(({to}) => found < to)}
    }
    return undefined
  }

  /**
   * Shows a text that came from elsewhere. What an input method composed in the open cell meanwhile is added to it.
   * @param place of the open cell in it
   */
  private takeOver(source: string, place?: GridPosition) {
    if (this.signal.aborted) return
    const {open, selection} = this
    if (!open) {
      const {active} = selection
      this.show(source)
      if (active && this.model.table.contains(active)) selection.select(active)
      return
    }
    this.store()
    const isWritten = this.model.serialize() === this.source
    const typed = open.input.source
    this.adopt(source, place, true)
    if (isWritten) return
    this.open?.input.setSource(typed)
    this.onInput("input.type")
  }

  enter({fromBelow, x}: Entry): boolean {
    const {grid} = this.model
    const row = [...grid.rows.at(fromBelow ? -1 : 0)!.cells]
    if (row[0]) this.drawing?.reach(row[0])
    const cell =
      x === undefined
        ? row.at(fromBelow ? -1 : 0)
        : (row.findLast(cell => cell.getBoundingClientRect().left <= x) ?? row[0])
    if (!cell) return false
    this.openCell(cell, {edge: fromBelow ? "end" : "start", x})
    return true
  }

  // ---- Writing in a cell

  /** Opens a cell to write in it; in a read-only document the cell only gets the focus. */
  openCell(cell: TableCell, place: CaretPlace = {edge: "start"}) {
    this.drawing?.reach(cell)
    let showLeftCell: (() => void) | undefined
    if (this.open?.cell !== cell) {
      if (this.open?.input.composing || this.isReadOnly) this.closeCell()
      showLeftCell = this.leaveCell()
      this.selection.select(cell)
      if (this.isReadOnly) {
        this.focusCell(cell)
        return
      }
      this.moveCaretHere()
      if (this.columns.isLarge) this.columns.hold()
      const input = new (this.model.html ? HtmlInput : MarkdownInput)(this, this.model.value(cell))
      cell.replaceChildren(input.dom)
      this.open = {cell, input}
      this.isNewStep = true
    }
    this.open!.input.focus()
    // Only now: the browser lays out the table for each cell that changes before the focus does.
    showLeftCell?.()
    this.scrollTo(cell)
    this.open!.input.placeCaret(place)
  }

  /** Shows all of a cell of a wide table, or at least its start. */
  private scrollTo(cell: TableCell) {
    const frame = this.body.getBoundingClientRect()
    const {left, right} = cell.getBoundingClientRect()
    if (right > frame.right) this.body.scrollLeft += Math.min(right - frame.right + 2, left - frame.left)
    else if (left < frame.left) this.body.scrollLeft += left - frame.left - 2
  }

  /** The cell at a position, or the last one before it where rows or columns have gone. */
  private cellNear({row, column}: GridPosition): TableCell {
    const {grid} = this.model
    const y = Math.min(row, grid.height - 1)
    for (let x = column; x > 0; x--) if (grid.at(y, x)) return grid.at(y, x)!
    return grid.at(y, 0) ?? grid.cells[0]!
  }

  private openAt(position: GridPosition, place?: CaretPlace) {
    this.openCell(this.cellNear(position), place)
  }

  /** Gives a cell the focus as a whole. */
  focusCell(cell: TableCell) {
    cell.tabIndex = -1
    focusWidget(this.view, cell, false)
  }

  /** The document's own caret waits in front of the table. */
  private moveCaretHere() {
    const {view, range} = this
    const {main, ranges} = view.state.selection
    if (ranges.length === 1 && main.empty && main.head === range.from) return
    view.dispatch({selection: {anchor: range.from}, userEvent: "select"})
  }

  /** Where the document has the caret of the open cell, or what is selected there. */
  get selected(): TextSelection | undefined {
    const {anchorNode, anchorOffset, focusNode, focusOffset} = this.dom.ownerDocument.getSelection()!
    const positionOf = (node: Node | null, offset: number) =>
      node && this.open?.cell.contains(node) ? tablePositionFromDom(this.open.cell, node, offset) : undefined
    const head = positionOf(focusNode, focusOffset)
    return head === undefined ? undefined : {anchor: positionOf(anchorNode, anchorOffset) ?? head, head}
  }

  /** Takes over what was typed, without writing it into the document yet. */
  store() {
    if (this.open) this.model.setCell(this.open.cell, this.open.input.source, false)
  }

  onInput(userEvent: string) {
    this.store()
    this.write(userEvent)
  }

  private flush() {
    if (this.open && !this.open.input.composing) this.onInput("input.type")
  }

  /** Ends writing in the open cell. Answers the function that shows what it holds in place of its input. */
  private leaveCell() {
    const {open} = this
    if (!open) return
    if (!open.input.composing) open.input.leave?.()
    // Text that is still composed is kept as it stands.
    this.onInput("input.type")
    this.open = undefined
    return () => {
      open.input.destroy()
      this.model.render(open.cell)
    }
  }

  closeCell() {
    this.leaveCell()?.()
  }

  private closeWhenLeft() {
    const page = this.dom.ownerDocument
    // The focus comes back with the window, and from a dialog.
    if (this.signal.aborted || !page.hasFocus() || page.querySelector("dialog:modal")) return
    if (this.dom.contains(page.activeElement)) return
    this.closeCell()
    this.selection.clear()
    this.columns.release()
    this.leaveCaret()
  }

  /** While the keyboard is elsewhere, what was selected in the cell is selected in the document. */
  private leaveCaret() {
    const {left, view, editor} = this
    this.left = undefined
    if (!left || editor.destroyed || view.dom.contains(view.root.activeElement)) return
    if (Math.max(left.anchor, left.head) <= view.state.doc.length) view.dispatch({selection: left})
  }

  /**
   * Chooses the cell that the mouse button went down on. A link's source makes its column wide, and comes and goes with
   * the open cell: the columns wait for the button, or the click would meet another cell.
   */
  press(cell: TableCell) {
    const middle = middleOf(cell)
    this.columns.hold()
    this.closeCell()
    this.selection.select(cell)
    this.pressed = {cell, middle}
    this.bringBack()
  }

  /** The columns are as wide again as their cells want them. */
  release() {
    if (!this.columns.isLarge) this.columns.release()
    // Who marks cells may have scrolled.
    if (!this.selection.isRange) this.bringBack()
    this.pressed = undefined
  }

  /** All rows may wrap otherwise now: the pressed cell's text goes back to its height in the window. */
  private bringBack() {
    if (!this.pressed?.cell.isConnected) return
    measureNow(this.view)
    this.view.scrollDOM.scrollTop += middleOf(this.pressed.cell) - this.pressed.middle
  }

  // ---- Changing the text

  private get isChanging() {
    return isChangingTable(this.editor)
  }

  /** Runs what changes the table's text in the document, while the table stays. */
  private changeText(run: () => void) {
    const outer = changing
    changing = this.editor
    try {
      run()
    } finally {
      changing = outer
    }
  }

  /**
   * Has the table expected to stay as high as it is with another text. The view would otherwise guess, and scroll by the
   * difference until it has measured the table again.
   */
  private keepHeight(source: string) {
    const height = cachedWidgetHeight(this.editor, tableMeasurementKey(this.source))
    if (height) rememberWidgetHeight(this.editor, tableMeasurementKey(source), height)
  }

  /** Brings the document's text in line with the table. What is typed in one cell is undone together. */
  write(userEvent = "input", effects: readonly StateEffect<unknown>[] = []) {
    const source = this.model.serialize()
    const {view, range} = this
    if (source === this.source || this.signal.aborted || this.editor.isReadOnly()) return
    if (view.state.sliceDoc(range.from, range.to) !== this.source) return
    const changes = lineChanges(this.source, source, range.from)
    this.keepHeight(source)
    this.source = source
    const isPhrase = userEvent === "input.type.compose"
    const isTyped = !isPhrase && /^(?:input\.type|delete)/.test(userEvent)
    const annotations = isTyped && !this.isNewStep ? [] : isolateHistory.of(isTyped ? "before" : "full")
    this.isNewStep = false
    // What the caret is kept from doing in the text isn't meant for what happens in a table.
    // The history would add what is composed to whatever its last step was.
    const event = isPhrase ? "input.type" : userEvent
    this.changeText(() => view.dispatch({changes, effects, userEvent: event, annotations, filter: false}))
  }

  /** Changes rows, columns or whole cells, and goes on in the cell that is now at a position: open or chosen, as before. */
  restructure(change: (model: TableModel) => void, target?: GridPosition) {
    const {active} = this.selection
    const wasOpen = this.open !== undefined
    const from = active && this.model.grid.positionOf(active)
    const position = target ?? from
    this.closeCell()
    this.selection.clear()
    this.columns.release()
    change(this.model)
    this.write("input", from && position && [goesAlong.of({from, to: position})])
    if (!position) return
    if (wasOpen) return this.openAt(position, {edge: "end"})
    const cell = this.cellNear(position)
    this.selection.select(cell)
    this.focusCell(cell)
  }

  /** Puts another table, or none, in place of this one. The user goes on in the same cell, by default at its start. */
  replace(source: string, place?: CaretPlace) {
    const {view, selection} = this
    const position = selection.active && this.model.grid.positionOf(selection.active)
    this.closeCell()
    const {range} = this
    this.changeText(() =>
      view.dispatch({
        changes: {...range, insert: source},
        selection: {anchor: range.from},
        userEvent: "input",
        filter: false,
      }),
    )
    if (!this.dom.isConnected) return view.focus()
    this.show(source)
    if (position) this.openAt(position, place)
  }

  /** Runs undo or redo. What changes in the table shows in it, and the cell stays open. */
  runHistory(command: StateCommand) {
    const {view, range} = this
    this.flush()
    let isInside = false
    let to = range.to
    let target: GridPosition | undefined
    const dispatch: Parameters<StateCommand>[0]["dispatch"] = transaction => {
      const {state, changes, effects} = transaction
      target = effects.find(effect => effect.is(goesAlong))?.value.to
      to = changes.mapPos(range.to, 1)
      // What comes back right beside the table is no part of it.
      const nodes = outward(ensureSyntaxTree(state, to, 1000)?.resolve(range.from, 1) ?? null)
      const table = [...nodes].find(({name}) => name === "Table" || name === "HTMLBlock")
      isInside = transaction.docChanged && table?.from === range.from && table.to >= to
      changes.iterChangedRanges((fromA, toA) => {
        isInside &&= fromA >= range.from && toA <= range.to
      })
      if (isInside) this.keepHeight(transaction.newDoc.sliceString(range.from, to))
      if (isInside) this.changeText(() => view.dispatch(transaction))
      else view.dispatch(transaction)
    }
    if (!command({state: view.state, dispatch})) return
    if (isInside && this.dom.isConnected) this.adopt(view.state.sliceDoc(range.from, to), target)
    else {
      this.closeCell()
      view.focus()
    }
  }

  /** Shows another text of the same table. The user goes on in the cell that was open or chosen, or at a position. */
  private adopt(source: string, target?: GridPosition, isFromOthers = false) {
    const {open, selection} = this
    const active = open?.cell ?? selection.active
    const position = active && this.model.grid.positionOf(active)
    const wasHtml = this.model.html
    this.show(source)
    if (!position) return
    const cell = !target && this.model.table.contains(active) ? active : this.cellNear(target ?? position)
    if (!open) return this.openCell(cell, {edge: "end"})
    if (this.model.html !== wasHtml) {
      this.open = undefined
      open.input.destroy()
      return this.openAt(position)
    }
    this.drawing?.reach(cell)
    this.open = {cell, input: open.input}
    this.selection.select(cell)
    if (cell !== open.cell) {
      cell.replaceChildren(open.input.dom)
      open.input.focus()
    }
    open.input.setSource(this.model.value(cell), isFromOthers)
  }

  destroy() {
    const {open} = this
    // The view can't take a caret while it takes the table away.
    queueMicrotask(() => this.leaveCaret())
    this.stop.abort()
    this.drawing?.stop()
    this.open = undefined
    open?.input.destroy()
    releaseCellContent(this.model.table)
  }
}

/** The table that has the focus. */
export function focusedTable(view: EditorView): TableView | undefined {
  const element = view.root.activeElement?.closest("[data-qz-table]")
  const block = element && view.dom.contains(element) ? liveBlocks.get(element) : undefined
  return block instanceof TableView ? block : undefined
}
