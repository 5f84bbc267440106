/*
 * Builds two lists of key bindings from the word commands and CodeMirror's default keymap. The
 * second leaves out each default binding whose command is in a set of text-changing ones, so those
 * keys fall through it to other handlers.
 */
import {
  copyLineDown,
  copyLineUp,
  defaultKeymap,
  deleteCharBackward,
  deleteCharForward,
  deleteGroupBackward,
  deleteGroupForward,
  deleteLine,
  deleteLineBoundaryBackward,
  deleteLineBoundaryForward,
  deleteToLineEnd,
  indentLess,
  indentMore,
  indentSelection,
  insertBlankLine,
  insertNewlineAndIndent,
  moveLineDown,
  moveLineUp,
  splitLine,
  toggleBlockComment,
  toggleComment,
  transposeChars,
} from "@codemirror/commands"
import type {KeyBinding} from "@codemirror/view"
import {wordDeletions, wordMoves} from "./words"

/**
 * Matched by identity against a binding's run alone, and a match drops the whole binding, its
 * shift command too. A text-changing default command that isn't listed here stays among the moves.
 */
const changingText = new Set<unknown>([
  copyLineDown,
  copyLineUp,
  deleteCharBackward,
  deleteCharForward,
  deleteGroupBackward,
  deleteGroupForward,
  deleteLine,
  deleteLineBoundaryBackward,
  deleteLineBoundaryForward,
  deleteToLineEnd,
  indentLess,
  indentMore,
  indentSelection,
  insertBlankLine,
  insertNewlineAndIndent,
  moveLineDown,
  moveLineUp,
  splitLine,
  toggleBlockComment,
  toggleComment,
  transposeChars,
])

/** The framework's keys, for code and for the source of notes. */
export const frameworkKeys: readonly KeyBinding[] = [...wordMoves, ...wordDeletions, ...defaultKeymap]

/** What the visual mode takes of them: those that move the caret or select. */
export const frameworkMoves: readonly KeyBinding[] = [
  ...wordMoves,
  ...defaultKeymap.filter(({run}) => !changingText.has(run)),
]
