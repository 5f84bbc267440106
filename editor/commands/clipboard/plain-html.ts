import {withLineFeeds} from "../../../packages/core"
import {isSemanticSourceElement} from "../../markdown/html-to-markdown"

const isDiv = (node: Node | null) => node?.nodeName === "DIV"

/** The text of an element as a browser would lay it out: a line for each DIV and BR, none for a BR that ends one. */
function textOf(parent: Node): string {
  const hasDivs = [...parent.childNodes].some(isDiv)
  const isLayout = (node: Node) => node.nodeType === Node.TEXT_NODE && hasDivs && !node.nodeValue!.trim()
  const children = [...parent.childNodes].filter(
    node => node.nodeType !== Node.COMMENT_NODE && !isLayout(node),
  )
  return children
    .map((child, index) => {
      const lineBreak = index > 0 && (isDiv(child) || isDiv(children[index - 1]!)) ? "\n" : ""
      if (child.nodeType === Node.TEXT_NODE) return lineBreak + child.nodeValue
      if (child.nodeName !== "BR") return lineBreak + textOf(child)
      const next = children[index + 1]
      const endsBlock = next ? isDiv(next) : !/^(?:SPAN|FONT)$/.test(parent.nodeName)
      return lineBreak + (endsBlock ? "" : "\n")
    })
    .join("")
}

const normalise = (text: string) =>
  withLineFeeds(text)
    .split("\n")
    .map(line => line.replace(/[ \t\u00a0]+/g, " ").trimEnd())
    .join("\n")
    .replace(/\n$/, "")

/** The plain text beside pasted HTML, when the HTML says nothing more than that text. */
export function plainTextOfSimpleHtml(
  content: DocumentFragment,
  plain: string | undefined,
): string | undefined {
  const elements = [...content.querySelectorAll("*")]
  if (plain === undefined || !elements.length) return
  const only = content.childElementCount === 1 ? content.firstElementChild : null
  const paragraph = only?.nodeName === "P" ? only : undefined
  const isSimple = (element: Element) =>
    element === paragraph ||
    (/^(?:DIV|SPAN|FONT|BR)$/.test(element.nodeName) &&
      (element.getAttribute("md-inline") ?? "plain") === "plain" &&
      !isSemanticSourceElement(element))
  if (!elements.every(isSimple)) return
  const compared = (text: string) => (paragraph ? normalise(text).replace(/^ /, "") : normalise(text))
  return compared(textOf(content)) === compared(plain) ? withLineFeeds(plain) : undefined
}
