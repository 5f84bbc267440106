import type {ChangeSet, EditorState} from "@codemirror/state"
import {applyDocumentChanges, type DocumentChange} from "../../../packages/core/documents"
import {textDifference} from "./difference"
import {RawText} from "./raw-text"
import {rawTextField} from "./raw-text-field"

interface EditGroup {
  from: number
  to: number
  edits: DocumentChange[]
}

/** Edits whose surroundings touch, since a CR and an LF may meet or part between them. */
function groupEdits(edits: readonly DocumentChange[], length: number): EditGroup[] {
  const groups: EditGroup[] = []
  for (const edit of edits) {
    const from = Math.max(0, edit.from - 1)
    const to = Math.min(length, edit.to + 1)
    const group = groups.at(-1)
    if (group && from <= group.to) {
      group.to = Math.max(group.to, to)
      group.edits.push(edit)
    } else groups.push({from, to, edits: [edit]})
  }
  return groups
}

/**
 * Edits whose texts come with line breaks of their own.
 * @param edits ascending, not overlapping, in offsets of the document
 * @returns the changes of the document, the file's text after them, and the kinds of all its line breaks
 */
export function applyRawEdits(
  state: EditorState,
  edits: readonly DocumentChange[],
): {changes: ChangeSet; after: string; separators: string} {
  const text = state.field(rawTextField)
  const toRaw = (edit: DocumentChange) => ({
    from: text.rawOffset(edit.from),
    to: text.rawOffset(edit.to),
    insert: edit.insert,
  })
  const after = applyDocumentChanges(text.raw, [edits.map(toRaw)])
  const changes = groupEdits(edits, state.doc.length).map(({from, to, edits}) => {
    const start = text.rawOffset(from)
    const edited = edits.map(toRaw).map(edit => ({...edit, from: edit.from - start, to: edit.to - start}))
    const old = RawText.read(text.slice(from, to))
    const now = RawText.read(applyDocumentChanges(text.slice(from, to), [edited]))
    if (old.text === now.text) return {from, to, insert: now.text}
    const difference = textDifference(old.text, now.text, (inOld, inNow) => {
      // A line break that changes its kind belongs to the change.
      return old.text[inOld] !== "\n" || old.slice(inOld, inOld + 1) === now.slice(inNow, inNow + 1)
    })!
    return {from: from + difference.from, to: from + difference.to, insert: difference.insert}
  })
  return {changes: state.changes(changes), after, separators: RawText.read(after).separators}
}
