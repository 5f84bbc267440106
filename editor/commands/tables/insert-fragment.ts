// Inserting rendered text into what the browser edits. Its own command for that leaves styles of the page behind.
import {elementOf, isText} from "../../page-nodes"

const blocks = "p, div, pre, ul, ol, blockquote, h1, h2, h3, h4, h5, h6, table, hr"

const paragraphOf = (root: Element, node: Node) => {
  const paragraph = elementOf(node)?.closest("p")
  return paragraph && root.contains(paragraph) ? paragraph : undefined
}

const holdsSomething = (element: Element) =>
  Boolean(element.textContent || element.querySelector("br, img, svg, math, input"))

function fragmentOf(html: string): DocumentFragment {
  const fragment = document.createRange().createContextualFragment(html)
  // Line ends between blocks.
  if (fragment.querySelector(blocks))
    for (const node of [...fragment.childNodes]) if (isText(node) && !node.data.trim()) node.remove()
  const [only] = fragment.children
  if (fragment.childNodes.length === 1 && only?.localName === "p") only.replaceWith(...only.childNodes)
  return fragment
}

/** Deletes what a range holds; what is left of its first and last paragraph becomes one. */
function clear(root: Element, range: Range) {
  const first = paragraphOf(root, range.startContainer)
  const last = paragraphOf(root, range.endContainer)
  range.deleteContents()
  if (!first || !last || first === last) return
  range.selectNodeContents(first)
  range.collapse()
  first.append(...last.childNodes)
  last.remove()
}

/** Parts the paragraph at a caret around blocks: its halves take in the first and the last, where these are text too. */
function insertBlocks(paragraph: HTMLParagraphElement, caret: Range, fragment: DocumentFragment): Node {
  const rest = caret.cloneRange()
  rest.setEnd(paragraph, paragraph.childNodes.length)
  const behind = paragraph.cloneNode() as HTMLParagraphElement
  behind.append(rest.extractContents())
  const {firstElementChild: first, lastElementChild: last} = fragment
  let end: Node = last!
  if (last!.localName === "p" && last !== first) {
    end = last!.lastChild ?? last!
    behind.prepend(...last!.childNodes)
    last!.remove()
  }
  if (first!.localName === "p") {
    paragraph.append(...first!.childNodes)
    first!.remove()
  }
  paragraph.after(fragment, behind)
  for (const half of [paragraph, behind]) if (!holdsSomething(half)) half.remove()
  return end
}

/** Puts HTML in place of a range of an editable element. The range ends up behind it. */
export function insertHtml(root: HTMLElement, range: Range, html: string) {
  const fragment = fragmentOf(html)
  clear(root, range)
  const paragraph = paragraphOf(root, range.startContainer)
  // What only kept an empty line open.
  if (paragraph && !paragraph.textContent && paragraph.childNodes.length === 1)
    paragraph.querySelector(":scope > br")?.remove()
  const {lastChild} = fragment
  if (!lastChild) return
  const isBlock = fragment.querySelector(blocks) !== null
  const end = isBlock && paragraph ? insertBlocks(paragraph, range, fragment) : lastChild
  if (!(isBlock && paragraph)) range.insertNode(fragment)
  if (end.isConnected) range.setStartAfter(end)
  range.collapse(true)
  root.dispatchEvent(new InputEvent("input", {bubbles: true, inputType: "insertFromPaste"}))
}
