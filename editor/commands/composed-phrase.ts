import {
  type ChangeSet,
  type ChangeSpec,
  EditorState,
  type Extension,
  StateField,
  type Text,
} from "@codemirror/state"
import {isComposing, setComposing} from "../syntax"

interface Composition {
  /** The text before it began. */
  start: EditorState
  changes: ChangeSet
}

/** What an input method has composed so far; nothing once anything else has changed the text. */
const compositionField = StateField.define<Composition | null>({
  create: () => null,
  update(value, transaction) {
    const {startState, state, changes, docChanged} = transaction
    if (!isComposing(state)) return null
    if (!isComposing(startState)) return {start: startState, changes}
    if (!value || !docChanged) return value
    return transaction.isUserEvent("input") ? {...value, changes: value.changes.compose(changes)} : null
  },
})

/** What was composed in the place of the selection. The browser may have written letters beside it anew. */
function phraseOf({start, changes}: Composition, doc: Text): ChangeSpec {
  const {from, to} = start.selection.main
  let phrase: ChangeSpec = changes
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    const [before, after] = [start.sliceDoc(fromA, from), start.sliceDoc(to, toA)]
    const text = doc.sliceString(fromB, toB)
    const isAround = fromA <= from && toA >= to && text.length >= before.length + after.length
    if (isAround && text.startsWith(before) && text.endsWith(after))
      phrase = {from, to, insert: text.slice(before.length, text.length - after.length)}
  })
  return phrase
}

/**
 * While an input method composes, nothing may change around its text: it begins anew when the node of the page in which
 * it composes goes. So what follows from typing waits. With its end the phrase is typed once more, as a whole, and the
 * text becomes what comes of that, in the same undo step.
 */
const typePhrase = EditorState.transactionFilter.of(transaction => {
  const {startState, effects} = transaction
  const composition = startState.field(compositionField)
  const ends = effects.some(effect => effect.is(setComposing) && !effect.value)
  if (!ends || !composition || composition.changes.empty) return transaction
  const {start, changes} = composition
  const phrase = phraseOf(composition, startState.doc)
  const typed = start.update({changes: phrase, selection: startState.selection, userEvent: "input.type"})
  return [
    transaction,
    {
      changes: changes.invert(start.doc).compose(typed.changes),
      selection: typed.newSelection,
      effects: typed.effects,
      userEvent: "input.type.compose",
    },
  ]
})

export const composedPhrases: Extension = [compositionField, typePhrase]
