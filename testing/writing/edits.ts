// What a person does to a note, without a page: the keys' own commands on a bare editor state.
import {deleteCharBackward, deleteCharForward, insertNewlineAndIndent, redo, undo} from "@codemirror/commands"
import {ensureSyntaxTree} from "@codemirror/language"
import {type EditorState, Transaction, type TransactionSpec} from "@codemirror/state"
import {copySelection, cutCopied, withoutEmptyMarks} from "../../editor/commands/clipboard/copy"
import {pasteClip} from "../../editor/commands/clipboard/pasting/clip"
import {deleteStructure} from "../../editor/commands/deletion"
import {deleteWord} from "../../editor/commands/deletion/within-line"
import {inputFilters} from "../../editor/commands/filters"
import {hiddenSourceAround} from "../../editor/commands/inline-markup/hidden-source"
import {toggleInlineMarkup} from "../../editor/commands/inline-markup/toggle"
import {visualEnter} from "../../editor/commands/keys/enter"
import {continueListOnEnter} from "../../editor/commands/lists/enter"
import {indentListItems} from "../../editor/commands/lists/indent"
import {replacing, replacingSelection} from "../../editor/commands/replace/selection"
import {stateOf} from "../../editor/commands/testing"
import {belowFrontMatter, lineContentStart} from "../../editor/syntax"
import type {Random} from "../random"
import {see} from "./seen"

/** The state after a transaction, read to its end. */
function settled({state}: Transaction): EditorState {
  ensureSyntaxTree(state, state.doc.length, 10_000)
  return state.update({filter: false}).state
}

export function open(text: string): EditorState {
  const changes = {from: 0, insert: text}
  const annotations = Transaction.addToHistory.of(false)
  return settled(stateOf("", inputFilters).update({changes, filter: false, annotations}))
}

export const apply = (state: EditorState, spec: TransactionSpec): EditorState => settled(state.update(spec))

/** Lets the first command act that handles the key. */
function run(state: EditorState, ...commands: ((target: never) => boolean)[]): EditorState {
  let result = state
  const dispatch = (transaction: Transaction) => {
    result = settled(transaction)
  }
  commands.some(command => command({state, dispatch} as never))
  return result
}

export function undoAll(state: EditorState): EditorState {
  for (let current = state; ; ) {
    const next = run(current, undo)
    if (next === current) return current
    current = next
  }
}

/** Takes the last edits back and makes them again. */
export const undoAndRedo = (state: EditorState) => run(run(state, undo), redo)

/** Puts the caret where a click or a key can put it. */
export const moveTo = (state: EditorState, position: number) =>
  apply(state, {selection: {anchor: position}, userEvent: "select"})

/**
 * Where a selection that begins at the caret can end: keys with Shift also reach what is hidden before a line's text.
 * The properties' card is selected as a whole or not at all.
 */
export function selectionEnd(state: EditorState, random: Random): number {
  const {doc, selection} = state
  const {head} = selection.main
  const line = doc.lineAt(head)
  const other = doc.line(Math.max(1, Math.min(doc.lines, line.number + random.below(7) - 3)))
  const ends = [
    Math.min(line.to, head + 1 + random.below(8)),
    Math.max(lineContentStart(state, head)?.to ?? line.from, head - 1 - random.below(8)),
    Math.min(other.to, other.from + head - line.from),
    other.from,
    other.to,
    lineContentStart(state, other.from)?.to ?? other.from,
  ]
  return random.pick(ends.map(end => (belowFrontMatter(state, end) === undefined ? end : 0)))
}

export const select = (state: EditorState, head: number) =>
  apply(state, {selection: {anchor: state.selection.main.head, head}, userEvent: "select"})

function cut(state: EditorState) {
  const tidied = withoutEmptyMarks(state)
  const before = tidied ? apply(state, tidied) : state
  const copied = copySelection(before)
  return {copied, state: settled(cutCopied(before))}
}

const paste = (state: EditorState, copied: ReturnType<typeof copySelection>) =>
  settled(state.update(pasteClip(state, {...copied, isRich: true, copied}), {userEvent: "input.paste"}))

interface Edit {
  run(state: EditorState, typed: string, random: Random): EditorState
  /** What it may take where nothing is selected; "arranges" for what changes no text. */
  takes?: "letter" | "word" | "line" | "arranges" | "moves"
  /** Needs a selection, or a caret. */
  needs?: "selection" | "caret"
  breaks?: boolean
  types?: boolean
}

const format = (open: string, close?: string): Edit => ({
  run: state => settled(toggleInlineMarkup(state, open, close)),
  takes: "arranges",
  needs: "selection",
})

export const edits: Record<string, Edit> = {
  type: {
    run: (state, typed) => {
      const {main} = state.selection
      const spec = main.empty ? state.replaceSelection(typed) : replacing(state, main, typed)
      return settled(state.update(spec, {userEvent: "input.type"}))
    },
    types: true,
  },
  delete: {
    run: state => run(state, target => deleteStructure(target, 1, false), deleteCharForward),
    takes: "letter",
  },
  backspace: {
    run: state => run(state, target => deleteStructure(target, -1, false), deleteCharBackward),
    takes: "letter",
  },
  "delete word": {run: state => run(state, deleteWord(1)), takes: "word", needs: "caret"},
  "backspace word": {run: state => run(state, deleteWord(-1)), takes: "word", needs: "caret"},
  enter: {
    run: state =>
      run(
        state,
        visualEnter,
        replacingSelection(target => continueListOnEnter(target, true)),
        insertNewlineAndIndent,
      ),
    breaks: true,
  },
  cut: {
    run: state => cut(state).state,
    takes: "line",
  },
  "cut and paste in place": {
    run(state) {
      const {copied, state: without} = cut(state)
      return paste(without, copied)
    },
    takes: "arranges",
  },
  "cut and paste elsewhere": {
    run(state, _typed, random) {
      // Properties are such only at the top, and an address is one only in its link.
      const {main} = state.selection
      if (belowFrontMatter(state, main.from) !== undefined || hiddenSourceAround(state, main)) return state
      const {copied, state: without} = cut(state)
      const places = see(without).filter(
        ({look}) => !/^(?:TableCell|FrontMatter|FencedCode)|InlineCode/.test(look),
      )
      return places.length ? paste(moveTo(without, random.pick(places).position), copied) : state
    },
    takes: "moves",
    needs: "selection",
  },
  bold: format("**"),
  code: format("`"),
  tab: {run: state => run(state, indentListItems(1)), takes: "arranges"},
  "shift tab": {run: state => run(state, indentListItems(-1)), takes: "arranges"},
}
