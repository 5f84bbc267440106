import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"

export interface Point {
  x: number
  y: number
}

/**
 * Where the caret goes in a cell: to its start or end, there on the first or last line nearest to an x; behind so many
 * characters; to a point of the window, selecting from one to another; or into a formula that was drawn in the closed
 * cell, counted from its start, where its source is nearest to an x.
 */
export type CaretPlace =
  | {edge: "start" | "end"; x?: number}
  | {offset: number}
  | {anchor: Point; head: Point}
  | {formula: number; rect: DOMRect; x: number}

/** Whether somebody has pointed to where the caret goes: nothing may move under the pointer. */
export const isPointedTo = (place: CaretPlace) => "anchor" in place || "formula" in place

export type CaretStep = "left" | "right" | "up" | "down"

/** What an open cell is written in. */
export interface CellInput {
  /** Stands in the cell in place of what it shows, and has the focus. */
  readonly dom: HTMLElement
  /** The cell's source as it is now. */
  readonly source: string
  /** Whether an input method composes. */
  readonly composing: boolean
  /** Takes over another source; the caret goes where it differs, unless others have changed it. */
  setSource(source: string, isFromOthers?: boolean): void
  focus(): void
  placeCaret(place: CaretPlace): void
  selectAll(): void
  /** Whether a step of the caret would leave the cell. */
  endsAt(step: CaretStep): boolean
  /** Lets the caret leave: what waited there for text goes. */
  leave?(): void
  destroy(): void
}

/** What an input tells the table. */
export interface CellInputOwner {
  readonly editor: EditorContext
  /** The document around it. */
  readonly view: EditorView
  /** Something was typed; `userEvent` says how, in the framework's words. */
  onInput(userEvent: string): void
}
