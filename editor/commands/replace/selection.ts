import {
  ChangeSet,
  type EditorState,
  type StateCommand,
  Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {
  clampCaretToContent,
  containerPrefixLength,
  emptiedLine,
  enclosing,
  isBlankQuoteLine,
  isLocked,
  isPendingRuleLine,
  sourceRangeOf,
  type TextRange,
  visualModeFacet,
} from "../../syntax"
import {gapBeside} from "../beside-block"
import {missingGaps} from "../empty-line"
import {settledMarks} from "../inline-markup/edge-blanks"
import {parsedAtCaret} from "../keys/parsed-text"
import {gapBelow} from "../paragraph-gaps"
import {arranged} from "./arranged"
import {replaceText} from "./replace"

/** The rule that a range covers. Arrow keys lead to it as to a picture, and what is typed then comes below it. */
function ruleAt(state: EditorState, {from, to}: TextRange) {
  const rule = sourceRangeOf(state) ? undefined : enclosing(state, from, 1, "HorizontalRule")
  return rule?.from === from && rule.to === to && !isPendingRuleLine(state, from) ? rule : undefined
}

/**
 * What puts text without line breaks, by default none, in the place of a stretch of the note. An empty line that is left
 * for the caret shows.
 */
export function replacing(state: EditorState, range: TextRange, insert = ""): TransactionSpec {
  const rule = insert ? ruleAt(state, range) : undefined
  if (rule) {
    const text = gapBeside(state, rule) + insert.trimStart()
    return {
      changes: {from: range.to, insert: text + gapBelow(state, rule)},
      selection: {anchor: range.to + text.length},
      scrollIntoView: true,
      annotations: arranged.of(true),
    }
  }
  const {changes, caret} = replaceText(state, range, insert)
  let changeSet = state.changes(changes)
  let anchor = caret
  const line = changeSet.apply(state.doc).lineAt(caret)
  // Where no caret can stand: on a line that doesn't show, or in front of an item's marker.
  const marker = line.text.slice(caret - line.from, containerPrefixLength(line.text)).trim()
  const isHidden = isBlankQuoteLine(line.text) || marker !== ""
  const isWaiting = () => emptiedLine(state.update({changes, selection: {anchor}, filter: false})) !== null
  if (isHidden && !insert && !sourceRangeOf(state) && !isWaiting()) {
    const changed = () => parsedAtCaret(state.update({changes: changeSet, filter: false}).state)
    const gaps = missingGaps(changed(), caret)
    if (gaps) {
      const around = [
        {from: line.from, insert: gaps.above},
        {from: line.to, insert: gaps.below},
      ]
      changeSet = changeSet.compose(ChangeSet.of(around, changeSet.newLength))
      anchor = line.to + gaps.above.length
    } else anchor = clampCaretToContent(changed(), anchor, anchor)
  }
  return {
    changes: changeSet,
    selection: {anchor},
    scrollIntoView: true,
    annotations: arranged.of(true),
  }
}

/**
 * Lets a command that needs a caret act on what is left when the selection is deleted, as one change. So are marks that
 * still wait for text, and blanks left in formatted text.
 */
export const replacingSelection =
  (command: StateCommand): StateCommand =>
  target => {
    const {state} = target
    const {main} = state.selection
    const isVisual = state.facet(visualModeFacet)
    const marks = isVisual ? settledMarks(state) : undefined
    if ((main.empty && !marks) || isLocked(state)) return command(target)
    const deletion = state.update(
      marks ? {...marks, filter: false} : isVisual ? replacing(state, main) : state.replaceSelection(""),
    )
    // Where nothing is left, that is the new line: a further one would leave the list or quote.
    // In a table's row there is no place for any.
    const {head} = deletion.newSelection.main
    const line = deletion.newDoc.lineAt(head)
    const isDone =
      containerPrefixLength(line.text) === line.length || enclosing(deletion.state, head, -1, "Table")
    if (isVisual && isDone && !marks) {
      target.dispatch(state.update(replacing(state, main), {userEvent: "input"}))
      return true
    }
    return runAfter(deletion, command)(target)
  }

/** Lets a command act on what a deletion leaves, both as one change. */
export const runAfter =
  (deletion: Transaction, command: StateCommand): StateCommand =>
  ({state, dispatch}) => {
    let result: Transaction | undefined
    const handled = command({
      state: parsedAtCaret(deletion.state),
      dispatch: transaction => (result = transaction),
    })
    if (!handled || !result) return false
    dispatch(
      state.update({
        changes: deletion.changes.compose(result.changes),
        selection: result.newSelection,
        effects: result.effects,
        scrollIntoView: true,
        annotations: arranged.of(true),
        userEvent: result.annotation(Transaction.userEvent),
      }),
    )
    return true
  }
