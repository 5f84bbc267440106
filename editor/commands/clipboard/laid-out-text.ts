const isLine = (node: Node | null) =>
  node instanceof Element &&
  (/^(?:DIV|P|PRE|OL|UL|LI)$/.test(node.nodeName) ||
    /display:\s*block/.test(node.getAttribute("style") ?? ""))

/** The text of an element as a browser would lay it out: a line for each block and BR, none for a BR that ends one. */
export function laidOutText(parent: Node): string {
  const hasLines = [...parent.childNodes].some(isLine)
  const isLayout = (node: Node) => node.nodeType === Node.TEXT_NODE && hasLines && !node.nodeValue!.trim()
  const children = [...parent.childNodes].filter(
    node => node.nodeType !== Node.COMMENT_NODE && !isLayout(node),
  )
  return children
    .map((child, index) => {
      const lineBreak = index > 0 && (isLine(child) || isLine(children[index - 1]!)) ? "\n" : ""
      if (child.nodeType === Node.TEXT_NODE) return lineBreak + child.nodeValue
      if (child.nodeName !== "BR") return lineBreak + laidOutText(child)
      const next = children[index + 1]
      const endsBlock = next ? isLine(next) : !/^(?:SPAN|FONT|A|B|I|EM|STRONG)$/.test(parent.nodeName)
      return lineBreak + (endsBlock ? "" : "\n")
    })
    .join("")
}
