// Colours and sizes that text can be given.
import type {EditorView} from "@codemirror/view"
import {type StyledProperty, setTextStyle} from "../commands"
import type {EditorWith} from "../context"
import {elementOf} from "../page-nodes"

export const FONT_SIZES = [12, 14, 16, 18, 20, 24, 28, 32]

/** Three rows of ten. */
export const THEME_COLORS = (
  "#000000 #595959 #7f7f7f #bfbfbf #ffffff #1f4e78 #2f75b5 #5b9bd5 #9dc3e6 #ddebf7 " +
  "#833c0c #c65911 #ed7d31 #f4b183 #fce4d6 #375623 #548235 #70ad47 #a9d18e #e2f0d9 " +
  "#0f6b78 #00a6c8 #5bc0de #9adbe8 #d9f2f7 #7030a0 #a64ca6 #c27ba0 #d9a7d0 #eadcf8"
).split(" ")

export const STANDARD_COLORS =
  "#c00000 #ff0000 #ffc000 #ffff00 #92d050 #00b050 #00b0f0 #0070c0 #002060 #7030a0".split(" ")

const styledProperties: readonly StyledProperty[] = ["color", "background-color", "font-size"]

/** The styles in effect where the selection begins; the nearest element counts. */
export function currentSpanStyle(view: EditorView): Map<string, string> {
  const {dom, state, root} = view
  const anchor = (root as Document).getSelection()?.anchorNode
  const node = anchor && dom.contains(anchor) ? anchor : view.domAtPos(state.selection.main.head).node
  const styles = new Map<string, string>()
  let element = elementOf(node)
  for (; element && element !== dom; element = element.parentElement)
    for (const property of styledProperties) {
      const value = element.style.getPropertyValue(property)
      if (value && !styles.has(property)) styles.set(property, value)
    }
  return styles
}

/** The selected text of an editor, or of a cell in one of its tables. */
export interface StyledPlace {
  editor: EditorWith<"composing" | "isReadOnly" | "view">
  cell?: HTMLTableCellElement
  /** Whether that text is still what it was when the user was offered to style it. */
  isValid(): boolean
}

/** Gives the selected text a colour or size, in a table's cell too. */
export function applyStyle({editor, cell, isValid}: StyledPlace, property: StyledProperty, value: string) {
  if (!isValid() || editor.isReadOnly() || editor.composing) return
  const {view} = editor
  if (cell) {
    const detail = {cell, open: `<span style="${property}:${value}">`, close: "</span>"}
    cell.dispatchEvent(new CustomEvent("qz-table-context", {bubbles: true, detail}))
    return
  }
  view.dispatch(setTextStyle(view.state, property, value))
  view.focus()
}
