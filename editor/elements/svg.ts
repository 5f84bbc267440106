/*
 * Renders SVG markup into a span of the given size, colour and turn. The markup goes through
 * `iconMarkup`, which drops the drawing's own size, so that the stylesheet can stretch it to the
 * span.
 */
import {css, html} from "lit"
import {unsafeHTML} from "lit/directives/unsafe-html.js"
import {iconMarkup} from "./icon-markup"
import {define, PageElement} from "./page-element"

/** An icon that fills its box. */
class VKSvg extends PageElement {
  static override properties = {
    svg: {},
    width: {type: Number},
    height: {type: Number},
    color: {},
    keepColor: {type: Boolean, attribute: "keep-color"},
    rotateDegree: {type: Number, attribute: "rotate-degree"},
  }

  static override styles = css`
    :host {
      display: inline-flex;
      flex: none;
    }
    span {
      display: block;
      overflow: hidden;
    }
    svg {
      display: block;
      width: 100%;
      height: 100%;
    }
  `

  /** SVG markup. */
  declare svg: string
  /** In pixels, as `height`. */
  declare width: number
  declare height: number
  /** Of the icon too, unless it keeps its own colours. */
  declare color: string
  /**
   * If false, fills other than "none" are replaced by `currentColor`, which is how `color` reaches
   * the icon.
   */
  declare keepColor: boolean
  /** Clockwise, about the centre. */
  declare rotateDegree: number

  constructor() {
    super()
    this.svg = ""
    this.width = 36
    this.height = 36
    this.color = "currentColor"
    this.keepColor = false
    this.rotateDegree = 0
  }

  protected override render() {
    const {width, height, color, rotateDegree} = this
    // Without a turn no transform is written, as even one of 0 degrees would create a stacking
    // context.
    const turn = rotateDegree ? `;transform:rotate(${rotateDegree}deg)` : ""
    const style = `width:${width}px;height:${height}px;color:${color}${turn}`
    // Hidden from screen readers, so whatever holds the icon must supply a name.
    return html`<span aria-hidden="true" style=${style}>${unsafeHTML(iconMarkup(this.svg, this.keepColor))}</span>`
  }
}

define("vk-svg", VKSvg)

declare global {
  interface HTMLElementTagNameMap {
    "vk-svg": VKSvg
  }
}
