import {redo, undo} from "@codemirror/commands"
import {type EditorView, type KeyBinding, keymap} from "@codemirror/view"
import {
  focusedTable,
  HtmlInput,
  leaveBlockWidget,
  MarkdownInput,
  selectAndFocus,
  type TableView,
  textEndBeforeBlock,
} from "../../visual"
import {clearCells, runTableAction, type TableAction} from "./actions"
import {insertLineBreak, isEmptyTable, splitParagraph} from "./cell-typing"
import {goToCell, moveAcrossCells} from "./moves"

/** The scope of keys that belong to tables: they are asked before the cell itself. */
export const tableScope = "table"

type TableCommand = (table: TableView) => boolean

const inTable = (command: TableCommand) => (view: EditorView) => {
  const table = focusedTable(view)
  return table !== undefined && command(table)
}

const inMarkdownCell =
  (command: (input: MarkdownInput) => boolean): TableCommand =>
  ({open}) =>
    open?.input instanceof MarkdownInput && command(open.input)

/** Keys for rows and columns. Where a row can't move, Shift and an arrow select text as everywhere. */
const TABLE_SHORTCUTS = {
  addRowBefore: "Mod-Alt-ArrowUp",
  addRowAfter: "Mod-Alt-ArrowDown",
  addColumnBefore: "Mod-Alt-ArrowLeft",
  addColumnAfter: "Mod-Alt-ArrowRight",
  moveRowUp: "Shift-ArrowUp",
  moveRowDown: "Shift-ArrowDown",
  moveColumnLeft: "Shift-ArrowLeft",
  moveColumnRight: "Shift-ArrowRight",
} as const satisfies Partial<Record<TableAction, string>>

/** Back to the text above the table, or else on to what stands below it. */
function leaveTable(table: TableView): boolean {
  const {view, range} = table
  const position = textEndBeforeBlock(view, range.from, range.to)
  table.closeCell()
  return position === range.from ? leaveBlockWidget(view, position, false) : selectAndFocus(view, position)
}

/** The cell stays chosen, but isn't written in any more. */
function finishCell(table: TableView): boolean {
  const cell = table.open?.cell
  if (!cell) return false
  table.closeCell()
  table.focusCell(cell)
  return true
}

/** Goes on with the text of the chosen cell. */
export function openActiveCell(table: TableView): boolean {
  const {active} = table.selection
  if (table.open || !active || table.isReadOnly) return false
  table.openCell(active, {edge: "end"})
  return true
}

/** Backspace at the very start of an empty table. */
function deleteEmptyTable(table: TableView): boolean {
  const {open, model} = table
  if (!open?.input.endsAt("left") || model.grid.cells[0] !== open.cell || !isEmptyTable(table)) return false
  return runTableAction(table, "deleteTable") === true
}

/** Shift-Enter makes no empty line above a paragraph. The rest the browser does. */
const staysInFirstLine: TableCommand = ({open}) =>
  open?.input instanceof HtmlInput && open.input.isAtParagraphStart

/** The page would select the whole text, and the caret would go to its start. */
function selectHtmlCell({open}: TableView): boolean {
  if (!(open?.input instanceof HtmlInput)) return false
  open.input.selectAll()
  return true
}

const history =
  (command: typeof undo): TableCommand =>
  table => {
    table.runHistory(command)
    return true
  }

const bindings: readonly (Omit<KeyBinding, "run" | "shift"> & {run: TableCommand; shift?: TableCommand})[] = [
  ...Object.entries(TABLE_SHORTCUTS).map(([action, key]) => ({
    key,
    run: (table: TableView) => runTableAction(table, action as TableAction) === true,
  })),
  {key: "ArrowLeft", run: table => moveAcrossCells(table, "left")},
  {key: "ArrowRight", run: table => moveAcrossCells(table, "right")},
  {key: "ArrowUp", run: table => moveAcrossCells(table, "up")},
  {key: "ArrowDown", run: table => moveAcrossCells(table, "down")},
  {key: "Tab", run: table => goToCell(table, 1), shift: table => goToCell(table, -1)},
  {key: "Enter", run: openActiveCell},
  {key: "Enter", run: inMarkdownCell(splitParagraph), shift: inMarkdownCell(insertLineBreak)},
  {key: "Shift-Enter", run: staysInFirstLine},
  {key: "Mod-Enter", run: finishCell},
  {key: "Escape", run: leaveTable},
  {key: "Mod-a", run: selectHtmlCell},
  {key: "Backspace", run: deleteEmptyTable},
  {key: "Backspace", run: clearCells},
  {key: "Delete", run: clearCells},
  {key: "Mod-z", run: history(undo), shift: history(redo)},
  {key: "Mod-y", run: history(redo)},
]

export const tableKeymap = keymap.of(
  bindings.map(({run, shift, ...binding}) => ({
    ...binding,
    scope: tableScope,
    run: inTable(run),
    ...(shift && {shift: inTable(shift)}),
  })),
)
