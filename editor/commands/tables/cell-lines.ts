import {withLineFeeds} from "../../../packages/core"
import {inlineCode} from "../clipboard/pasting/inline-text"

/** Markdown for the cell of a pipe table, which has no blocks: lines of text, without the marks that would show there. */
export function cellLines(markdown: string): string {
  const lines: string[] = []
  let fence: string | undefined
  for (const line of withLineFeeds(markdown).split("\n")) {
    const mark = /^\s*(`{3,}|\$\$)/.exec(line)?.[1]
    if (mark && (!fence || mark === fence)) fence = fence ? undefined : mark
    else if (!line.trim()) continue
    else if (!fence) lines.push(line.replace(/^[\s>]*(?:#{1,6} )?/, ""))
    else lines.push(fence === "$$" ? `$${line.trim()}$` : inlineCode(line))
  }
  return lines.join("\n")
}
