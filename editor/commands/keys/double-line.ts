import type {StateCommand} from "@codemirror/state"
import {isLocked, sourceRangeOf} from "../../syntax"
import {lineAround} from "../clipboard/copied-line"
import {pasteSlice} from "../clipboard/pasting/slice"

/** Doubles the caret's line, as copying and pasting it does. The caret is in the upper copy (direction -1) or the lower. */
export const doubleLine =
  (direction: -1 | 1): StateCommand =>
  ({state, dispatch}) => {
    const {head, empty} = state.selection.main
    if (isLocked(state) || sourceRangeOf(state) || !empty) return false
    const paste = pasteSlice(state, lineAround(state).slice)
    // The new one comes in above.
    const anchor = direction < 0 ? head : state.changes(paste.changes).mapPos(head, 1)
    dispatch(state.update({...paste, selection: {anchor}, userEvent: "input.copyline"}))
    return true
  }
