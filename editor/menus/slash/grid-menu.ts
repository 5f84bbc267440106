/** What a menu offers. */
export interface MenuEntry {
  /**
   * Handed back to onItemSelect on a choice, so it is what the receiver tells entries apart by.
   */
  key: string
  label: string
}

/** Where the keyboard enters a menu: in its first row (0) or its last (-1). */
export interface MenuCoordinate {
  rowIndex: 0 | -1
  /**
   * Counted from 0. It may exceed the row that is entered, since setCoord falls back to that row's
   * last item.
   */
  colIndex: number
}

/**
 * Gets the place where a neighbouring grid should be entered, in the form that its setCoord takes.
 */
type Leave = (at: MenuCoordinate) => void

/**
 * Counted in items, not rows: PageDown from index 3 goes to 8 whatever the number of columns.
 */
const pageStep = 5

/** Items in rows and columns that keys lead through. The focus stays in the text. */
export abstract class GridMenu {
  /**
   * Row by row, left to right. Rows and columns are worked out from the index alone, so this order
   * has to match what is seen.
   */
  items: HTMLElement[] = []
  /** -1 for none. */
  selectedIndex = -1
  /**
   * Not called in this class: a subclass does so from handleEnter or from its own pointer
   * handling.
   */
  onItemSelect?: (entry: MenuEntry) => void
  /** The keyboard leaves the grid. */
  onDownLeave?: Leave
  /**
   * Without a listener, ArrowUp in the first row leaves the selection where it is.
   */
  onUpLeave?: Leave

  /**
   * colNum has to be at least 1, because rows and columns come from dividing by it.
   */
  constructor(
    readonly root: HTMLElement,
    protected readonly colNum: number,
  ) {}

  /** The item that keys act on, if any. */
  get activeItem(): HTMLElement | undefined {
    return this.items[this.selectedIndex]
  }

  /**
   * Runs with an item selected: onKeyDown returns early on an empty grid and selects index 0 if
   * there was no selection.
   */
  protected abstract handleEnter(event: KeyboardEvent): void

  protected get column() {
    // Index 7 in 3 columns is column 1. With no selection this would be -1, which onKeyDown rules
    // out before a handler runs.
    return this.selectedIndex % this.colNum
  }

  protected get rowCount() {
    // Rounded up so that a partly filled last row counts: 7 items in 3 columns make 3 rows.
    return Math.ceil(this.items.length / this.colNum)
  }

  /**
   * An index outside the items leaves the selection alone, so the handlers can pass a target
   * without checking it.
   */
  protected move(index: number) {
    if (index >= 0 && index < this.items.length) this.selectedIndex = index
  }

  protected handlerRight(_event: KeyboardEvent) {
    // Stops at the end of the row instead of wrapping. In a short last row it is move that refuses
    // the step.
    if (this.column < this.colNum - 1) this.move(this.selectedIndex + 1)
  }

  protected handlerLeft(_event: KeyboardEvent) {
    if (this.column > 0) this.move(this.selectedIndex - 1)
  }

  protected handlerDown(_event: KeyboardEvent) {
    const row = Math.floor(this.selectedIndex / this.colNum)
    // Above a short last row the target may not exist. With 7 items in 3 columns, index 5 asks for
    // 8, so the selection stays at 5 and the grid is not left either.
    if (row < this.rowCount - 1) this.move(this.selectedIndex + this.colNum)
    else this.onDownLeave?.({rowIndex: 0, colIndex: this.column})
  }

  protected handlerUp(_event: KeyboardEvent) {
    // An index below colNum is in the first row, from where the way up leads out of the grid in
    // the same column.
    if (this.selectedIndex >= this.colNum) this.move(this.selectedIndex - this.colNum)
    else this.onUpLeave?.({rowIndex: -1, colIndex: this.column})
  }

  onKeyDown(event: KeyboardEvent) {
    const last = this.items.length - 1
    // An empty grid leaves the key unhandled, so it keeps its usual effect.
    if (last < 0) return
    const handlers: Record<string, () => void> = {
      Home: () => this.move(0),
      End: () => this.move(last),
      PageDown: () => this.move(Math.min(last, this.selectedIndex + pageStep)),
      PageUp: () => this.move(Math.max(0, this.selectedIndex - pageStep)),
      ArrowRight: () => this.handlerRight(event),
      ArrowLeft: () => this.handlerLeft(event),
      ArrowDown: () => this.handlerDown(event),
      ArrowUp: () => this.handlerUp(event),
      Enter: () => this.handleEnter(event),
    }
    const handler = handlers[event.key]
    // Other keys return before preventDefault, so typing still reaches the text that has the
    // focus.
    if (!handler) return
    // Handlers count from a real item. With nothing selected, Enter takes the first item, while
    // ArrowRight starts from index 0 and lands on 1 if there are several columns.
    if (this.selectedIndex < 0) this.selectedIndex = 0
    handler()
    // Comes after the handler, so it also shows the state that a leave listener has set, such as
    // -1 after clearState.
    this.highlightSelected()
    event.preventDefault()
  }

  highlightSelected() {
    for (const [index, item] of this.items.entries()) {
      const isActive = index === this.selectedIndex
      item.classList.toggle("active", isActive)
      item.setAttribute("aria-selected", String(isActive))
    }
    // With "nearest" an item already in view does not scroll.
    this.activeItem?.scrollIntoView({block: "nearest", inline: "nearest"})
  }

  /** The pointer is on something in here. */
  point(target: Element) {
    // An item contains itself and its descendants, so pointing at an icon or label inside it
    // counts.
    const index = this.items.findIndex(item => item.contains(target))
    // Between items the last selection stays. On the same item nothing is redone, so small pointer
    // moves cause no scrolling.
    if (index < 0 || index === this.selectedIndex) return
    this.selectedIndex = index
    this.highlightSelected()
  }

  clearState() {
    this.selectedIndex = -1
    this.highlightSelected()
  }

  setCoord({rowIndex, colIndex}: MenuCoordinate) {
    const {length} = this.items
    // The last row starts at a multiple of colNum: 7 items in 3 columns give (3 - 1) * 3 = 6.
    const start = rowIndex === 0 ? 0 : (this.rowCount - 1) * this.colNum
    const end = Math.min(length, start + this.colNum)
    // Keeps to the row that is entered. With 7 items in 3 columns, row -1 and column 2 ask for 8
    // and get 6, the only item there. An empty grid gets -1.
    this.selectedIndex = length ? Math.min(start + colIndex, end - 1) : -1
    this.highlightSelected()
  }

  /**
   * Changes only the class: items and selection stay, and clearState is what resets the selection.
   */
  hide() {
    this.root.classList.add("hide")
  }

  show() {
    this.root.classList.remove("hide")
  }
}
