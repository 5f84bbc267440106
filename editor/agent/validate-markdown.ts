/*
 * Checks Markdown without rendering it: the parser names the types of its blocks, while plain
 * scans of the text look for an open code fence and unpaired PlantUML markers. Problems make the
 * result invalid; hints only join the warnings, behind the problems.
 */
import {withLineFeeds} from "../../packages/core"
import type {MarkdownParser} from "../markdown"
import {MAX_CHARACTERS} from "./text-range"

interface MarkdownValidation {
  valid: boolean
  blockTypes: string[]
  warnings: string[]
}

function hasOpenFence(markdown: string): boolean {
  let open = ""
  for (const line of markdown.split(/\r?\n/)) {
    const [, run, rest] = /^ {0,3}(`{3,}|~{3,})(.*)/s.exec(line) ?? []
    if (!run) continue
    // The whole opening run is kept, because only a bare run of the same character and at least
    // its length closes it: after four backticks, a line of three is still code.
    if (!open) open = run
    else if (run[0] === open[0] && run.length >= open.length && !rest!.trim()) open = ""
  }
  return open !== ""
}

const count = (text: string, word: RegExp) => text.match(word)?.length ?? 0

/** What a text would become in a document, and what looks wrong in it. */
export function validateMarkdown(markdown: string, parser: MarkdownParser): MarkdownValidation {
  if (typeof markdown !== "string" || markdown.length > MAX_CHARACTERS)
    throw new Error("Validate at most 30000 Markdown characters")
  const problems: string[] = []
  const hints: string[] = []
  if (hasOpenFence(markdown)) problems.push("An unclosed code fence was found.")
  if (/```plantuml/i.test(markdown)) {
    if (count(markdown, /@startuml\b/g) !== count(markdown, /@enduml\b/g))
      problems.push("PlantUML start/end markers do not match.")
    hints.push("PlantUML rendering and compilation were not performed.")
  }
  return {
    valid: !problems.length,
    blockTypes: parser.blocks(withLineFeeds(markdown)).map(({type}) => type),
    warnings: [...problems, ...hints],
  }
}
