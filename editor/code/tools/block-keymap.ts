// Keys that work on lines and on a language's own syntax, kept to the block of code that the caret stands in.
import {
  copyLineDown,
  copyLineUp,
  defaultKeymap,
  deleteLine,
  indentLess,
  indentMore,
  indentSelection,
  moveLineDown,
  moveLineUp,
  toggleBlockComment,
  toggleComment,
} from "@codemirror/commands"
import {EditorSelection, type Extension, Prec, type StateCommand} from "@codemirror/state"
import {type Command, keymap} from "@codemirror/view"
import {runInCodeBlock} from "../../commands"
import {codeContextAt, isLocked, visualModeFacet} from "../../syntax"

/** Deletes the selected lines, each with one line break. */
const deleteWholeLines: StateCommand = ({state, dispatch}) => {
  if (state.readOnly) return false
  const {doc} = state
  const changes = state.changes(
    state.selection.ranges.map(({from, to, empty}) => {
      const start = doc.lineAt(from).from
      const last = doc.lineAt(to)
      // A selection that ends where a line begins doesn't take that line.
      const end = !empty && to === last.from ? to - 1 : last.to
      return end < doc.length ? {from: start, to: end + 1} : {from: Math.max(0, start - 1), to: end}
    }),
  )
  const ranges = state.selection.ranges.map(({from}) => EditorSelection.cursor(changes.mapPos(from, 1)))
  dispatch(
    state.update({
      changes,
      selection: EditorSelection.create(ranges, state.selection.mainIndex),
      scrollIntoView: true,
      userEvent: "delete.line",
    }),
  )
  return true
}

/** Commands that need the selected lines and one on either side. */
const lineCommands = new Map<unknown, StateCommand>([
  ...[moveLineUp, moveLineDown, copyLineUp, copyLineDown, indentMore, indentLess].map(
    command => [command, command] as const,
  ),
  [deleteLine, deleteWholeLines],
])

/** Commands that need to know the code's syntax. */
const syntaxCommands = new Map<unknown, StateCommand>(
  [toggleComment, toggleBlockComment, indentSelection].map(command => [command, command] as const),
)

/** In a block the key does nothing else, also where the command has nothing to do. */
const withinBlock =
  (command: StateCommand, nearby: boolean): Command =>
  view => {
    const {state} = view
    const code = state.facet(visualModeFacet) && !isLocked(state) ? codeContextAt(state) : undefined
    if (!code || code.inline) return false
    runInCodeBlock(view, code, command, nearby)
    return true
  }

export const codeBlockKeymap: Extension = Prec.high(
  keymap.of(
    defaultKeymap.flatMap(binding => {
      const nearby = lineCommands.get(binding.run)
      const command = nearby ?? syntaxCommands.get(binding.run)
      return command ? {...binding, run: withinBlock(command, nearby !== undefined)} : []
    }),
  ),
)
