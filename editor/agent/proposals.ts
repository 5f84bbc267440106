import {withLineFeeds} from "../../packages/core"
import type {MarkdownBlock} from "../markdown"
import type {TextRange} from "../syntax"
import type {RawText} from "../syntax/raw-text"
import type {Capture} from "./captures"
import type {AgentBlock} from "./tracked-blocks"

const MAX_EDITS = 50

/** A change that somebody proposes. Its text gets the line breaks of the document. */
export type ProposedEdit =
  | {type: "insertBefore" | "insertAfter" | "replaceBlock"; blockId: string; markdown: string}
  | {type: "deleteBlock"; blockId: string}
  | {type: "insertAtCursor"; cursorId: string; markdown: string}
  | {type: "replaceSelection"; selectionId: string; markdown: string}
  | {type: "replaceRange"; rangeId: string; markdown: string}

/** A proposed change of a text that has no blocks. */
export type ProposedTextEdit =
  | {type: "insertAtCursor"; cursorId: string; text: string}
  | {type: "replaceSelection"; selectionId: string; text: string}
  | {type: "replaceRange"; rangeId: string; text: string}

export type ReviewProposal<Edit = ProposedEdit> = {
  documentId: string
  /** The editor's revision that it was made for. */
  baseRevision: number
  edits: Edit[]
}

/** An edit of a proposal, at its place in the text. */
export interface ReviewOperation extends TextRange {
  id: string
  insert: string
  /** What stands there now. */
  before: string
}

/** A stretch of the text, and what is to stand there. */
export type Replacement = TextRange & {insert: string}

/** What the edits of a proposal refer to. */
interface ProposalTargets {
  text: RawText
  blocks(): readonly AgentBlock[]
  capture: FindCapture
  parse(markdown: string): readonly MarkdownBlock[]
}

type FindCapture = (id: string) => Capture | undefined

const findBlock = ({blocks}: ProposalTargets, wanted: string) => {
  const found = blocks().find(({id}) => id === wanted)
  if (!found) throw new Error("Unknown block ID")
  return found
}

/** The captured stretch that an edit names; nothing for edits of another kind. */
function findCapture(capture: FindCapture, edit: ProposedEdit | ProposedTextEdit): TextRange | undefined {
  const find = (id: string, fits: (capture: Capture) => boolean = () => true) => {
    const found = capture(id)
    if (!found || found.kind === "table" || !fits(found)) throw new Error("Selection is stale or unavailable")
    return found
  }
  if (edit.type === "insertAtCursor") return find(edit.cursorId, ({from, to}) => from === to)
  if (edit.type === "replaceSelection") return find(edit.selectionId, ({from, to}) => from !== to)
  return edit.type === "replaceRange" ? find(edit.rangeId) : undefined
}

/**
 * A block that begins or ends right beside another one would take the new text in: that needs an empty line on the
 * other side, too.
 */
const isBlank = ({text: {doc}}: ProposalTargets, lineNumber: number) =>
  lineNumber < 1 || lineNumber > doc.lines || !doc.line(lineNumber).text.trim()

function insertAfter(targets: ProposalTargets, {to}: TextRange, markdown: string) {
  const next = targets.text.doc.lineAt(to).number + 1
  return {from: to, to, insert: `\n\n${markdown}${isBlank(targets, next) ? "" : "\n"}`}
}

function insertBefore(targets: ProposalTargets, block: AgentBlock, markdown: string) {
  // Front matter is only that at the start of the file.
  if (block.type === "front_matter") return insertAfter(targets, block, markdown)
  const {from} = block
  const previous = targets.text.doc.lineAt(from).number - 1
  return {from, to: from, insert: `${isBlank(targets, previous) ? "" : "\n"}${markdown}\n\n`}
}

/** A block may stand right beside another one, which its new text must not join. */
function replaceBlock({text: {doc}, blocks, parse}: ProposalTargets, block: AgentBlock, markdown: string) {
  const all = blocks()
  const index = all.indexOf(block)
  const separation = (upper: MarkdownBlock | undefined, lower: MarkdownBlock | undefined) => {
    if (!markdown.trim() || !upper || !lower || lower.from - upper.to > 1) return ""
    const textOf = (part: MarkdownBlock) =>
      part === block ? withLineFeeds(markdown) : doc.sliceString(part.from, part.to)
    const above = `${textOf(upper)}\n`
    return parse(above + textOf(lower)).some(({from}) => from === above.length) ? "" : "\n"
  }
  const [before, after] = [separation(all[index - 1], block), separation(block, all[index + 1])]
  return {...block, insert: before + markdown + after}
}

/** Where an edit of a Markdown document goes. */
export function placeEdit(targets: ProposalTargets, edit: ProposedEdit): Replacement {
  const insert = edit.type === "deleteBlock" ? "" : edit.markdown
  if (typeof insert !== "string") throw new Error("Invalid Markdown edit")
  const captured = findCapture(targets.capture, edit)
  if (captured) return {...captured, insert}
  const block = findBlock(targets, (edit as {blockId: string}).blockId)
  switch (edit.type) {
    case "insertBefore":
      return insertBefore(targets, block, insert)
    case "insertAfter":
      return insertAfter(targets, block, insert)
    case "replaceBlock":
      return replaceBlock(targets, block, insert)
    case "deleteBlock":
      return {...block, insert}
    default:
      throw new Error("Unknown edit type")
  }
}

/** Where an edit of any other text goes. */
export function placeTextEdit(capture: FindCapture, edit: ProposedTextEdit): Replacement {
  if (!["insertAtCursor", "replaceSelection", "replaceRange"].includes(edit.type))
    throw new Error("Use captured text ranges, selections or cursors")
  if (typeof edit.text !== "string") throw new Error("Invalid text edit")
  return {...findCapture(capture, edit)!, insert: edit.text}
}

/** The edits of a proposal in the order of the text. Fails when one has lost its place or two meet. */
export function resolveEdits<Edit>(
  text: RawText,
  edits: readonly Edit[],
  place: (edit: Edit) => Replacement,
): ReviewOperation[] {
  if (!Array.isArray(edits) || !edits.length || edits.length > MAX_EDITS)
    throw new Error("Invalid edit count")
  const operations = edits
    .map(edit => {
      const {from, to, insert: proposed} = place(edit)
      const insert = withLineFeeds(proposed).replaceAll("\n", text.eol)
      return {id: crypto.randomUUID(), from, to, insert, before: text.slice(from, to)}
    })
    .sort((a, b) => a.from - b.from || a.to - b.to)
  for (const [index, {from}] of operations.entries()) {
    const previous = operations[index - 1]
    if (previous && (from < previous.to || from === previous.from)) throw new Error("Edits overlap")
  }
  return operations
}
