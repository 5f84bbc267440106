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
