/*
 * Answers questions about one reading of a document: its outline, the text of a run of blocks, the
 * end of a section and the places where a query occurs. The functions keep no state and rely on
 * blocks in the order of the text, whose offsets belong to the text beside them. The id from
 * `sectionEnd` can serve as the end for `blockRange`.
 */
import {foldCase} from "../syntax/fold-case"
import type {RawText} from "../syntax/raw-text"
import {MAX_CHARACTERS} from "./text-range"
import type {AgentBlock} from "./tracked-blocks"

const MAX_BLOCKS = 100
/** Characters around a match. */
const EXCERPT = 60

/** A text with its blocks, as one moment has it. */
export interface DocumentReading {
  text: RawText
  blocks: readonly AgentBlock[]
}

export interface Heading {
  blockId: string
  level: number
  title: string
  children: Heading[]
}

export function headingTree({blocks}: DocumentReading): Heading[] {
  const root: Heading = {blockId: "", level: 0, title: "", children: []}
  const open = [root]
  for (const {id, level, tokens} of blocks) {
    if (!level) continue
    // Levels 1, 3, 1 put the second heading under the first and the third beside it. The root is
    // never popped, since its level 0 is below that of any heading.
    while (open.at(-1)!.level >= level) open.pop()
    const title = tokens.find(({type}) => type === "inline")?.content ?? ""
    const heading = {blockId: id, level, title, children: []}
    open.at(-1)!.children.push(heading)
    open.push(heading)
  }
  return root.children
}

/** The blocks from one to another and their text, with all that stands between them. */
export function blockRange({text, blocks}: DocumentReading, startId: string, endId = startId) {
  const first = blocks.findIndex(({id}) => id === startId)
  const last = blocks.findIndex(({id}) => id === endId)
  // An unknown end has index -1, which is below any valid start and fails here as well.
  if (first < 0 || last < first) throw new Error("Invalid document block range")
  if (last - first >= MAX_BLOCKS) throw new Error("Read at most 100 blocks at a time")
  const markdown = text.slice(blocks[first]!.from, blocks[last]!.to)
  if (markdown.length > MAX_CHARACTERS) throw new Error("Range exceeds 30000 characters; read smaller ranges")
  return {blocks: blocks.slice(first, last + 1), markdown}
}

/** The last block of the section that a heading begins. */
export function sectionEnd({blocks}: DocumentReading, headingId: string): string {
  const start = blocks.findIndex(({id}) => id === headingId)
  const level = blocks[start]?.level
  if (!level) throw new Error("Use a heading block ID from getDocumentOutline")
  const next = blocks.findIndex((block, index) => index > start && block.level && block.level <= level)
  // Without a later heading of the same or a higher rank, the section runs to the last block.
  return blocks.at(next < 0 ? -1 : next - 1)!.id
}

/** The first match in each block, whatever its case. */
export function searchBlocks({text, blocks}: DocumentReading, query: string, limit: number) {
  if (!query || query.length > 200 || !Number.isInteger(limit) || limit < 1 || limit > 100)
    throw new Error("Use a query of 1-200 characters and limit 1-100")
  const wanted = foldCase(query)
  const matches: {blockId: string; excerpt: string}[] = []
  for (const {id, from, to} of blocks) {
    const markdown = text.slice(from, to)
    // The offset is found in the folded text but used on the original, so folding must not change
    // lengths.
    const at = foldCase(markdown).indexOf(wanted)
    if (at < 0) continue
    const excerpt = markdown.slice(Math.max(0, at - EXCERPT), at + query.length + EXCERPT)
    matches.push({blockId: id, excerpt})
    if (matches.length === limit) break
  }
  return matches
}
