import type {EditorState, TransactionSpec} from "@codemirror/state"
import {containerPrefixLength, isBlankQuoteLine} from "../../../syntax"
import {arranged} from "../../replace/arranged"
import type {Copied} from "../copy"
import {lineOfCode, type Slice} from "../slice"
import {goesIntoCode, pasteIntoCode} from "./code"
import {inlineCode} from "./inline-text"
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

/** The text of a block without the mark that only comes along to an empty line. */
export function withoutMark(slice: Slice): Slice {
  const {text, isBlockText} = slice
  if (!isBlockText) return slice
  const code = lineOfCode.exec(text)?.[2]
  if (code) return {text: inlineCode(code), openStart: true, openEnd: true}
  const marker = containerPrefixLength(text.split("\n", 1)[0]!)
  const mark = marker + (/^#{1,6} /.exec(text.slice(marker))?.[0].length ?? 0)
  const lines = text.slice(mark).replace(RegExp(`\\n[ >]{0,${marker}}`, "g"), "\n")
  return mark ? {text: lines, openStart: true, openEnd: true} : slice
}

/** Puts what a clipboard holds in the place of the selection: in code as it stands, elsewhere as a part of the note. */
export function pasteClip(state: EditorState, clip: Clip): TransactionSpec {
  const back = clip.copied && pasteBack(state, clip.copied)
  if (back) return back
  const isEmpty = isBlankQuoteLine(state.doc.lineAt(state.selection.main.from).text)
  const slice = isEmpty ? clip.slice : withoutMark(clip.slice)
  return goesIntoCode(state, slice) ? pasteIntoCode(state, {...clip, slice}) : pasteSlice(state, slice)
}
