import {elementOf, isText} from "../../page-nodes"
/** Of what the caret's last move was: backwards, none, or forwards. */
export type CaretDirection = -1 | 0 | 1

/** A caret in viewport coordinates: a rectangle without width. */
const caretBox = (left: number, top: number, height: number) => new DOMRect(left, top, 0, height)

const pixels = (value: string) => Number.parseFloat(value) || 0

const measure = (node: Node, from: number, to = from) => {
  const range = node.ownerDocument!.createRange()
  range.setStart(node, from)
  range.setEnd(node, to)
  return range.getBoundingClientRect()
}

const isHidden = (node: Element) => node.closest("[hidden]") !== null

/** The line break that gives an empty line its height: the first at or after the caret, or else the last. */
function caretLineBreak(element: HTMLElement, node: Node, offset: number) {
  const breaks = [...element.querySelectorAll("br")].filter(line => !isHidden(line))
  const caret = element.ownerDocument.createRange()
  caret.setStart(node, offset)
  return breaks.find(line => caret.comparePoint(line.parentNode!, indexInParent(line)) >= 0) ?? breaks.at(-1)
}

const indexInParent = (node: Node) => [...node.parentNode!.childNodes].indexOf(node as ChildNode)

/** The caret of an element without text, which has no rectangle of its own. */
function emptyLineCaret(element: HTMLElement, node: Node, offset: number) {
  const line = caretLineBreak(element, node, offset)
  if (line) {
    const range = element.ownerDocument.createRange()
    range.selectNode(line)
    const {left, top, height} = range.getBoundingClientRect()
    if (height) return caretBox(left, top, height)
  }
  const near = elementOf(node)?.closest<HTMLElement>("p, div")
  const block = near && element.contains(near) ? near : element
  const {left, top, height} = block.getBoundingClientRect()
  const style = getComputedStyle(block)
  const inner = height - pixels(style.paddingTop) - pixels(style.paddingBottom)
  if (height && inner > 0 && style.display !== "none" && style.visibility === "visible")
    return caretBox(left + pixels(style.paddingLeft), top + pixels(style.paddingTop), inner)
}

/**
 * Where the caret of an editable element is, in viewport coordinates; null when it isn't inside.
 * @param direction of the last move: at a soft line wrap it tells on which of the two lines the caret is drawn
 */
export function caretRect(element: HTMLElement, direction: CaretDirection = 0): DOMRect | null {
  const selection = element.ownerDocument.getSelection()
  const node = selection?.focusNode
  if (!selection?.rangeCount || !node || !element.contains(node)) return null
  const offset = selection.focusOffset
  const point = measure(node, offset)
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text doesn't make a line.
  if (!point.height && !element.innerText.replace(/[\r\n]/g, ""))
    return emptyLineCaret(element, node, offset) ?? point
  if (!direction || !isText(node)) return point

  const start = direction > 0 ? offset : offset - 1
  if (start < 0 || start >= node.length) return point
  const character = measure(node, start, start + 1)
  const onOtherLine = Math.abs(character.top - point.top) > Math.max(2, point.height / 2)
  if (!character.height || (point.height && !onOtherLine)) return point
  return caretBox(direction > 0 ? character.left : character.right, character.top, character.height)
}
