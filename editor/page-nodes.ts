// What nodes are, and the texts in them. The classes of a panel's page are others than those of the window that writes in it.

export const isElement = (node: unknown): node is HTMLElement =>
  (node as Node | null | undefined)?.nodeType === Node.ELEMENT_NODE

export const isText = (node: unknown): node is Text =>
  (node as Node | null | undefined)?.nodeType === Node.TEXT_NODE

/** A node that is an element, or else the one around it. */
export const elementOf = (node: Node | null | undefined): HTMLElement | null =>
  isElement(node) ? node : (node?.parentElement ?? null)

/** The texts in an element, in the order of the page. */
export function textsIn(root: Element): Text[] {
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (nodes.nextNode()) texts.push(nodes.currentNode as Text)
  return texts
}

/** The place behind so many characters of some texts; nothing when they are shorter. */
export function placeBehind(texts: readonly Text[], count: number): [text: Text, offset: number] | undefined {
  let rest = count
  for (const text of texts) {
    if (rest <= text.length) return [text, rest]
    rest -= text.length
  }
}
