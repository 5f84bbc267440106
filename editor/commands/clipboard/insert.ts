import type {EditorState, TransactionSpec} from "@codemirror/state"
import {withoutDoubledEmphasis} from "./emphasis"
import {fitIntoPlace} from "./fit"
import {pasteIntoList} from "./list"

/** Formatting that pasted text brings along, where it matters to the place that it lands in. */
export interface PastedFormatting {
  inline: boolean
  list: boolean
}

/** What replaces the selection by pasted Markdown, so that it fits the emphasis, list or quote where it lands. */
export function pasteMarkdownText(
  state: EditorState,
  pasted: string,
  formatting?: PastedFormatting,
): TransactionSpec {
  if (!formatting || state.selection.ranges.length > 1) return state.replaceSelection(pasted)
  const {from, to} = state.selection.main
  const text = formatting.inline ? withoutDoubledEmphasis(state, pasted) : pasted
  const list = formatting.list ? pasteIntoList(state, text) : undefined
  const {text: insert, caret} = list ? {...list, caret: list.text.length} : fitIntoPlace(state, text)
  return {
    changes: [{from, to, insert}, ...(list?.further ?? [])],
    selection: {anchor: from + caret},
  }
}

/** The same for items of a list that come as plain text. Nothing for other text, which is pasted as it stands. */
export function pasteSource(state: EditorState, source: string): TransactionSpec | undefined {
  const list = pasteIntoList(state, source)
  if (!list) return
  const {from, to} = state.selection.main
  return {
    changes: [{from, to, insert: list.text}, ...list.further],
    selection: {anchor: from + list.text.length},
  }
}
