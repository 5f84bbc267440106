// Keys that go over words or delete them in code and in the source, where the framework takes letters side by side for one.
import {deleteGroupBackward, deleteGroupForward} from "@codemirror/commands"
import {type ChangeSpec, EditorSelection, type EditorState, type StateCommand} from "@codemirror/state"
import {type Command, type KeyBinding, Direction as TextDirection} from "@codemirror/view"
import {wordLength} from "../../syntax"
import {type Direction, deletionEvent} from "../deletion/delete"

/** Where the word beside a caret ends, of the letters up to where the framework would go. */
const wordEnd = ({doc}: EditorState, caret: number, end: number) =>
  end < caret
    ? caret - wordLength(doc.sliceString(end, caret), -1)
    : caret + wordLength(doc.sliceString(caret, end), 1)

/** Ctrl with Backspace or Delete. */
export const deleteSourceWord =
  (direction: Direction): StateCommand =>
  target => {
    // Used for its reach only when nothing is selected: its transaction is caught below and
    // replaced by a shorter one.
    const deleteLetters = direction < 0 ? deleteGroupBackward : deleteGroupForward
    const {state} = target
    // Only the main range is looked at. If it holds text, the framework deletes the selection as
    // it is.
    if (!state.selection.main.empty) return deleteLetters(target)
    return deleteLetters({
      state,
      // The caught transaction is never applied, so its positions still fit the state that the new
      // one starts from.
      dispatch(transaction) {
        const changes: ChangeSpec[] = []
        // The end at the caret stays and the other is measured anew. Going backward from 10, where
        // the framework would delete 4 to 10 and wordLength gives 2, only 8 to 10 goes.
        transaction.changes.iterChanges((from, to) =>
          changes.push(
            direction < 0 ? {from: wordEnd(state, to, from), to} : {from, to: wordEnd(state, from, to)},
          ),
        )
        target.dispatch(state.update({changes, scrollIntoView: true, userEvent: deletionEvent(direction)}))
      },
    })
  }

const goOverWord =
  (isRight: boolean, extend: boolean): Command =>
  view => {
    const {state} = view
    // Right means forward only in text that runs from left to right; elsewhere it leads to smaller
    // positions.
    const isForward = isRight === (view.textDirectionAt(state.selection.main.head) === TextDirection.LTR)
    const ranges = state.selection.ranges.map(range => {
      // Without Shift a selection just collapses to its edge on the side of the move, and no word
      // is passed.
      if (!extend && !range.empty) return EditorSelection.cursor(isForward ? range.to : range.from)
      const head = wordEnd(state, range.head, view.moveByGroup(range, isForward).head)
      return extend ? EditorSelection.range(range.anchor, head) : EditorSelection.cursor(head)
    })
    const selection = EditorSelection.create(ranges, state.selection.mainIndex)
    // Nothing moved, as at the end of the document: the key stays free for other bindings.
    if (selection.eq(state.selection)) return false
    view.dispatch({selection, scrollIntoView: true, userEvent: "select"})
    return true
  }

export const wordMoves: readonly KeyBinding[] = [
  {key: "Mod-ArrowLeft", mac: "Alt-ArrowLeft", run: goOverWord(false, false), shift: goOverWord(false, true)},
  {key: "Mod-ArrowRight", mac: "Alt-ArrowRight", run: goOverWord(true, false), shift: goOverWord(true, true)},
]

/**
 * The entry without a plain key binds nothing outside of macOS.
 */
export const wordDeletions: readonly KeyBinding[] = [
  {key: "Mod-Backspace", mac: "Alt-Backspace", run: deleteSourceWord(-1)},
  {mac: "Ctrl-Alt-h", run: deleteSourceWord(-1)},
  {key: "Mod-Delete", mac: "Alt-Delete", run: deleteSourceWord(1)},
]
