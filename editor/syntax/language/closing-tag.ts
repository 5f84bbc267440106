import type {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {enclosing} from "../nodes"

/** Whether the elements of a name around a position are closed already. */
function isClosed(state: EditorState, position: number, name: string) {
  const block = enclosing(state, position, -1, "HTMLBlock", "Paragraph", "Task")
  const text = block ? state.sliceDoc(block.from, block.to) : state.doc.lineAt(position).text
  const count = (pattern: string) => text.match(new RegExp(pattern, "gi"))?.length ?? 0
  return count(`</${name}>`) >= count(`<${name}(?=[\\s>])`)
}

/** An opening tag brings its closing one along. Who types that one too writes it in place of the first. */
export const typeOverClosingTag = EditorView.inputHandler.of((view, from, to, text) => {
  const {state} = view
  if (text !== ">" || from !== to || view.composing || state.readOnly) return false
  const line = state.doc.lineAt(from)
  const [typed, name] = /<\/([a-z][\w-]*)$/i.exec(line.text.slice(0, from - line.from)) ?? []
  if (!typed || !name) return false
  const end = from + typed.length + 1
  if (state.sliceDoc(from, end).toLowerCase() !== `${typed}>`.toLowerCase() || !isClosed(state, from, name))
    return false
  view.dispatch({
    changes: {from, to: end, insert: ">"},
    selection: {anchor: from + 1},
    scrollIntoView: true,
    userEvent: "input.type",
  })
  return true
})
