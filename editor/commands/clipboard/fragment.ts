// Reading what other programs put on the clipboard as HTML.
import {elementOf} from "../../page-nodes"

/** Parses HTML without running or loading anything. */
export function parseInert(html: string): DocumentFragment {
  const template = document.createElement("template")
  template.innerHTML = html
  return template.content
}

/** The same without what belongs to the page's head, none of which is content. */
export function parseContent(html: string): DocumentFragment {
  const content = parseInert(html)
  for (const element of content.querySelectorAll("meta, title, link, base, style, script")) element.remove()
  return content
}

export function inertHtml(content: Node): string {
  const template = document.createElement("template")
  template.content.append(content)
  return template.innerHTML
}

const isComment = (node: Node, text: string) => node.nodeValue?.trim().toLowerCase() === text

/** The comments that mark which part of a page was copied. */
function fragmentMarks(content: DocumentFragment): [start: Node, end: Node] | undefined {
  const comments = document.createTreeWalker(content, NodeFilter.SHOW_COMMENT)
  let start: Node | undefined
  for (let node = comments.nextNode(); node; node = comments.nextNode()) {
    if (!start && isComment(node, "startfragment")) start = node
    else if (start && isComment(node, "endfragment")) return [start, node]
  }
}

/** The copied part of a page's HTML, still inside the list, table or formatting where it stood. */
export function extractHtmlFragment(html: string): string {
  if (!/<!--\s*StartFragment\s*-->/i.test(html)) return html
  const marks = fragmentMarks(parseInert(html))
  if (!marks) return html
  const range = document.createRange()
  range.setStartAfter(marks[0])
  range.setEndBefore(marks[1])
  let content: Node = range.cloneContents()
  const container = range.commonAncestorContainer
  let element = elementOf(container)
  for (; element; element = element.parentElement) {
    if (/^(?:html|head|body)$/i.test(element.localName)) continue
    const wrapper = element.cloneNode(false)
    wrapper.appendChild(content)
    content = wrapper
  }
  return inertHtml(content)
}
