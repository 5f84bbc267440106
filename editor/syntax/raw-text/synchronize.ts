import {isolateHistory} from "@codemirror/commands"
import {type ChangeSet, EditorSelection, type EditorState, type Text, Transaction} from "@codemirror/state"
import type {Stretch} from "./compare-lists"
import {compareTexts, wholeDifferences} from "./compare-texts"
import {RawText} from "./raw-text"
import {rawTextField, replaceRawText} from "./raw-text-field"

/**
 * Lines that come in above the line of a caret come in above the caret, too, also where it stands at the start.
 * @param changes to the last character
 * @param made what the document goes through
 */
function mapSelection(
  {selection, doc}: EditorState,
  changes: ChangeSet,
  made: ChangeSet,
): EditorSelection | undefined {
  const changed = changes.apply(doc)
  const isAtStart = (text: Text, position: number) => text.lineAt(position).from === position
  const ranges = selection.ranges.map(range => {
    const staysAtStart = isAtStart(doc, range.from) && isAtStart(changed, changes.mapPos(range.from, 1))
    return range.map(changes, staysAtStart ? 1 : -1)
  })
  const mapped = EditorSelection.create(ranges, selection.mainIndex)
  return mapped.eq(selection.map(made)) ? undefined : mapped
}

/** What undo takes back of a text that comes from elsewhere: nothing, the whole change, or that with the last step. */
export type SynchronizationUndo = "none" | "step" | "last step"

const undoAnnotations = {
  none: {annotations: Transaction.addToHistory.of(false)},
  step: {annotations: isolateHistory.of("full")},
  // The history adds changes of this kind to its last step, whatever came between.
  "last step": {annotations: isolateHistory.of("after"), userEvent: "input.type.compose"},
}

/**
 * The transaction that brings the document to a file's text: only what differs is replaced, so that the caret, and
 * whatever else has its place in the text, stays there. Nothing when it is that text already.
 */
export function synchronization(state: EditorState, raw: string, undo: SynchronizationUndo = "none") {
  const shown = state.field(rawTextField)
  if (raw === shown.raw) return
  const text = RawText.read(raw)
  const differences = compareTexts(shown.text, text.text)
  const changesFrom = (stretches: Stretch[]) =>
    state.changes(
      stretches.map(({fromA, toA, fromB, toB}) => ({
        from: fromA,
        to: toA,
        insert: text.doc.slice(fromB, toB),
      })),
    )
  const changes = changesFrom(wholeDifferences(shown.text, text.text, differences))
  return {
    /** Empty where only line breaks are of another kind. */
    changes,
    selection: mapSelection(state, changesFrom(differences), changes),
    effects: replaceRawText.of(text),
    ...undoAnnotations[undo],
    filter: false,
  }
}
