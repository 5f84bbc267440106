import {invertedEffects, isolateHistory} from "@codemirror/commands"
import {EditorState, type Extension, StateEffect, StateField, type Transaction} from "@codemirror/state"
import {codeOf} from "./line-breaks"
import {partedReturns, RawText, usualBreak} from "./raw-text"

/** Gives the document another file text. Its characters must be those of the new document. */
export const replaceRawText = StateEffect.define<RawText>()

/** Whether a transaction only brings the text to the file's: no edit of the user. */
export const isSynchronization = ({effects}: Transaction) => effects.some(effect => effect.is(replaceRawText))

/** Says of which kind all line breaks of the new document are. */
export const setLineSeparators = StateEffect.define<string>()

/** The kinds of the line breaks that a change puts back, in their order. */
const restoreLineSeparators = StateEffect.define<string>()

/** A line break in the new document that is a single CR again, as before it was parted from an LF. */
const rejoinReturn = StateEffect.define<number>({map: (position, changes) => changes.mapPos(position)})

const lastOf = <T>(transaction: Transaction, type: ReturnType<typeof StateEffect.define<T>>) =>
  transaction.effects.findLast(effect => effect.is(type))?.value as T | undefined

/** The file's text in step with the document. */
export const rawTextField = StateField.define<RawText>({
  create: state => new RawText(state.doc),
  update(text, transaction) {
    const {newDoc} = transaction
    const replaced = transaction.effects.find(effect => effect.is(replaceRawText))
    if (replaced) return replaced.value.withDocument(newDoc)
    const separators = lastOf(transaction, setLineSeparators)
    if (separators !== undefined) return text.withSeparators(newDoc, separators)
    if (!transaction.docChanged) return text
    const rejoined = transaction.effects.filter(effect => effect.is(rejoinReturn)).map(({value}) => value)
    return text.update(transaction.changes, newDoc, lastOf(transaction, restoreLineSeparators), rejoined)
  },
})

/** The kinds of the line breaks that a transaction removes, unless all of them are of the usual kind. */
function removedSeparators({startState, changes}: Transaction): string | undefined {
  const text = startState.field(rawTextField, false)
  if (!text || text.uniformEol) return
  let removed = ""
  changes.iterChangedRanges((from, to) => {
    removed += text.separatorsIn(from, to)
  })
  const codes = removed.replaceAll(codeOf[text.eol], usualBreak)
  return codes.trim() ? codes : undefined
}

/**
 * Lets undo and redo bring line breaks back as they were. What is remembered are only the breaks that come back, not
 * the whole record, which may be another one by then. They are matched by their order, so such a change must stay an
 * undo step of its own.
 */
export const lineSeparatorHistory: Extension = [
  invertedEffects.of(transaction => {
    const removed = removedSeparators(transaction)
    const text = transaction.startState.field(rawTextField, false)
    const parted = text ? partedReturns(text, transaction.changes) : []
    return [
      ...(removed ? [restoreLineSeparators.of(removed)] : []),
      ...parted.map(position => rejoinReturn.of(position)),
    ]
  }),
  EditorState.transactionExtender.of(transaction =>
    removedSeparators(transaction) ? {annotations: isolateHistory.of("full")} : null,
  ),
]
