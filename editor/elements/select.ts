/*
 * Shows options as rows and reports the chosen one, by key or by click, with the same event. It
 * has no key listener: its owner passes key events to `handleKeyDown`, which moves `curIndex`, and
 * Lit then renders the newly active row. The row under the pointer is tracked separately in
 * `hoverItem`, so hovering doesn't change what Enter chooses.
 */
import {css, html, nothing} from "lit"
import {classMap} from "lit/directives/class-map.js"
import {unsafeHTML} from "lit/directives/unsafe-html.js"
import {iconMarkup} from "./icon-markup"
import {define, PageElement} from "./page-element"

/** From an option to the SVG markup of its icon. */
export type OptionIcon = (option: string) => string | undefined

/**
 * A list of options that whoever has the focus leads through with its keys.
 * Sends "confirm" with the chosen `item`.
 */
export class VKSelect extends PageElement {
  static override properties = {
    options: {attribute: false},
    curIndex: {type: Number},
    hoverItem: {attribute: false},
    optionIcon: {attribute: false},
  }

  static override styles = css`
    :host {
      display: block;
    }
    .item {
      display: flex;
      align-items: center;
      gap: 6px;
      box-sizing: border-box;
      height: 25px;
      padding: 0 8px;
      border-radius: 4px;
      font-size: 12px;
      line-height: 25px;
      cursor: pointer;
    }
    .hovered,
    .active {
      background: var(--vk-active-bg, #e2edf8);
    }
    .icon {
      flex: none;
      width: 16px;
      height: 16px;
    }
    .icon > svg {
      display: block;
      width: 100%;
      height: 100%;
    }
    .label {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `

  /**
   * `declare` keeps these from becoming real class fields, which would hide Lit's accessors and
   * stop changes from rendering. Initial values therefore belong in the constructor.
   */
  declare options: readonly string[]
  declare curIndex: number
  declare hoverItem: string
  declare optionIcon?: OptionIcon

  constructor() {
    super()
    this.options = []
    this.curIndex = 0
    this.hoverItem = ""
  }

  override connectedCallback() {
    super.connectedCallback()
    // Set here because a custom element's constructor may not add attributes when the element
    // comes from `createElement`.
    this.setAttribute("role", "listbox")
  }

  /** Doesn't cancel the event. */
  handleKeyDown({key}: KeyboardEvent) {
    const {length} = this.options
    // A remainder by 0 would make `curIndex` NaN.
    if (!length) return
    // The options may have become fewer.
    const index = Math.min(this.curIndex, length - 1)
    // Adding the length first keeps the index from going negative. Of three options, up from 0
    // gives (0 + 3 - 1) % 3 = 2, and down from 2 gives 0.
    if (key === "ArrowUp") this.curIndex = (index + length - 1) % length
    else if (key === "ArrowDown") this.curIndex = (index + 1) % length
    else if (key === "Enter" || key === "Tab") this.confirm(this.options[index]!)
  }

  private confirm(item: string) {
    this.send("confirm", {item})
  }

  private renderOption(option: string, index: number) {
    const icon = this.optionIcon?.(option)
    // Activity goes by position but hovering by text, so equal options would be highlighted
    // together under the pointer.
    const active = index === this.curIndex
    return html`<div
      class=${classMap({item: true, hovered: option === this.hoverItem, active})}
      role="option"
      aria-selected=${active}
      @mouseenter=${() => (this.hoverItem = option)}
      @mouseleave=${() => (this.hoverItem = "")}
      @click=${() => this.confirm(option)}
    >
      ${icon ? html`<span class="icon">${unsafeHTML(iconMarkup(icon, true))}</span>` : nothing}
      <span class="label">${option}</span>
    </div>`
  }

  protected override render() {
    return this.options.map((option, index) => this.renderOption(option, index))
  }
}

define("vk-select", VKSelect)

declare global {
  interface HTMLElementTagNameMap {
    "vk-select": VKSelect
  }
}
