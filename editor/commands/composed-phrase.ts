import {isolateHistory, redo, undo} from "@codemirror/commands"
import {
  ChangeSet,
  type ChangeSpec,
  EditorState,
  type Extension,
  StateEffect,
  StateField,
  type Text,
  Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {enclosing, isComposing, isLocked, setComposing, visualModeFacet} from "../syntax"
import {drawnBlockBeside} from "../visual"
import {parsedAtCaret} from "./keys/parsed-text"
import {continuationPrefix} from "./lists/items"
import {paragraphBreak} from "./paragraph-gaps"
import {tableCells} from "./replace/leaves"
import {replacing} from "./replace/selection"

/** What an input method composes. */
interface Phrase {
  /** The text before it began. */
  start: EditorState
  /** What made room for it, and where that is. */
  room: ChangeSet
  place: number
  changes: ChangeSet
}

const makesRoom = StateEffect.define()

const begin = ({startState, state, changes}: Transaction): Phrase => ({
  start: startState,
  room: changes,
  place: state.selection.main.head,
  changes: state.changes(),
})

/** The phrase so far; nothing once anything else has changed the text. */
const phraseField = StateField.define<Phrase | null>({
  create: () => null,
  update(value, transaction) {
    const {startState, state, changes, docChanged, effects} = transaction
    if (effects.some(effect => effect.is(makesRoom))) return begin(transaction)
    if (!isComposing(state)) return null
    if (!isComposing(startState)) return value ?? begin(transaction)
    if (!value || !docChanged) return value
    return transaction.isUserEvent("input") ? {...value, changes: value.changes.compose(changes)} : null
  },
})

/**
 * What was composed. The browser may have written letters beside it anew, and of the same letters side by side any may
 * count as the new ones.
 */
function textOf({start, room, place, changes}: Phrase, doc: Text): string | undefined {
  const before = room.apply(start.doc)
  let [from, to] = [place, place]
  changes.iterChangedRanges((fromA, toA) => {
    from = Math.min(from, fromA)
    to = Math.max(to, toA)
  })
  const [left, right] = [before.sliceString(from, place), before.sliceString(place, to)]
  const text = doc.sliceString(from, to + doc.length - before.length)
  const isKept = text.length >= left.length + right.length && text.startsWith(left) && text.endsWith(right)
  if (isKept) return text.slice(left.length, text.length - right.length)
  // With a phrase that was given up, the browser may change the blanks at a line's end.
  const letters = (of: string) => of.replace(/\s/g, "")
  return letters(text) === letters(left + right) ? "" : undefined
}

/** Types the phrase as a whole where the selection was, in place of what came of it so far. */
function typeAnew(phrase: Phrase, {doc, selection}: EditorState): TransactionSpec {
  const {start, room, place, changes} = phrase
  const text = textOf(phrase, doc)
  // An input method may take other text away, too.
  if (text === undefined) return {}
  const {from, to, empty} = start.selection.main
  const isGivenUp = empty && !text
  const typed = start.update(
    isGivenUp
      ? {}
      : {
          changes: {from, to, insert: text},
          selection: {anchor: from + text.length},
          userEvent: "input.type",
        },
  )
  // Input methods keep the caret anywhere in the phrase. One that stands elsewhere by now stays there.
  const {head} = selection.main
  const isInPhrase = head >= place && head <= place + text.length
  return {
    changes: room.compose(changes).invert(start.doc).compose(typed.changes),
    selection: isInPhrase ? typed.newSelection : undefined,
    effects: typed.effects,
    userEvent: "input.type.compose",
  }
}

/**
 * While an input method composes, nothing may change around its text: it begins anew when the node of the page in which
 * it composes goes. So what follows from typing waits. With its end the phrase is typed once more, and the text becomes
 * what comes of that, in the same undo step.
 */
const typePhrase = EditorState.transactionFilter.of(transaction => {
  const {startState, effects} = transaction
  const phrase = startState.field(phraseField)
  if (!phrase) return transaction
  const {room, changes} = phrase
  // The history adds changes of this kind to its last step.
  if (!room.empty && transaction.isUserEvent("input.type.compose.start"))
    return [{userEvent: "input.type.compose"}, transaction]
  const ends = effects.some(effect => effect.is(setComposing) && !effect.value)
  return ends && !(room.empty && changes.empty) ? [transaction, typeAnew(phrase, startState)] : transaction
})

/**
 * Composing never takes a line's end away. The framework, which reads the text back from the page, overlooks it where a
 * widget stands below the line.
 */
const keepLineEnd = EditorState.transactionFilter.of(transaction => {
  const {startState, changes, selection} = transaction
  const userEvent = transaction.annotation(Transaction.userEvent)
  if (!userEvent?.startsWith("input.type.compose") || !isComposing(startState)) return transaction
  let kept: ChangeSpec | undefined
  changes.iterChanges((from, to, _fromB, _toB, insert) => {
    if (from < to && insert.lines === 1 && startState.sliceDoc(to - 1, to) === "\n")
      kept = {from, to: to - 1, insert}
  })
  return kept ? {changes: kept, selection, userEvent, scrollIntoView: true} : transaction
})

/**
 * Of the same letters side by side, a new one may count as any. It is the phrase's own: what is hidden or drawn behind the
 * phrase stays so.
 */
const growPhrase = EditorState.transactionFilter.of(transaction => {
  const {startState, changes, selection} = transaction
  const phrase = startState.field(phraseField)
  const userEvent = transaction.annotation(Transaction.userEvent)
  if (!phrase || !userEvent?.startsWith("input.type.compose")) return transaction
  const end = phrase.changes.mapPos(phrase.place, 1)
  let own: ChangeSpec | undefined
  changes.iterChanges((from, to, _fromB, _toB, inserted) => {
    let insert = inserted.toString()
    let at = from
    for (; from === to && at > end && startState.sliceDoc(at - 1, at) === insert.at(-1); at--)
      insert = insert.at(-1)! + insert.slice(0, -1)
    if (at < from) own = {from: at, insert}
  })
  return own ? {changes: own, selection, userEvent, scrollIntoView: true} : transaction
})

/**
 * A paragraph above a drawn block. What comes to its text is composed there and goes where it belongs when it is done: the
 * cell of a table would need the keyboard, and an input method breaks off when that goes elsewhere.
 */
function roomAbove({doc}: EditorState, from: number): TransactionSpec {
  const line = doc.lineAt(from)
  const lineStart = doc.sliceString(line.from, from).replace(/[^>\s]/g, " ")
  return {changes: {from, insert: `\n${lineStart}\n${lineStart}`}, selection: {anchor: from}}
}

/** What puts the caret where a letter would come that is typed now; nothing when it stands there. */
function roomForPhrase(state: EditorState): TransactionSpec | undefined {
  const {main} = state.selection
  const around = main.empty && drawnBlockBeside(state, main.head, 0)
  if (around) return roomAbove(state, around.from)
  const typed = main.empty
    ? state.update(state.replaceSelection("x"), {userEvent: "input.type"})
    : state.update(replacing(state, main, "x"), {filter: false})
  const {head} = typed.newSelection.main
  const isThere = main.empty && head === main.head + 1 && typed.newDoc.length === state.doc.length + 1
  if (isThere && !drawnBlockBeside(state, main.head, 1)) return
  const after = parsedAtCaret(typed.state)
  const table = enclosing(after, head, -1, "Table", "HTMLBlock")
  if (table && tableCells(after, table))
    return roomAbove(state, typed.changes.invertedDesc.mapPos(table.from))
  const letter = {from: head - 1, to: head}
  const withoutLetter = main.empty
    ? {changes: letter, selection: {anchor: letter.from}}
    : replacing(after, letter)
  const emptied = after.update({...withoutLetter, filter: false})
  const changes = typed.changes.compose(emptied.changes)
  // What stood behind the letter may be drawn without it, and goes to a paragraph of its own for the time.
  const place = emptied.changes.mapPos(letter.from, -1)
  if (!drawnBlockBeside(emptied.state, place, 1)) return {changes, selection: emptied.newSelection}
  const insert = paragraphBreak(continuationPrefix(emptied.state, place))
  return {
    changes: changes.compose(ChangeSet.of({from: place, insert}, changes.newLength)),
    selection: {anchor: place},
  }
}

/**
 * To be called before an input method begins. Over a selection and beside what is drawn, the browser would write into
 * whatever the page has there; so the text gets a line for the phrase first.
 */
export function makeRoomForPhrase(view: EditorView) {
  const {state} = view
  if (isLocked(state) || !state.facet(visualModeFacet)) return
  const room = roomForPhrase(state)
  if (!room) return
  view.dispatch({
    ...room,
    effects: makesRoom.of(null),
    annotations: isolateHistory.of("full"),
    userEvent: "delete.selection",
    filter: false,
  })
  // At once: what follows from the change is part of the phrase.
  view.dispatch({effects: setComposing.of(true)})
}

/** A phrase that was given up leaves a step in the history that changes nothing. Undo and redo go on behind it. */
const passEmptySteps = EditorView.updateListener.of(({view, transactions, docChanged}) => {
  if (docChanged) return
  for (const [event, command] of Object.entries({undo, redo}))
    if (transactions.some(each => each.isUserEvent(event) && !each.effects.length))
      queueMicrotask(() => command(view))
})

export const composedPhrases: Extension = [phraseField, typePhrase, keepLineEnd, growPhrase, passEmptySteps]
