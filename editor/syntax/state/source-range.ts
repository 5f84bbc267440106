import {type EditorState, StateEffect, StateField, type Transaction} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {enclosing, type TextRange} from "../nodes"
import {isSynchronization} from "../raw-text"
import {visualModeFacet} from "./modes"

/** A block that shows as source, because the user asked for it or is writing it. */
interface SourceRange extends TextRange {
  isWritten?: boolean
}

/** Shows a range of the visual mode as Markdown source while the selection touches it; null shows all rendered. */
export const setSourceRange = StateEffect.define<SourceRange | null>({
  // Beside changes that follow others, the framework maps effects through an empty change of the former length.
  map: (range, changes) =>
    !range || changes.empty ? range : {from: changes.mapPos(range.from, -1), to: changes.mapPos(range.to, 1)},
})

/** The table or block of HTML at a position that shows drawn when nobody is writing in it. */
const drawnBlock = (state: EditorState, position: number) =>
  enclosing(state, position, -1, "Table", "HTMLBlock", "CommentBlock", "ProcessingInstructionBlock")

/** Whether a block ends with the line that it ends on now. Other HTML, and tables, may go on below it. */
const isComplete = ({doc}: EditorState, {name, to}: SyntaxNode) =>
  (name === "CommentBlock" && doc.lineAt(to).text.includes("-->")) ||
  (name === "ProcessingInstructionBlock" && doc.lineAt(to).text.includes("?>"))

/**
 * The block that typing has made of what was text: it stays source until the caret leaves it. A line break at its end
 * may still go on with it.
 */
function writtenBlock(value: SourceRange | null, {startState, state, changes}: Transaction) {
  const {main} = state.selection
  if (!state.facet(visualModeFacet) || !main.empty) return null
  if (value) {
    const start = changes.mapPos(value.from, -1)
    const block = drawnBlock(state, Math.min(start + 1, state.doc.length))
    const lines = block && state.doc.lineAt(main.head).number - state.doc.lineAt(block.to).number
    const to = Math.max(block?.to ?? 0, main.head)
    return block && lines! <= (isComplete(state, block) ? 0 : 1) && main.head > block.from
      ? {from: block.from, to, isWritten: true}
      : null
  }
  const block = drawnBlock(state, main.head)
  if (!block || main.head <= block.from) return null
  const before = changes.invertedDesc.mapPos(block.from, 1)
  const wasDrawn = drawnBlock(startState, Math.min(before + 1, startState.doc.length)) !== undefined
  return wasDrawn ? null : {from: block.from, to: block.to, isWritten: true}
}

export const sourceRangeField = StateField.define<SourceRange | null>({
  create: () => null,
  update(value, transaction) {
    const {changes, docChanged, effects, newSelection, selection} = transaction
    const isTyping = transaction.isUserEvent("input.type") && !isSynchronization(transaction)
    const isTyped = docChanged && (value ? value.isWritten : isTyping)
    if (isTyped && !effects.some(effect => effect.is(setSourceRange))) return writtenBlock(value, transaction)
    let range = value
    if (docChanged && range) range = {from: changes.mapPos(range.from, -1), to: changes.mapPos(range.to, -1)}
    for (const effect of effects) if (effect.is(setSourceRange)) range = effect.value
    if (!range || !(docChanged || selection)) return range
    const {from, to} = newSelection.main
    if (range.isWritten) return from <= range.to && to > range.from ? range : null
    return from < range.to && to >= range.from ? range : null
  },
})

/** The block that the visual mode shows as source. */
export const sourceRangeOf = (state: EditorState) => state.field(sourceRangeField, false) ?? null

/** For filters: the range in which a transaction that changes no text puts the selection. */
export function sourceRangeIn({startState, effects}: Transaction) {
  let range = sourceRangeOf(startState)
  for (const effect of effects) if (effect.is(setSourceRange)) range = effect.value
  return range
}
