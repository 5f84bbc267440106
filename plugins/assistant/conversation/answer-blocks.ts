import {renderMarkdownPreview} from "../../../packages/plugin-core"

/** Cuts a text into blocks that look the same on their own: at blank lines outside of code and formulas. */
export function splitBlocks(markdown: string): string[] {
  const blocks: string[] = []
  let lines: string[] = []
  let fence = ""
  for (const line of markdown.split("\n")) {
    const mark = /^ {0,3}(`{3,}|~{3,}|\$\$)/.exec(line)?.[1]
    if (fence) {
      if (mark?.startsWith(fence) && line.trim() === mark) fence = ""
    } else if (mark && !(mark === "$$" && line.trim().length > 2 && line.trim().endsWith("$$"))) fence = mark
    // Lists and quotes go on behind a blank line.
    const isCut =
      !fence && !line.trim() && lines.length > 0 && !/^(?:\s*(?:[-*+>]|\d+[.)])|\s{2,})/.test(lines.at(-1)!)
    if (isCut) {
      blocks.push(lines.join("\n"))
      lines = []
    } else lines.push(line)
  }
  if (lines.some(line => line.trim())) blocks.push(lines.join("\n"))
  return blocks
}

const isOwn = (address: string) => /^(?:data:|#)/i.test(address)

/**
 * A block as HTML that asks nobody for anything. An address can carry away what the model has read as soon as the
 * page loads it, so that whatever loads by itself becomes a link.
 */
export async function renderAnswerBlock(markdown: string, pictureName: string): Promise<string> {
  const template = document.createElement("template")
  // The content of a template loads nothing.
  template.innerHTML = await renderMarkdownPreview(markdown)
  for (const element of template.content.querySelectorAll("[src], [srcset], [poster], [data], image, use")) {
    const address = ["src", "srcset", "poster", "data", "href", "xlink:href"]
      .map(name => element.getAttribute(name))
      .find(value => value && !isOwn(value))
    if (!address) continue
    const link = document.createElement("a")
    link.href = address
    link.textContent = element.getAttribute("alt") || `${pictureName}: ${address}`
    const picture = element.closest("svg") ?? element
    picture.replaceWith(link)
  }
  for (const element of template.content.querySelectorAll("[style*='url' i], [style*='image' i]"))
    element.removeAttribute("style")
  for (const style of template.content.querySelectorAll("style, link")) style.remove()
  return template.innerHTML
}
