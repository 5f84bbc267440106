/*
 * Draws a bubble with an arrow around slotted content, hidden from the start until its owner
 * clears `hidden`. Placing it is a separate step: `attach` measures the anchor and the bubble in
 * window coordinates, picks a side, and adds the scroll offset to get page coordinates. It places
 * the bubble once and does not follow an anchor that moves later.
 */
import {css, html} from "lit"
import {define, PageElement} from "./page-element"

const windowMargin = 4
const gap = 6
const arrowSize = 10

/** A small bubble that points at an element. What it says is put into it. */
export class VKTooltip extends PageElement {
  /**
   * Reflected because the `:host([hidden])` styles match the attribute, not the property.
   */
  static override properties = {hidden: {type: Boolean, reflect: true}}

  static override styles = css`
    :host {
      position: absolute;
      z-index: 9999;
      box-sizing: border-box;
      width: max-content;
      max-width: calc(100vw - 8px);
      padding: 6px 10px;
      border: 1px solid var(--vk-tooltip-border-color, rgba(31, 35, 40, 0.15));
      border-radius: 6px;
      overflow: visible;
      background: var(--vk-tooltip-bg, #ffffff);
      color: var(--vk-tooltip-color, #1f2328);
      box-shadow: 0 4px 14px var(--vk-tooltip-shadow-color, rgba(0, 0, 0, 0.1));
      transition:
        opacity 0.15s,
        visibility 0.15s;
    }
    :host([hidden]) {
      display: block;
      visibility: hidden;
      opacity: 0;
      pointer-events: none;
    }
    .arrow {
      position: absolute;
      top: -5px;
      box-sizing: border-box;
      width: 10px;
      height: 10px;
      border: 1px solid var(--vk-tooltip-border-color, rgba(31, 35, 40, 0.15));
      border-width: 1px 0 0 1px;
      background: var(--vk-tooltip-bg, #ffffff);
      transform: rotate(45deg);
    }
    .arrow.above {
      top: auto;
      bottom: -5px;
      border-width: 0 1px 1px 0;
    }
  `

  /**
   * Only declared: a real class field would shadow the accessor that Lit makes for the property.
   */
  declare hidden: boolean

  constructor() {
    super()
    this.hidden = true
  }

  /** Places the tooltip below an element or a piece of text, or above it where there is no room. */
  async attach(anchor: Pick<Element, "getBoundingClientRect">) {
    // The arrow queried below exists only after the first render.
    await this.updateComplete
    const view = this.ownerDocument.defaultView
    if (!view) return
    const target = anchor.getBoundingClientRect()
    // This works while hidden too, since the hidden style keeps `display: block` and so a box to
    // measure.
    const {width, height} = this.getBoundingClientRect()
    const {scrollX, scrollY, innerWidth, innerHeight} = view

    const center = scrollX + target.left + target.width / 2
    const leftmost = scrollX + windowMargin
    // The left margin wins when the tooltip is too wide. In an unscrolled window 800 wide, a
    // tooltip 200 wide with its center wanted at 780 gets left = min(596, 680) = 596.
    const rightmost = Math.max(leftmost, scrollX + innerWidth - width - windowMargin)
    const left = Math.min(rightmost, Math.max(leftmost, center - width / 2))

    const below = target.bottom + gap
    const isBelow = below + height <= innerHeight - windowMargin
    // With no room on either side it stays at the top margin and may cover the target.
    const top = isBelow ? below : Math.max(windowMargin, target.top - height - gap)
    this.style.left = `${left}px`
    this.style.top = `${scrollY + top}px`

    const arrow = this.renderRoot.querySelector<HTMLElement>(".arrow")!
    // In the same example the arrow goes to min(186, 780 - 596 - 5) = 179: it still points at the
    // target's center.
    const lastPlace = Math.max(4, width - arrowSize - 4)
    arrow.style.left = `${Math.min(lastPlace, Math.max(4, center - left - arrowSize / 2))}px`
    arrow.classList.toggle("above", !isBelow)
  }

  protected override render() {
    return html`<slot></slot><span class="arrow"></span>`
  }
}

define("vk-tooltip", VKTooltip)

declare global {
  interface HTMLElementTagNameMap {
    "vk-tooltip": VKTooltip
  }
}
