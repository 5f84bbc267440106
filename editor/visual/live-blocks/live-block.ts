/** How an arrow key comes to a widget. */
export interface Entry {
  fromBelow: boolean
  /** Where in the window the caret stood, for keys that lead up or down. */
  x?: number
}

/** The element of a block widget and all that runs in it. */
export interface LiveBlock<Widget = unknown> {
  readonly dom: HTMLElement
  /** Shows what another widget of the same class shows. Answers false when that needs an element of its own. */
  update(widget: Widget): boolean
  /** Takes the focus. Answers false when there is nothing that could have it. */
  enter(entry: Entry): boolean
  /**
   * Answers about how many bytes it holds, when it is worth keeping for a while after its widget has gone: what takes
   * long to draw then comes back at once. Others are destroyed.
   */
  rest?(): number | undefined
  destroy(): void
}

/** By their elements. */
export const liveBlocks = new WeakMap<Element, LiveBlock>()
