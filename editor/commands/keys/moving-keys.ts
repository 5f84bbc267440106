import {currentCompletions, setSelectedCompletion} from "@codemirror/autocomplete"
import {type Extension, Prec} from "@codemirror/state"
import {type Command, type EditorView, type KeyBinding, keymap} from "@codemirror/view"
import {navigateAcrossBlocks} from "../../visual"
import {hasChosenCompletion, isCompleting} from "../choosing"
import {type ArrowKey, inCode, leaveCodeBlockArrow, selectCode} from "./code"
import {stepOverEdge, stepOverWord, toTextEnd, toTextStart} from "./horizontal"
import {withParsedText} from "./parsed-text"
import {editRule} from "./rules"
import {headingArrowDown, moveVisualLine} from "./vertical"

const arrows: readonly ArrowKey[] = ["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown"]

/** Goes to an end of the list of completions, once the user is in it. */
function selectCompletion(view: EditorView, which: "first" | "last") {
  if (!hasChosenCompletion(view.state)) return false
  const options = currentCompletions(view.state).length
  view.dispatch({effects: setSelectedCompletion(which === "first" ? 0 : options - 1)})
  return true
}

const unlessCompleting =
  (command: Command): Command =>
  view =>
    !isCompleting(view.state) && command(view)

/** Bindings of the same key are tried in this order. */
const bindings: readonly KeyBinding[] = [
  ...arrows.map(key => ({key, run: editRule(key)})),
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
  {key: "ArrowDown", run: unlessCompleting(headingArrowDown)},
  ...arrows.map(key => ({
    key,
    run: unlessCompleting(inCode((view, code) => leaveCodeBlockArrow(view, code, key))),
  })),
  {key: "Mod-a", run: inCode(selectCode)},
]

/** The keys that move the caret in the visual mode. What none of them takes goes on to the framework's. */
export const movingKeymap: Extension = [
  Prec.highest(keymap.of(bindings)),
  Prec.high(
    keymap.of(
      ["ArrowLeft", "ArrowRight"].flatMap(arrow => {
        const direction = arrow === "ArrowLeft" ? -1 : 1
        const overEdge = {run: stepOverEdge(direction, false), shift: stepOverEdge(direction, true)}
        const overWord = {run: stepOverWord(direction, false), shift: stepOverWord(direction, true)}
        const wordKey = {key: `Ctrl-${arrow}`, mac: `Alt-${arrow}`}
        return [
          {key: arrow, ...overEdge},
          {...wordKey, ...overEdge},
          {...wordKey, ...overWord},
        ]
      }),
    ),
  ),
]
