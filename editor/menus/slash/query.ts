import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {adjacentSibling, codeContextAt, enclosing, type TextRange} from "../../syntax"

const longestQuery = 100

/** A slash at the start of a paragraph, with what is typed behind it up to the caret. */
export interface SlashQuery extends TextRange {
  text: string
}

export const isSameQuery = (a: SlashQuery | undefined, b: SlashQuery | undefined) =>
  a !== undefined && b !== undefined && a.from === b.from && a.to === b.to && a.text === b.text

/** Whether the caret stands behind something that may be a query: the syntax tree says whether it is one. */
export function mayBeQuery({doc, selection}: EditorState) {
  const {head} = selection.main
  const start = Math.max(doc.lineAt(head).from, head - longestQuery - 1)
  return /(?:^|[\s>])\/[^\s/]*$/.test(doc.sliceString(start, head))
}

/** The slash that opens the menu, if the caret stands behind one. */
export function slashQueryAt(
  editor: EditorWith<"composing" | "isReadOnly" | "mode" | "sourceRange">,
  {state, composing}: EditorView,
): SlashQuery | undefined {
  const {main, ranges} = state.selection
  if (editor.mode !== "visual" || editor.isReadOnly() || editor.sourceRange) return
  if (composing || editor.composing || ranges.length > 1 || !main.empty || codeContextAt(state)) return
  const paragraph = enclosing(state, main.head, -1, "Paragraph")
  if (!paragraph || main.head - paragraph.from > longestQuery) return
  if (paragraph.parent?.name === "ListItem") {
    const before = adjacentSibling(paragraph, -1)
    if (!before || before.name === "ListMark") return
  } else if (!/^(?:Document|Blockquote)$/.test(paragraph.parent?.name ?? "")) return
  const typed = /^\/([^\s/]*)$/.exec(state.sliceDoc(paragraph.from, main.head))
  return typed ? {from: paragraph.from, to: main.head, text: typed[1]!} : undefined
}
