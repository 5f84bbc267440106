/** A text that a string doesn't hold: the first character, followed by as many of the second as it takes. */
export function unusedMarker(text: string, first: string, more: string): string {
  let marker = first
  while (text.includes(marker)) marker += more
  return marker
}

const isBlank = (text: string | null) => !text?.trim()

/** The line break that a text begins with, if it does: nothing that shows stands before it. */
function leadingBreak(container: Element): Element | undefined {
  const nodes = container.ownerDocument.createTreeWalker(
    container,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
  )
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    if (node.nodeType === node.TEXT_NODE) {
      if (!isBlank(node.nodeValue)) return
    } else if (node.nodeName === "BR") return node as Element
    else if (/^(?:IMG|HR|TABLE|PRE)$/.test(node.nodeName)) return
  }
}

/**
 * Replaces runs of blanks by tokens, which the converter would join to one, and protects a leading line break.
 * @returns a function that puts the blanks back into the Markdown
 */
export function preserveSpaces(container: Element): (markdown: string) => string {
  const marker = unusedMarker(container.innerHTML, "\ue000", "\ue001")
  const saved: string[] = []
  const token = (text: string) => `${marker}${saved.push(text) - 1}\ue002`

  const texts = container.ownerDocument.createTreeWalker(container, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode
    if (isBlank(text.nodeValue) || text.parentElement!.closest("pre,code")) continue
    if (text.nodeValue!.includes("  ")) text.nodeValue = text.nodeValue!.replace(/ {2,}/g, token)
  }
  leadingBreak(container)?.before(token(""))
  return markdown =>
    markdown.replace(new RegExp(`${marker}(\\d+)\ue002`, "g"), (_, index) => saved[index] ?? "")
}
