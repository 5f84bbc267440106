import type {EditorState, TransactionSpec} from "@codemirror/state"
import {isBlankQuoteLine} from "../../../syntax"
import {arranged} from "../../replace/arranged"
import type {Copied} from "../copy"
import type {Slice} from "../slice"
import {goesIntoCode, pasteIntoCode} from "./code"
import {withoutMark} from "./inline-text"
import {pasteSlice} from "./slice"

/** What a clipboard holds. */
export interface Clip {
  plain: string
  slice: Slice
  /** Whether the slice says more than the plain text. */
  isRich: boolean
  /** Where it was copied, if that was on this page. */
  copied?: Copied
}

/** Cut text comes back to its place exactly as it was; nothing changes when a text is pasted over itself. */
function pasteBack(state: EditorState, {doc, range, end, cut}: Copied): TransactionSpec | undefined {
  const {from, to, empty, head} = state.selection.main
  const unchanged = {selection: {anchor: end}, annotations: arranged.of(true), filter: false}
  if (from === range.from && to === range.to && state.doc.eq(doc)) return unchanged
  if (cut && empty && head === cut.caret && state.doc.eq(cut.doc)) return {...unchanged, changes: cut.changes}
}

/** Puts what a clipboard holds in the place of the selection: in code as it stands, elsewhere as a part of the note. */
export function pasteClip(state: EditorState, clip: Clip): TransactionSpec {
  const back = clip.copied && pasteBack(state, clip.copied)
  if (back) return back
  const isEmpty = isBlankQuoteLine(state.doc.lineAt(state.selection.main.from).text)
  const slice = isEmpty ? clip.slice : withoutMark(clip.slice)
  return goesIntoCode(state, slice) ? pasteIntoCode(state, {...clip, slice}) : pasteSlice(state, slice)
}
