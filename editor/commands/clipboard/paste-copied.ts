import type {EditorState, TransactionSpec} from "@codemirror/state"
import {codeContextAt} from "../../syntax"
import {arranged} from "../replace/arranged"
import {copiedHere} from "./copy"
import {pasteSlice, visibleText} from "./paste-slice"

/**
 * Pastes what was copied in an editor. Cut text comes back to its place exactly as it was, other text joins what is
 * around it. Nothing where the clipboard holds no Markdown for this place.
 */
export function pasteCopied(
  state: EditorState,
  plain: string,
  markdown: string,
): TransactionSpec | undefined {
  const {main, ranges} = state.selection
  const copied = copiedHere(plain)
  const annotations = arranged.of(true)
  if (copied) {
    const {doc, range, cut} = copied
    const selection = {anchor: range.to}
    if (main.from === range.from && main.to === range.to && state.doc.eq(doc)) return {selection, annotations}
    if (cut && main.empty && main.head === cut.caret && state.doc.eq(cut.doc))
      return {changes: cut.changes, selection, annotations}
  }
  const code = codeContextAt(state)
  if (code?.inline && main.empty)
    return state.replaceSelection(visibleText(state, markdown) ?? plain.replace(/\s+/g, " "))
  if (!markdown || code || ranges.length > 1) return
  return pasteSlice(
    state,
    copied?.slice ?? {text: markdown, openStart: false, openEnd: !markdown.endsWith("\n")},
  )
}
