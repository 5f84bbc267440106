// Wiki links in text that the browser edits: they show their label, and all of their source while the caret is in it.
import {type WikiLink, wikiLinks} from "../../markdown"
import {placeBehind, textsIn} from "../../page-nodes"

const wrapped = ".qz-wiki-source"
/** Elements whose text is no Markdown, or a link already. */
const literal = "code, pre, a, .katex"

/** Puts an element in the place of each wiki link that stands in a text; those without one stay. */
export function replaceWikiLinks(root: Element, replacement: (link: WikiLink) => Element | undefined) {
  const texts = textsIn(root).filter(
    ({data, parentElement}) => data.includes("[[") && !parentElement!.closest(literal),
  )
  for (const text of texts)
    for (const link of wikiLinks(text.data).reverse()) {
      const element = replacement(link)
      if (!element) continue
      text.splitText(link.to)
      text.splitText(link.from).replaceWith(element)
    }
}

/** How many characters stand before a point, hidden ones included. */
function offsetOf(root: Element, node: Node, offset: number): number {
  const range = document.createRange()
  range.selectNodeContents(root)
  range.setEnd(node, offset)
  return range.toString().length
}

/** The selection in an element, by characters; nothing when it is elsewhere or touches no text. */
function selectedOffsets(root: Element) {
  const {anchorNode, anchorOffset, focusNode, focusOffset} = root.ownerDocument.getSelection() ?? {}
  if (!anchorNode || !focusNode || !root.contains(anchorNode) || !root.contains(focusNode)) return
  return {
    anchor: offsetOf(root, anchorNode, anchorOffset!),
    head: offsetOf(root, focusNode, focusOffset!),
  }
}

/** Gives the text its plain form back. */
export function unwrapWikiLinks(root: Element) {
  const links = root.querySelectorAll(wrapped)
  for (const link of links) link.replaceWith(link.textContent)
  if (links.length) root.normalize()
}

function part(text: string, isLabel: boolean) {
  const element = document.createElement("span")
  element.className = isLabel ? "qz-wiki-label" : "qz-wiki-detail qz-source-marker"
  element.textContent = text
  return element
}

function presentation({raw, label}: WikiLink) {
  const element = document.createElement("span")
  element.className = wrapped.slice(1)
  const start = raw.lastIndexOf(label)
  element.append(
    ...(start < 0
      ? [part(raw, true)]
      : [part(raw.slice(0, start), false), part(label, true), part(raw.slice(start + label.length), false)]),
  )
  return element
}

/** Wraps every wiki link of an editable element; the caret stays at its character. */
export function wrapWikiLinks(root: HTMLElement) {
  if (!root.querySelector(wrapped) && !root.textContent.includes("[[")) return
  const selection = selectedOffsets(root)
  unwrapWikiLinks(root)
  replaceWikiLinks(root, link => (link.embed ? undefined : presentation(link)))
  const anchor = selection && placeBehind(textsIn(root), selection.anchor)
  const head = selection && placeBehind(textsIn(root), selection.head)
  if (anchor && head) root.ownerDocument.getSelection()!.setBaseAndExtent(...anchor, ...head)
  showWikiSources(root)
}

/** Shows the source of the links that the caret touches, and only the label of others. */
export function showWikiSources(root: HTMLElement) {
  const selection = selectedOffsets(root)
  for (const link of root.querySelectorAll<HTMLElement>(wrapped)) {
    const from = offsetOf(root, link, 0)
    const to = from + link.textContent.length
    const isActive =
      selection !== undefined &&
      [selection.anchor, selection.head].some(offset => offset >= from && offset <= to)
    for (const detail of link.querySelectorAll<HTMLElement>(".qz-wiki-detail")) detail.hidden = !isActive
  }
}
