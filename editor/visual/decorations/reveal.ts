import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {sourceRangeOf} from "../../syntax"
import {searchMatchField} from "../search-match"
import {visualLineMoveOrigin} from "../visual-line-origin"

type RangeTest = (from: number, to: number) => boolean

/**
 * Tells which Markdown shows as source. All but `overlapped`, `inSource` and `searched` hold only in a focused,
 * editable editor; others show everything rendered.
 */
export interface RevealTests {
  focused: boolean
  /** An end of the selection lies in the range or at its edge. A run of visual-line moves counts by its origin. */
  caretAt: RangeTest
  /** The same by the real selection. */
  endOn: RangeTest
  /** A selection range reaches the range. */
  touched: RangeTest
  /** A non-empty selection range has text in common with the range. */
  overlapped: RangeTest
  /** A caret, and no selected text, lies in the range. */
  caretInside: RangeTest
  /** The range overlaps the block that is shown as source. */
  inSource: RangeTest
  /** The range overlaps the current search match, which is never hidden. */
  searched: RangeTest
}

const never = () => false

export function revealTests(
  editor: EditorWith<"isReadOnly" | "view">,
  state: EditorState,
  {ranges} = state.selection,
  view?: EditorView,
): RevealTests {
  const source = sourceRangeOf(state)
  const match = state.field(searchMatchField, false)
  const selected = ranges.filter(range => !range.empty)
  const overlapped: RangeTest = (from, to) => selected.some(range => range.from < to && range.to > from)
  const always = {
    overlapped,
    inSource: source ? (from: number, to: number) => source.from < to && source.to > from : never,
    searched: match ? (from: number, to: number) => match.from < to && match.to > from : never,
  }
  // The state's first decorations are built before the editor has its view.
  const focused =
    !editor.isReadOnly() && ((view ?? (editor.view as EditorView | undefined))?.hasFocus ?? false)
  if (!focused) return {...always, focused, caretAt: never, endOn: never, touched: never, caretInside: never}

  const ends = ranges.flatMap(({anchor, head}) => (anchor === head ? [head] : [anchor, head]))
  const origin = state.field(visualLineMoveOrigin, false) ?? null
  const revealing = origin === null ? ends : [origin]
  const within = (positions: number[]) => (from: number, to: number) =>
    positions.some(position => position >= from && position <= to)
  const carets = ranges.filter(range => range.empty).map(range => range.head)
  const caretIn = within(carets)
  return {
    ...always,
    focused,
    caretAt: within(revealing),
    endOn: within(ends),
    touched: (from, to) => ranges.some(range => range.from <= to && range.to >= from),
    caretInside: (from, to) => !overlapped(from, to) && caretIn(from, to),
  }
}
