// What a node is. The classes of a panel's page are others than those of the window that writes in it.

export const isElement = (node: unknown): node is HTMLElement =>
  (node as Node | null | undefined)?.nodeType === Node.ELEMENT_NODE

export const isText = (node: unknown): node is Text =>
  (node as Node | null | undefined)?.nodeType === Node.TEXT_NODE

/** A node that is an element, or else the one around it. */
export const elementOf = (node: Node | null | undefined): HTMLElement | null =>
  isElement(node) ? node : (node?.parentElement ?? null)
