// What the visual mode puts on the clipboard: always Markdown source.
import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {
  cellsWithin,
  codeBodyDocument,
  codeContextAt,
  isRawBlock,
  mathFencesToDollars,
  nodeAt,
  outward,
  readItemLine,
  type TableCells,
  tableAround,
} from "../../syntax"
import {listItemAt} from "../lists/items"

/**
 * Where the source of a selection begins that starts in an item's hidden marker and reaches at least the line's
 * end: it takes the marker along.
 */
function itemSelectionStart(state: EditorState): number | undefined {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.from)
  const item = readItemLine(line.text)
  if (ranges.length > 1 || main.empty || !item || main.to < line.to) return
  const contentStart = line.from + item.contentStart
  if (main.from > contentStart || !listItemAt(state, contentStart)) return
  const isRaw = [...outward(nodeAt(state, contentStart, 1))].some(isRawBlock)
  return isRaw ? undefined : line.from
}

/** The selected code without what its quote or list puts before each line; nothing for other selections. */
function selectedCode(state: EditorState): string | undefined {
  const {from, to, empty} = state.selection.main
  const code = codeContextAt(state)
  if (empty || !code?.prefix || from < code.bodyFrom || to > code.to) return
  const body = codeBodyDocument(state, code)
  return body.doc.sliceString(body.local(from), body.local(to))
}

/** Where a selection takes in only a part of a table, its cells' text is copied: half a table would be none. */
function withTableText(state: EditorState): string | undefined {
  const {from, to} = state.selection.main
  const above = tableAround(state, from)
  const below = tableAround(state, to)
  if (!above && !below) return
  const textOf = (table: TableCells | undefined) =>
    table
      ? cellsWithin(table, {from, to}).map(row =>
          row.map(cell => state.sliceDoc(cell.from, cell.to)).join("\t"),
        )
      : []
  if (above?.from === below?.from) return textOf(above).join("\n")
  const between = mathFencesToDollars(state, above?.to ?? from, below?.from ?? to)
  return textOf(above).join("\n") + between + textOf(below).join("\n")
}

/** The text to copy for the selection, where it isn't simply the selected source. */
export function copyMarkdownSource(state: EditorState): string | undefined {
  const {main, ranges} = state.selection
  if (main.empty || ranges.length > 1) return
  const tableText = withTableText(state)
  if (tableText !== undefined) return tableText
  const itemStart = itemSelectionStart(state)
  if (itemStart !== undefined) return mathFencesToDollars(state, itemStart, main.to)
  const code = selectedCode(state)
  if (code !== undefined) return code
  const source = mathFencesToDollars(state, main.from, main.to)
  return source === state.sliceDoc(main.from, main.to) ? undefined : source
}

/** Elements that have a clipboard of their own. */
const ownClipboard = "input, textarea, select, .qz-cell-input, [data-qz-editor-ui]"

/** Handles copy and cut in the visual mode; what it doesn't take, the framework copies as it stands. */
export function writeMarkdownClipboard(event: ClipboardEvent, view: EditorView, cut = false): boolean {
  const {state} = view
  const {clipboardData, target} = event
  if (!clipboardData || (target instanceof Element && target.closest(ownClipboard))) return false
  const source = cut ? undefined : copyMarkdownSource(state)
  const text = source ?? selectedCode(state) ?? withTableText(state)
  if (text === undefined) return false
  event.preventDefault()
  clipboardData.setData("text/plain", text)
  if (source !== undefined) clipboardData.setData("text/markdown", text)
  if (cut && !state.readOnly)
    view.dispatch(state.replaceSelection(""), {userEvent: "delete.cut", scrollIntoView: true})
  return true
}
