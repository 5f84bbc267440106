/**
 * Sorts the lines of a text into blocks: headings, dividers and list items take one line each,
 * while other lines gather until one of these or an empty line ends the paragraph. Inline markup
 * is removed last, from the finished blocks.
 */
interface PolicyBlock {
  kind: "heading" | "divider" | "list" | "paragraph"
  /** Of a heading, 1 to 3. */
  level?: number
  text: string
}

const plainText = (text: string) =>
  text
    .replace(/\[([^\]]*)\]\(([^)]*)\)/g, "$1 ($2)")
    .replace(/\*\*(.+?)\*\*/g, "$1")
    .replace(/`([^`]+)`/g, "$1")
    .trim()

/** Reads a policy document into blocks of plain text; its markup is never interpreted as HTML. */
export function policyBlocks(content: string): PolicyBlock[] {
  const blocks: PolicyBlock[] = []
  let paragraph: string[] = []
  const endParagraph = () => {
    if (paragraph.length) blocks.push({kind: "paragraph", text: paragraph.join(" ")})
    paragraph = []
  }
  for (const line of content
    .replaceAll("\r\n", "\n")
    .split("\n")
    .map(text => text.trim())) {
    const heading = /^(#{1,3})\s+(.+)$/.exec(line)
    if (line && !heading && !/^-{3,}$/.test(line) && !line.startsWith("- ")) {
      paragraph.push(line)
      continue
    }
    endParagraph()
    if (heading) blocks.push({kind: "heading", level: heading[1]!.length, text: heading[2]!})
    else if (line.startsWith("- ")) blocks.push({kind: "list", text: line.slice(2)})
    else if (line) blocks.push({kind: "divider", text: ""})
  }
  // Without this a paragraph that runs to the end of the text would be lost.
  endParagraph()
  // Done only now, as a link or bold text may run over lines that had to be joined first.
  return blocks.map(block => ({...block, text: plainText(block.text)}))
}
