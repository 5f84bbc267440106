import type {EditorState, Range} from "@codemirror/state"
import type {Decoration} from "@codemirror/view"
import type {AlertHead} from "../../syntax"
import type {LineFacts} from "./line-facts"
import type {LineStyle} from "./line-style"
import type {QuoteSpacing} from "./quote-spacing"
import type {DocumentRoles} from "./roles"

/** What the layout asks of the one who shows it. */
export interface LayoutQueries {
  /** Whether the focused, editable editor has an end of its selection in the range. */
  hasCaretIn(from: number, to: number): boolean
  /** Whether a widget stands in place of the range. */
  isCovered(from: number, to: number): boolean
  /** The end of the widget that a line ends with, if it does: it may stand in place of several lines. */
  drawnEnd(from: number, to: number): number | undefined
  /** Whether the range shows as Markdown source whatever the caret does. */
  isRevealed(from: number, to: number): boolean
  tasksEnabled: boolean
}

interface ListMarker {
  depth: number
  task: boolean
}

export interface LineLayout {
  /** Line decorations and hidden ranges. */
  ranges: Range<Decoration>[]
  /** The list markers that show as bullets or numbers, by their start. */
  markers: Map<number, ListMarker>
  /** Collapsed lines, over which the caret jumps. */
  atomic: Range<Decoration>[]
  /** By the start of the line. */
  alerts: Map<number, AlertHead>
}

/** One line being laid out. */
export interface LineContext extends LayoutQueries {
  state: EditorState
  roles: DocumentRoles
  /** Number of the empty last line that still belongs to the paragraph above, or 0. */
  typingTail: number
  facts: LineFacts
  quote: QuoteSpacing
  style: LineStyle
  layout: LineLayout
  /** Hides a range of the text, unless it shows as source. */
  hide(from: number, to: number): void
}
