/*
 * Two elements for choosing a table's size: a grid of buttons, and a panel that joins it with two
 * number fields. Pointing at a cell sends "change", from which the panel fills its fields;
 * clicking sends "select", which the panel answers with its own "confirm". The button and the
 * Enter key in a field confirm too. The panel keeps the grid's two events to itself. Sizes in
 * events count from 1, while cells are numbered from 0 inside the grid.
 */
import {css, html} from "lit"
import {classMap} from "lit/directives/class-map.js"
import {editorTexts} from "../texts"
import {define, PageElement} from "./page-element"

/** How many rows and columns, from 1. */
export interface TableSize {
  row: number
  col: number
}

/**
 * `range(3)` gives 0, 1, 2.
 */
const range = (length: number) => Array.from({length}, (_item, index) => index)

/** A grid in which the user points at a size. Sends "change" for each size pointed at, and "select" for a click. */
class VKGridSizer extends PageElement {
  static override properties = {
    initialRowNum: {type: Number},
    initialColNum: {type: Number},
    newRowNum: {type: Number},
    newColNum: {type: Number},
    maxRowNum: {type: Number},
    maxColNum: {type: Number},
  }

  static override styles = css`
    :host {
      display: inline-block;
    }
    .grid {
      display: grid;
      gap: 3px;
    }
    button {
      width: 13px;
      height: 13px;
      padding: 0;
      border: 1px solid color-mix(in srgb, currentColor 32%, transparent);
      border-radius: 2px;
      background: none;
      cursor: pointer;
    }
    .current {
      background: color-mix(in srgb, currentColor 18%, transparent);
    }
    .hovered {
      border-color: var(--vk-suggest-input-border-focus, #3b82f6);
      background: color-mix(in srgb, var(--vk-suggest-input-border-focus, #3b82f6) 35%, transparent);
    }
    button:focus-visible {
      outline: 2px solid var(--vk-suggest-input-border-focus, #3b82f6);
    }
  `

  /**
   * Cells within this size are tinted as `current`, whatever the user points at.
   */
  declare initialRowNum: number
  declare initialColNum: number
  /**
   * The size pointed at. At 0 no cell is highlighted, since no index is below it.
   */
  declare newRowNum: number
  declare newColNum: number
  declare maxRowNum: number
  declare maxColNum: number

  constructor() {
    super()
    this.initialRowNum = 3
    this.initialColNum = 4
    this.newRowNum = 0
    this.newColNum = 0
    this.maxRowNum = 15
    this.maxColNum = 7
  }

  /**
   * Runs for the pointer, the focus and the click alike, so one click may send "change" several
   * times with the same size.
   */
  private point(row: number, col: number) {
    this.newRowNum = row
    this.newColNum = col
    this.send("change", {row, col} satisfies TableSize)
  }

  /**
   * Moves only the highlight, back to the initial size. No event is sent, so the panel's fields
   * keep the size that was pointed at last.
   */
  private leave() {
    this.newRowNum = this.initialRowNum
    this.newColNum = this.initialColNum
  }

  private select(row: number, col: number) {
    // "change" has to go first: the panel confirms its own `row` and `col`, not the numbers that
    // come with "select".
    this.point(row, col)
    this.send("select", {row, col} satisfies TableSize)
  }

  private renderCell(row: number, col: number) {
    // Indices are compared with counts, hence "less than". At a size of 2 × 5, rows 0 and 1 and
    // columns 0 to 4 are highlighted, ten cells in all.
    const classes = {
      current: row < this.initialRowNum && col < this.initialColNum,
      hovered: row < this.newRowNum && col < this.newColNum,
    }
    // The label names the size, so the cell at row 1 and column 4 is "2 × 5". Reacting to focus as
    // well lets the Tab key point at sizes.
    return html`<button
      type="button"
      class=${classMap(classes)}
      aria-label=${`${row + 1} × ${col + 1}`}
      @mouseenter=${() => this.point(row + 1, col + 1)}
      @focus=${() => this.point(row + 1, col + 1)}
      @click=${() => this.select(row + 1, col + 1)}
    ></button>`
  }

  protected override render() {
    const rows = range(this.maxRowNum)
    const columns = range(this.maxColNum)
    // The cells follow one another without row elements, and the column template breaks them into
    // rows. Its 13px must match the button's width in the styles.
    return html`<div
      class="grid"
      style=${`grid-template-columns:repeat(${this.maxColNum},13px)`}
      @mouseleave=${this.leave}
    >
      ${rows.map(row => columns.map(column => this.renderCell(row, column)))}
    </div>`
  }
}

/**
 * A grid and two number fields for the size of a table. Sends "confirm" with the size, which may be 0 or no number
 * after typing, and "click-outside" for every press elsewhere.
 */
class VKTableSizer extends PageElement {
  static override properties = {
    initialRowNum: {type: Number},
    initialColNum: {type: Number},
    row: {type: Number},
    col: {type: Number},
    maxRowNum: {type: Number},
    maxColNum: {type: Number},
    locale: {},
  }

  static override styles = css`
    :host {
      display: inline-flex;
      flex-direction: column;
      gap: 8px;
      font-size: 12px;
    }
    .fields {
      display: flex;
      align-items: center;
      gap: 4px;
    }
    input {
      box-sizing: border-box;
      width: 36px;
      min-width: 0;
      height: 24px;
      padding: 0 4px;
      border: 1px solid color-mix(in srgb, currentColor 28%, transparent);
      border-radius: 4px;
      background: none;
      color: inherit;
      font: inherit;
      text-align: center;
      appearance: textfield;
    }
    input::-webkit-inner-spin-button {
      appearance: none;
    }
    input:focus {
      border-color: var(--vk-suggest-input-border-focus, #3b82f6);
      outline: none;
    }
    button {
      flex: 1;
      height: 24px;
      padding: 0 6px;
      border: 0;
      border-radius: 4px;
      background: color-mix(in srgb, currentColor 10%, transparent);
      color: inherit;
      font: inherit;
      white-space: nowrap;
      cursor: pointer;
    }
    button:hover {
      background: color-mix(in srgb, currentColor 18%, transparent);
    }
  `

  declare initialRowNum: number
  declare initialColNum: number
  /**
   * What "confirm" will send. Grid and fields both write here, and the last one to do so wins.
   */
  declare row: number
  declare col: number
  /**
   * Bounds the grid only; a larger number can still be typed.
   */
  declare maxRowNum: number
  declare maxColNum: number
  /** Language of the texts, as in the editor's preferences. */
  declare locale?: string

  constructor() {
    super()
    this.initialRowNum = 3
    this.initialColNum = 4
    this.row = 3
    this.col = 4
    this.maxRowNum = 15
    this.maxColNum = 7
  }

  override connectedCallback() {
    super.connectedCallback()
    // Captured at the document, so a press is noticed even if a handler further in stops it.
    this.ownerDocument.addEventListener("mousedown", this.onPress, true)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    // Needs the same function and the same capture flag as when it was added, or the listener
    // would stay.
    this.ownerDocument.removeEventListener("mousedown", this.onPress, true)
  }

  private readonly onPress = (event: MouseEvent) => {
    // A press in the grid or the fields has this element in its composed path, although its target
    // lies in a shadow root.
    if (!event.composedPath().includes(this)) this.send("click-outside")
  }

  private onGridChange(event: CustomEvent<TableSize>) {
    // The grid's events bubble and cross shadow roots, so they would otherwise reach listeners
    // outside the panel.
    event.stopPropagation()
    this.row = event.detail.row
    this.col = event.detail.col
  }

  private onGridSelect(event: CustomEvent<TableSize>) {
    event.stopPropagation()
    // `row` and `col` are already up to date, because the grid sent "change" just before.
    this.confirm()
  }

  private confirm() {
    const {row, col} = this
    this.send("confirm", {row, col} satisfies TableSize)
  }

  /**
   * Serves both fields: `name` says which property is shown and written.
   */
  private renderField(name: "row" | "col", label: string) {
    // Stored with each keystroke, so confirming needs no reading of the fields. "12" becomes 12,
    // and an emptied field 0.
    const onInput = (event: InputEvent) => (this[name] = Number((event.target as HTMLInputElement).value))
    const onKeyDown = (event: KeyboardEvent) => {
      // Enter may also end a composition of an input method, which mustn't confirm the size.
      if (event.key === "Enter" && !event.isComposing) this.confirm()
    }
    return html`<input
      type="number"
      min="1"
      aria-label=${label}
      .value=${String(this[name])}
      @input=${onInput}
      @keydown=${onKeyDown}
    />`
  }

  protected override render() {
    // Looked up at every render, so a change of `locale` shows at once.
    const texts = editorTexts(this.locale).tableSize
    // Lit calls listeners in a template with this element as `this`, so the methods can be passed
    // unbound.
    return html`<vk-grid-sizer
        .initialRowNum=${this.initialRowNum}
        .initialColNum=${this.initialColNum}
        .maxRowNum=${this.maxRowNum}
        .maxColNum=${this.maxColNum}
        @change=${this.onGridChange}
        @select=${this.onGridSelect}
      ></vk-grid-sizer>
      <div class="fields">
        ${this.renderField("row", texts.rows)}<span>x</span>${this.renderField("col", texts.columns)}
        <button type="button" @click=${this.confirm}>${texts.confirm}</button>
      </div>`
  }
}

// Loading this module for either name registers both, which the panel relies on, as it renders the
// grid by its tag.
define("vk-grid-sizer", VKGridSizer)
define("vk-table-sizer", VKTableSizer)

declare global {
  interface HTMLElementTagNameMap {
    "vk-grid-sizer": VKGridSizer
    "vk-table-sizer": VKTableSizer
  }
}
