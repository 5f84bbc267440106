import type {EditorState, Extension} from "@codemirror/state"
import {EditorView, type KeyBinding} from "@codemirror/view"
import {isCommandEnabled, type SyntaxOptions} from "../../markdown"
import {
  getMarkdownShortcutBindings,
  normalizeHotkey,
  type ShortcutOverrides,
  shortcutFromKeyEvent,
} from "../../shortcuts"
import {codeContextAt, enclosing, isLocked} from "../../syntax"
import {isMacPlatform} from "../../visual"
import {isCompleting} from "../choosing"
import {withParsedText} from "../keys/parsed-text"
import {createFormatCommand} from "."

/** Whether the selection is in code or front matter, where no text is formatted. One that reaches out of code isn't. */
function isInCode(state: EditorState) {
  if (enclosing(state, state.selection.main.head, -1, "FrontMatter")) return true
  const code = codeContextAt(state)
  const {from, to} = state.selection.main
  return code !== undefined && from >= code.node.from && to <= code.node.to
}

/** Keys with which the user chooses a completion while the list is open. */
const completionKey = /^(?:Enter|Escape|Arrow|Home|End|Page)/

/** The keys of the formatting commands. `run` runs a command by its id; by default on the view's text. */
export function formatShortcutKeymap(
  overrides: ShortcutOverrides,
  syntaxOptions: SyntaxOptions,
  run?: (id: string) => boolean,
): KeyBinding[] {
  return Object.entries(getMarkdownShortcutBindings(overrides))
    .filter(([id]) => isCommandEnabled(syntaxOptions, id))
    .map(([id, key]) => ({
      key,
      run: withParsedText(view => {
        const isChoosing = completionKey.test(key) && isCompleting(view.state)
        if (isLocked(view.state) || isChoosing || isInCode(view.state)) return false
        return run ? run(id) : createFormatCommand(id)(view)
      }),
    }))
}

/**
 * Runs the keys that Shift makes a sign of. A keymap would look for the sign first, and take Ctrl+Shift+7 for Ctrl+/
 * on a German keyboard.
 */
export const shiftedSignKeys = (bindings: readonly KeyBinding[]): Extension =>
  EditorView.domEventHandlers({
    keydown(event, view) {
      const pressed =
        event.shiftKey && !/\p{L}/u.test(event.key) && shortcutFromKeyEvent(event, isMacPlatform)
      if (!pressed) return false
      const binding = bindings.find(({key = ""}) => normalizeHotkey(key) === normalizeHotkey(pressed))
      return binding?.run?.(view) ?? false
    },
  })

/** Keeps the formatting keys from doing something else inside code. */
export const codeShortcutGuard = (overrides: ShortcutOverrides): KeyBinding[] =>
  Object.values(getMarkdownShortcutBindings(overrides)).map(key => ({
    key,
    run: view => !isLocked(view.state) && isInCode(view.state),
  }))
