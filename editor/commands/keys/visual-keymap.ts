/*
 * Gathers the key bindings of the visual mode into two keymaps, of which the one with the highest
 * precedence is asked first. A key may occur several times in it: its commands run in order until
 * one returns true, so a command must return false for whatever it leaves to the next. The small
 * wrappers build such commands by putting conditions in front: that the mode is visual and
 * unlocked, that no completion is going on, or that the caret is in a block of code.
 */
import {currentCompletions, setSelectedCompletion} from "@codemirror/autocomplete"
import {type Extension, Prec} from "@codemirror/state"
import {type EditorView, type KeyBinding, keymap} from "@codemirror/view"
import {type CodeContext, codeContextAt, isLocked, sourceRangeOf, visualModeFacet} from "../../syntax"
import {navigateAcrossBlocks} from "../../visual"
import {hasChosenCompletion, isCompleting} from "../choosing"
import {deleteStructure} from "../deletion"
import {keepBlockEnds} from "../deletion/code-blocks"
import {deleteWord} from "../deletion/word"
import {autoCloseFence} from "../fences/closing"
import {moveItems} from "../lists/move-item"
import {type ArrowKey, dedentCode, indentCode, leaveCode, leaveCodeBlockArrow, selectCode} from "./code"
import {visualEnter, visualShiftEnter} from "./enter"
import {isAtTextEdge, stepOverEdge, toTextEnd, toTextStart} from "./horizontal"
import {withParsedText} from "./parsed-text"
import {headingArrowDown, moveVisualLine} from "./vertical"

type ViewCommand = (view: EditorView) => boolean

/**
 * Used twice in the bindings: early for moving across blocks, and near the end for leaving a block
 * of code.
 */
const arrows: readonly ArrowKey[] = ["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown"]

/** Goes to an end of the list of completions, once the user is in it. */
function selectCompletion(view: EditorView, which: "first" | "last") {
  // With false, Home and End go on to their second bindings, which move within the text.
  if (!hasChosenCompletion(view.state)) return false
  // Indexes start at 0, so with 5 options the last one is 4.
  const options = currentCompletions(view.state).length
  view.dispatch({effects: setSelectedCompletion(which === "first" ? 0 : options - 1)})
  return true
}

const isEditing = (view: EditorView) => view.state.facet(visualModeFacet) && !isLocked(view.state)

/**
 * The condition is read at each key press, not when the keymap is built, so a change of mode or
 * lock counts at once.
 */
const editing =
  (command: ViewCommand): ViewCommand =>
  view =>
    isEditing(view) && command(view)

/**
 * While completions are shown, the arrows must get past these bindings to reach the list.
 */
const unlessCompleting =
  (command: ViewCommand): ViewCommand =>
  view =>
    !isCompleting(view.state) && command(view)

const inCode = (command: (view: EditorView, code: CodeContext) => boolean) =>
  editing(view => {
    // Handed on to the command, so that it needn't look for the code again. Inline code counts as
    // text here and leaves the key to later bindings.
    const code = codeContextAt(view.state)
    return code !== undefined && !code.inline && command(view, code)
  })

/**
 * The last argument tells deleteStructure whether a source range is open; the deletion itself is
 * tried in both cases.
 */
const deletion = (direction: -1 | 1) =>
  editing(withParsedText(view => deleteStructure(view, direction, sourceRangeOf(view.state) !== null)))

/**
 * keepBlockEnds comes first and runs even in an open source range. Only deleteWord is held back
 * there, which leaves the key to the bindings that follow.
 */
const wordDeletion = (direction: -1 | 1) =>
  editing(
    withParsedText(
      view => keepBlockEnds(direction)(view) || (!sourceRangeOf(view.state) && deleteWord(direction)(view)),
    ),
  )

/** Lines move within code and items within their list; a paragraph would be torn, or become part of another one. */
const moveLine = (direction: -1 | 1) =>
  editing(
    withParsedText(view => {
      const code = codeContextAt(view.state)
      // False lets the framework move the line. Outside of code and source the result is true even
      // if no item moved, or else the framework would move a line of the paragraph.
      if ((code && !code.inline) || sourceRangeOf(view.state)) return false
      moveItems(view, direction)
      return true
    }),
  )

/** Bindings of the same key are tried in this order. */
const bindings: readonly KeyBinding[] = [
  {key: "Enter", run: view => !hasChosenCompletion(view.state) && withParsedText(visualEnter)(view)},
  // Blocks before lines: at a block's edge the next line may be inside a widget.
  ...arrows.map(key => ({
    key,
    run: unlessCompleting(
      withParsedText(view =>
        navigateAcrossBlocks(
          view,
          key === "ArrowUp" || key === "ArrowLeft",
          key === "ArrowLeft" || key === "ArrowRight",
        ),
      ),
    ),
  })),
  {key: "ArrowUp", run: unlessCompleting(view => moveVisualLine(view, false))},
  {key: "ArrowDown", run: unlessCompleting(view => moveVisualLine(view, true))},
  {key: "Home", run: view => selectCompletion(view, "first")},
  {key: "Home", run: toTextStart(false), shift: toTextStart(true)},
  {key: "End", run: view => selectCompletion(view, "last")},
  {key: "End", run: toTextEnd(false), shift: toTextEnd(true)},
  {key: "ArrowDown", run: unlessCompleting(editing(headingArrowDown))},
  {key: "Shift-Enter", run: withParsedText(visualShiftEnter)},
  {key: "Space", run: editing(view => !sourceRangeOf(view.state) && autoCloseFence(view))},
  {key: "Backspace", run: deletion(-1)},
  {key: "Delete", run: deletion(1)},
  // Where a line's text ends, deleting a word is deleting what keeps the lines apart.
  {key: "Ctrl-Backspace", mac: "Alt-Backspace", run: view => isAtTextEdge(view, -1) && deletion(-1)(view)},
  {key: "Ctrl-Backspace", mac: "Alt-Backspace", run: wordDeletion(-1)},
  {key: "Ctrl-Delete", mac: "Alt-Delete", run: view => isAtTextEdge(view, 1) && deletion(1)(view)},
  {key: "Ctrl-Delete", mac: "Alt-Delete", run: wordDeletion(1)},
  {key: "Tab", run: inCode(indentCode)},
  {key: "Shift-Tab", run: inCode(dedentCode)},
  ...["Mod-Enter", "Ctrl-Enter"].flatMap(key => [
    {key, run: inCode(leaveCode)},
    {key, run: visualShiftEnter},
  ]),
  ...arrows.map(key => ({
    key,
    run: unlessCompleting(inCode((view, code) => leaveCodeBlockArrow(view, code, key))),
  })),
  {key: "Mod-a", run: inCode(selectCode)},
  {key: "Alt-ArrowUp", run: moveLine(-1)},
  {key: "Alt-ArrowDown", run: moveLine(1)},
]

/** The keys of the visual mode. What none of them takes goes on to the keys of lists, and then to the framework's. */
export const visualKeymap: Extension = [
  Prec.highest(keymap.of(bindings)),
  Prec.high(
    keymap.of(
      ["ArrowLeft", "ArrowRight"].flatMap(arrow => {
        const direction = arrow === "ArrowLeft" ? -1 : 1
        // The same step serves the plain arrow and the one for words, so an edge is tried before
        // the framework's own move by letter or by word.
        const step = {run: stepOverEdge(direction, false), shift: stepOverEdge(direction, true)}
        return [
          {key: arrow, ...step},
          {key: `Ctrl-${arrow}`, mac: `Alt-${arrow}`, ...step},
        ]
      }),
    ),
  ),
]
