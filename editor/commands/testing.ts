import {history} from "@codemirror/commands"
import {ensureSyntaxTree} from "@codemirror/language"
import {EditorSelection, EditorState, type Extension, type StateCommand} from "@codemirror/state"
import {expect} from "vitest"
import {normalizeSyntaxOptions} from "../markdown"
import {
  draftFenceField,
  hardBreakHistory,
  hardBreaksField,
  markdownLanguage,
  syntaxOptionsFacet,
  visualModeFacet,
} from "../syntax"

const syntaxOptions = normalizeSyntaxOptions()
const language = markdownLanguage(syntaxOptions)

const editing: Extension = [
  draftFenceField,
  hardBreaksField,
  hardBreakHistory,
  history(),
  syntaxOptionsFacet.of(syntaxOptions),
  language,
]

/** The same state with its syntax tree read to the end. */
export function parsed(state: EditorState): EditorState {
  ensureSyntaxTree(state, state.doc.length, 10_000)
  return state.update({}).state
}

/** A state from a text in which "|" is the caret, or two of them the ends of the selection. */
export function stateOf(marked: string, extensions: Extension = [], visual = true): EditorState {
  const [before, ...rest] = marked.split("|") as [string, ...string[]]
  const anchor = before.length
  const head = rest.length > 1 ? anchor + rest[0]!.length : anchor
  const selection = EditorSelection.single(anchor, head)
  return parsed(
    EditorState.create({
      doc: before + rest.join(""),
      selection,
      extensions: [extensions, editing, visualModeFacet.of(visual)],
    }),
  )
}

/** The reverse of `stateOf`. */
export function markedText({doc, selection}: EditorState): string {
  const {from, to, empty} = selection.main
  const text = doc.toString()
  const selected = empty ? "" : `${text.slice(from, to)}|`
  return `${text.slice(0, from)}|${selected}${text.slice(to)}`
}

/** Runs a command; nothing when it leaves the request to others. */
export function run(command: StateCommand, state: EditorState): EditorState | undefined {
  let result = state
  const handled = command({
    state,
    dispatch(transaction) {
      result = transaction.state
    },
  })
  return handled ? parsed(result) : undefined
}

/** Expects that a command makes one marked text of another; null: that it leaves the request to others. */
export function check(command: StateCommand, before: string, after: string | null, visual = true) {
  const result = run(command, stateOf(before, [], visual))
  expect(result ? markedText(result) : null).toBe(after)
}
