import {syntaxTree} from "@codemirror/language"
import {type EditorState, StateField, type Text, type Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {containerPrefixLength} from "../lines"
import {closingFence, enclosing, isLiteralBlock} from "../nodes"
import {emptyMarksOf} from "./empty-marks"
import {mathEnabledFacet, visualModeFacet} from "./modes"
import {defineSignal} from "./signal"

/** An opening fence line that is still being typed, and mustn't yet swallow the text below it. */
interface DraftFence {
  /** Start of the line. */
  from: number
  /** The fence's first character. */
  marker: number
}

interface DraftFenceState {
  draft?: DraftFence
  /** Where the parser has to read afresh, since a draft began, moved or ended there. */
  invalidate?: number
}

/** Ends the draft; its line is read as a fence from then on. */
export const clearDraftFence = defineSignal()

const fenceOpener =
  /^(?<prefix>(?:[ \t]*>)*[ \t]*(?:(?:[-+*]|\d+[.)])[ \t]+)?)(?<fence>`{3,}|~{3,}|\$\$)(?<info>.*)$/

interface FenceOpener {
  /** Quote markers, blanks and a list marker before the fence. */
  prefix: string
  fence: string
  info: string
}

/** Reads a line as the opening line of fenced code or, where math is on, display math. */
export function matchFenceOpener(state: EditorState, line: string): FenceOpener | undefined {
  const opener = fenceOpener.exec(line)?.groups as FenceOpener | undefined
  if (opener?.fence === "$$" && (!state.facet(mathEnabledFacet) || opener.info.trim())) return
  return opener
}

const none: DraftFenceState = {}
const endingAt = (invalidate: number | undefined): DraftFenceState =>
  invalidate === undefined ? none : {invalidate}

function draftOn(state: EditorState, position: number): DraftFence | undefined {
  const line = state.doc.lineAt(position)
  const opener = matchFenceOpener(state, line.text)
  return opener && {from: line.from, marker: line.from + opener.prefix.length}
}

/** Whether the place where a fence is being typed was literal text before, in which it means nothing. */
function wasInsideLiteral(transaction: Transaction, marker: number) {
  const {startState} = transaction
  const before = transaction.changes.invertedDesc.mapPos(marker)
  const lineStart = startState.doc.lineAt(before).from
  for (
    let node: SyntaxNode | null = syntaxTree(startState).resolveInner(before, -1);
    node;
    node = node.parent
  ) {
    if (!isLiteralBlock(node)) continue
    const reopened =
      transaction.isUserEvent("undo") &&
      node.name === "FencedCode" &&
      startState.doc.lineAt(node.from).from === lineStart
    return !reopened
  }
  return false
}

/** Whether a block that was closed before only has the caret in front of it again. */
function wasClosed({startState, changes}: Transaction, marker: number) {
  const before = changes.invertedDesc.mapPos(marker, 1)
  const node = enclosing(startState, before, 1, "FencedCode")
  const closing = node?.from === before ? closingFence(node) : null
  return closing !== null && !changes.touchesRange(closing.from, closing.to)
}

function insertsLineBreak(transaction: Transaction) {
  let found = false
  transaction.changes.iterChanges((_fromA, _toA, _fromB, _toB, inserted) => {
    found ||= inserted.lines > 1
  })
  return found
}

function updateDraftFence(value: DraftFenceState, transaction: Transaction): DraftFenceState {
  const {state, changes} = transaction
  const oldMarker = value.draft && changes.mapPos(value.draft.marker, -1)
  if (!state.facet(visualModeFacet)) return endingAt(oldMarker)
  if (transaction.effects.some(effect => effect.is(clearDraftFence))) return endingAt(oldMarker)
  if (!transaction.docChanged) return value

  const redone = transaction.isUserEvent("redo")
  if (value.draft && !transaction.isUserEvent("input.format") && !redone) {
    const draft = draftOn(state, changes.mapPos(value.draft.from, -1))
    if (draft) return {draft, invalidate: oldMarker}
  }
  // What comes back with other lines was complete, or stays as the file has it.
  const returns = redone || transaction.isUserEvent("undo")
  if (!(transaction.isUserEvent("input.type") || (returns && !insertsLineBreak(transaction))))
    return endingAt(oldMarker)
  const {main} = state.selection
  const draft = main.empty ? draftOn(state, main.head) : undefined
  if (!draft || wasInsideLiteral(transaction, draft.marker)) return endingAt(oldMarker)
  if (!transaction.isUserEvent("input.type") && wasClosed(transaction, draft.marker))
    return endingAt(oldMarker)
  return {draft, invalidate: draft.marker}
}

export const draftFenceField = StateField.define<DraftFenceState>({
  create: () => none,
  update: updateDraftFence,
})

export const draftFence = (state: EditorState): DraftFence | undefined =>
  state.field(draftFenceField, false)?.draft

/** Marks around a caret that would open a fence where a line's text begins, until there is text in them. */
function waitingFence(state: EditorState): number | undefined {
  const marks = emptyMarksOf(state)
  if (!marks || !/^(?:~~~~|\$\$)/.test(state.sliceDoc(marks.from, marks.to))) return
  const line = state.doc.lineAt(marks.from)
  return containerPrefixLength(line.text) === marks.from - line.from ? marks.from : undefined
}

/** The first character of what isn't yet, or isn't at all, an open fence. The parser doesn't get to see it. */
export const unreadMarker = (state: EditorState): number | undefined =>
  draftFence(state)?.marker ?? waitingFence(state)

const maskedDocuments = new WeakMap<Text, {marker: number; masked: Text}>()

/** The document with that character replaced, so that nothing in it reads as an open fence. */
export function draftMaskedDocument(state: EditorState): Text {
  const marker = unreadMarker(state)
  if (marker === undefined) return state.doc
  const known = maskedDocuments.get(state.doc)
  if (known?.marker === marker) return known.masked
  const masked = state.doc.replace(marker, marker + 1, state.toText("x"))
  maskedDocuments.set(state.doc, {marker, masked})
  return masked
}
