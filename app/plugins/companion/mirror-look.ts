const lookElements = "style, link[rel~='stylesheet']"

function copyAttributes(from: Element, to: Element) {
  for (const {name} of [...to.attributes]) if (!from.hasAttribute(name)) to.removeAttribute(name)
  for (const {name, value} of from.attributes)
    if (to.getAttribute(name) !== value) to.setAttribute(name, value)
}

/** Copies the page's style sheets; what has gone from the page goes from the copy. */
function copySheets(target: Document, copies: Map<Element, Element>) {
  const sources = [...document.head.querySelectorAll(lookElements)]
  for (const [source, copy] of copies)
    if (!sources.includes(source)) {
      copy.remove()
      copies.delete(source)
    }
  let before: Element | undefined
  for (const source of sources) {
    let copy = copies.get(source)
    if (!copy) {
      copy = target.importNode(source, true)
      if (source instanceof HTMLLinkElement) copy.setAttribute("href", source.href)
      copies.set(source, copy)
      // In the page's order, which decides between rules of equal weight.
      if (before) before.after(copy)
      else target.head.prepend(copy)
    } else if (copy.textContent !== source.textContent) copy.textContent = source.textContent
    before = copy
  }
}

/** Gives another document the look of this page, and keeps it so. Answers the function that ends it. */
export function mirrorLook(target: Document): () => void {
  const copies = new Map<Element, Element>()
  const sheets = () => copySheets(target, copies)
  const attributes = () => {
    copyAttributes(document.documentElement, target.documentElement)
    copyAttributes(document.body, target.body)
  }
  sheets()
  attributes()
  const sheetObserver = new MutationObserver(sheets)
  sheetObserver.observe(document.head, {childList: true, subtree: true, characterData: true})
  const attributeObserver = new MutationObserver(attributes)
  for (const element of [document.documentElement, document.body])
    attributeObserver.observe(element, {attributes: true})
  return () => {
    sheetObserver.disconnect()
    attributeObserver.disconnect()
  }
}
