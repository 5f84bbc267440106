import {
  copyLineDown,
  copyLineUp,
  indentLess,
  indentMore,
  indentSelection,
  moveLineDown,
  moveLineUp,
  toggleBlockComment,
  toggleComment,
} from "@codemirror/commands"
import {type Extension, Prec, type StateCommand} from "@codemirror/state"
import {type Command, type KeyBinding, keymap} from "@codemirror/view"
import {codeAroundSelection, isLocked, sourceRangeOf, visualModeFacet} from "../../syntax"
import {deleteCodeLines, deleteCodeToLineEdge, deleteLines} from "../deletion/whole-lines"
import {autoCloseFence} from "../fences/closing"
import {runInCodeBlock} from "../fences/run-in-code"
import {moveItems} from "../lists/move-item"
import {breakBehindCaret, breakLine, breakParagraph, leaveCodeOrBreakLine} from "./breaking"
import {deleteLetter, deleteLineBeside, deleteWordBeside} from "./deleting"
import {doubleLine} from "./double-line"
import {indentCodeOrInsertTab, indentItems, indentItemsOrInsertTab, outdentItems} from "./indenting"
import {parseAtCaret} from "./parsed-text"
import {swapLetters} from "./swap-letters"
import {deleteSourceWord} from "./words"

/** A key that changes text. What it does nothing to stays as it is. */
interface EditingKey {
  key?: string
  /** On a Mac, where it isn't `key`. */
  mac?: string
  /** What it does in text, and in code that it does nothing else to. */
  text?: Command
  /** What the framework does to lines: here to those of the block of code that they are selected in. */
  codeLines?: StateCommand
  /** The same for what has to know the code's syntax. */
  code?: StateCommand
}

/**
 * Every key that changes text in the visual mode, apart from those of formats, which the user chooses. None is left to the
 * framework, whose commands know the source only: its lines, not what shows of them.
 */
const editingKeys: readonly EditingKey[] = [
  {key: "Enter", text: breakParagraph},
  {key: "Shift-Enter", text: breakLine},
  {key: "Mod-Enter", text: leaveCodeOrBreakLine},
  {mac: "Ctrl-Enter", text: leaveCodeOrBreakLine},
  {mac: "Ctrl-o", text: breakBehindCaret},

  {key: "Backspace", text: deleteLetter(-1)},
  {key: "Shift-Backspace", text: deleteLetter(-1)},
  {mac: "Ctrl-h", text: deleteLetter(-1)},
  {key: "Delete", text: deleteLetter(1)},
  {mac: "Ctrl-d", text: deleteLetter(1)},

  {key: "Mod-Backspace", mac: "Alt-Backspace", text: deleteWordBeside(-1), codeLines: deleteSourceWord(-1)},
  {mac: "Ctrl-Alt-h", text: deleteWordBeside(-1), codeLines: deleteSourceWord(-1)},
  {key: "Mod-Delete", mac: "Alt-Delete", text: deleteWordBeside(1), codeLines: deleteSourceWord(1)},

  {
    key: "Mod-Shift-Backspace",
    mac: "Mod-Backspace",
    text: deleteLineBeside(-1),
    codeLines: deleteCodeToLineEdge(-1),
  },
  {key: "Mod-Shift-Delete", mac: "Mod-Delete", text: deleteLineBeside(1), codeLines: deleteCodeToLineEdge(1)},
  {mac: "Ctrl-k", text: deleteLineBeside(1, true), codeLines: deleteCodeToLineEdge(1)},
  {key: "Shift-Mod-k", text: deleteLines, codeLines: deleteCodeLines},

  {key: "Tab", text: indentItemsOrInsertTab, codeLines: indentCodeOrInsertTab},
  {key: "Shift-Tab", text: outdentItems, codeLines: indentLess},
  {key: "Mod-]", text: indentItems, codeLines: indentMore},
  {key: "Mod-[", text: outdentItems, codeLines: indentLess},
  {key: "Mod-Alt-\\", code: indentSelection},

  {key: "Alt-ArrowUp", text: view => moveItems(view, -1), codeLines: moveLineUp},
  {key: "Alt-ArrowDown", text: view => moveItems(view, 1), codeLines: moveLineDown},
  {key: "Shift-Alt-ArrowUp", text: doubleLine(-1), codeLines: copyLineUp},
  {key: "Shift-Alt-ArrowDown", text: doubleLine(1), codeLines: copyLineDown},
  {mac: "Ctrl-t", text: swapLetters},

  {key: "Mod-/", code: toggleComment},
  {key: "Alt-A", mac: "Ctrl-A", code: toggleBlockComment},
]

/** Whether a command finds the visual mode with text that may change. */
const isEditing: Command = ({state}) => state.facet(visualModeFacet) && !isLocked(state)

const binding = ({key, mac, text, code, codeLines}: EditingKey): KeyBinding => ({
  key,
  mac,
  run(view) {
    if (!isEditing(view)) return false
    parseAtCaret(view)
    const command = codeLines ?? code
    const block = command && codeAroundSelection(view.state)
    if (block) runInCodeBlock(view, block, command, codeLines !== undefined)
    else text?.(view)
    return block !== undefined || text !== undefined
  },
})

export const editingKeymap: Extension = Prec.highest(
  keymap.of([
    {key: "Space", run: view => isEditing(view) && !sourceRangeOf(view.state) && autoCloseFence(view)},
    ...editingKeys.map(binding),
  ]),
)
