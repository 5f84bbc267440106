import {ensureSyntaxTree} from "@codemirror/language"
import {
  EditorSelection,
  type EditorState,
  type SelectionRange,
  Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {vi} from "vitest"
import {lineContentStart} from "../../editor/syntax"
import {isLetter} from "../writing/notes"

/** The state after a transaction, read to its end. */
export const settled = ({state}: Transaction): EditorState => {
  ensureSyntaxTree(state, state.doc.length, 10_000)
  return state.update({filter: false}).state
}

// Commands ask whether what they find in the page is an element.
vi.stubGlobal("Node", {ELEMENT_NODE: 1})

/** What commands ask of a view, without a page: all letters stand side by side, and no line wraps. */
class StandIn {
  readonly composing = false
  readonly textDirection = 0

  constructor(public state: EditorState) {}

  readonly dispatch = (first: Transaction | TransactionSpec, ...others: TransactionSpec[]) => {
    this.state = settled(first instanceof Transaction ? first : this.state.update(first, ...others))
  }

  plugin = () => null
  coordsAtPos = () => null
  /** Nothing is drawn. */
  domAtPos = () => ({node: null, offset: 0})
  requestMeasure = () => {}
  focus = () => {}

  private at = (position: number) =>
    EditorSelection.cursor(Math.max(0, Math.min(this.state.doc.length, position)))

  moveByChar = ({head}: SelectionRange, forward: boolean) => this.at(head + (forward ? 1 : -1))
  moveByGroup = this.moveByChar

  moveVertically({head}: SelectionRange, forward: boolean) {
    const {doc} = this.state
    const line = doc.lineAt(head)
    const number = line.number + (forward ? 1 : -1)
    if (number < 1 || number > doc.lines) return this.at(head)
    const next = doc.line(number)
    return this.at(Math.min(next.to, next.from + head - line.from))
  }

  moveToLineBoundary({head}: SelectionRange, forward: boolean) {
    const line = this.state.doc.lineAt(head)
    const start = lineContentStart(this.state, head)?.to ?? line.from
    const isShown = (letter: string, index: number) =>
      line.from + index >= start && (isLetter(letter) || letter === " ")
    const letters = [...line.text].flatMap((letter, index) =>
      isShown(letter, index) ? line.from + index : [],
    )
    return this.at(forward ? (letters.at(-1) ?? line.to - 1) + 1 : (letters[0] ?? start))
  }
}

export const standInFor = (state: EditorState) => new StandIn(state) as unknown as EditorView
