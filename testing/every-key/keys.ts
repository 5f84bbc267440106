// The keys that the editor binds, and what they run.
import {type EditorState, Prec} from "@codemirror/state"
import {type Command, keymap} from "@codemirror/view"
import {
  codeShortcutGuard,
  createFormatCommand,
  formatShortcutKeymap,
  frameworkMoves,
  ruleEditing,
} from "../../editor/commands"
import {inputFilters} from "../../editor/commands/filters"
import {editingKeymap} from "../../editor/commands/keys/editing-keys"
import {stateOf} from "../../editor/commands/testing"
import {normalizeSyntaxOptions} from "../../editor/markdown"
import {normalizeHotkey} from "../../editor/shortcuts"
import {codeContextAt} from "../../editor/syntax"
import {randomBy} from "../random"
import {edits} from "../writing/edits"
import type {System} from "./effects"
import {standInFor} from "./stand-in"

/** What menus offer besides for text, by the names that stand for keys here. */
const menuCommands: Readonly<Record<string, string>> = {
  strike: "inline.strike",
  highlight: "inline.highlight",
  code: "inline.code",
  sub: "inline.sub",
  sup: "inline.sup",
  math: "inline.math",
  rule: "block.hr",
  contents: "block.toc",
  drawing: "drawing-mermaid",
}

/** An empty text with the editor's keys, in their order there. */
export const emptyState = stateOf("", [
  inputFilters,
  ruleEditing,
  Prec.highest(keymap.of(formatShortcutKeymap({}, normalizeSyntaxOptions()))),
  keymap.of(codeShortcutGuard({})),
  keymap.of(frameworkMoves),
  editingKeymap,
])

export type Press = (state: EditorState) => EditorState

const pressing =
  (commands: readonly Command[]): Press =>
  state => {
    const view = standInFor(state)
    commands.some(run => run(view))
    return view.state
  }

/** All keys of a system by their names. */
export function keysOf(system: System): Map<string, Press> {
  const commands = new Map<string, Command[]>()
  const add = (name: string, run?: Command) => {
    const key = normalizeHotkey(name)
    if (run) commands.set(key, [...(commands.get(key) ?? []), run])
  }
  for (const binding of emptyState.facet(keymap).flat()) {
    const name = binding[system] ?? binding.key
    if (!name) continue
    add(name, binding.run)
    add(`Shift-${name}`, binding.shift)
  }
  for (const [name, id] of Object.entries(menuCommands))
    add(name, view => codeContextAt(view.state) === undefined && createFormatCommand(id)(view))
  const keys = [...commands].map(([name, run]) => [name, pressing(run)] as const)
  return new Map([...keys, ["cut", state => edits.cut!.run(state, "", randomBy(0))]])
}
