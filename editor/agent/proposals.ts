import type {TextRange} from "../syntax"
import type {RawText} from "../syntax/raw-text"
import type {Capture} from "./captures"
import type {AgentBlock} from "./tracked-blocks"

const MAX_EDITS = 50

/** A change that somebody proposes. Its text is inserted with its own line breaks. */
export type ProposedEdit =
  | {type: "insertBefore" | "insertAfter" | "replaceBlock"; blockId: string; markdown: string}
  | {type: "deleteBlock"; blockId: string}
  | {type: "insertAtCursor"; cursorId: string; markdown: string}
  | {type: "replaceSelection"; selectionId: string; markdown: string}
  | {type: "replaceRange"; rangeId: string; markdown: string}

export type ReviewProposal = {
  documentId: string
  /** The editor's revision that it was made for. */
  baseRevision: number
  edits: ProposedEdit[]
}

/** An edit of a proposal, at its place in the text. */
export interface ReviewOperation extends TextRange {
  id: string
  insert: string
  /** What stands there now. */
  before: string
}

/** What the edits of a proposal refer to. */
export interface ProposalTargets {
  text: RawText
  block(id: string): AgentBlock | undefined
  capture(id: string): Capture | undefined
}

const findBlock = ({block}: ProposalTargets, id: string) => {
  const found = block(id)
  if (!found) throw new Error("Unknown block ID")
  return found
}

function findCapture(
  {capture}: ProposalTargets,
  id: string,
  fits: (capture: Capture) => boolean = () => true,
) {
  const found = capture(id)
  if (!found || found.kind === "table" || !fits(found)) throw new Error("Selection is stale or unavailable")
  return found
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

function place(targets: ProposalTargets, edit: ProposedEdit): TextRange & {insert: string} {
  const insert = edit.type === "deleteBlock" ? "" : edit.markdown
  if (typeof insert !== "string") throw new Error("Invalid Markdown edit")
  switch (edit.type) {
    case "insertAtCursor":
      return {...findCapture(targets, edit.cursorId, ({from, to}) => from === to), insert}
    case "replaceSelection":
      return {...findCapture(targets, edit.selectionId, ({from, to}) => from !== to), insert}
    case "replaceRange":
      return {...findCapture(targets, edit.rangeId), insert}
    case "insertBefore":
      return insertBefore(targets, findBlock(targets, edit.blockId), insert)
    case "insertAfter":
      return insertAfter(targets, findBlock(targets, edit.blockId), insert)
    case "replaceBlock":
    case "deleteBlock":
      return {...findBlock(targets, edit.blockId), insert}
    default:
      throw new Error("Unknown edit type")
  }
}

/** The edits of a proposal in the order of the text. Fails when one has lost its place or two meet. */
export function resolveEdits(targets: ProposalTargets, edits: readonly ProposedEdit[]): ReviewOperation[] {
  if (!Array.isArray(edits) || !edits.length || edits.length > MAX_EDITS)
    throw new Error("Invalid edit count")
  const operations = edits
    .map(edit => {
      const {from, to, insert} = place(targets, edit)
      return {id: crypto.randomUUID(), from, to, insert, before: targets.text.slice(from, to)}
    })
    .sort((a, b) => a.from - b.from || a.to - b.to)
  for (const [index, {from}] of operations.entries()) {
    const previous = operations[index - 1]
    if (previous && (from < previous.to || from === previous.from)) throw new Error("Edits overlap")
  }
  return operations
}
