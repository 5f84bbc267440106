import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {arranged} from "../commands/replace/arranged"
import type {InsertionTarget} from "../context"
import {enclosing} from "../syntax"
import {focusedTable, MarkdownInput} from "../visual"

/** A link that the user is in, as a dialog shows and changes it. */
interface ExistingLink {
  text: string
  address: string
  /** What stands behind the address: a title, if any. */
  rest: string
  /** Whether it still stands where it did. */
  isValid(): boolean
  replace(markdown: string): void
}

/** The link that holds the selection. A caret at its edge is beside it. */
function linkAround(state: EditorState) {
  const {from, to, empty} = state.selection.main
  const link = enclosing(state, from, 1, "Link")
  return link && to <= link.to && !(empty && from === link.from) ? link : undefined
}

/** Where the user writes Markdown: in the text, or in the open cell of a table. */
function writtenText(view: EditorView): EditorView | undefined {
  const table = focusedTable(view)
  const input = table?.open?.input
  return input instanceof MarkdownInput ? input.view : table ? undefined : view
}

/** The link with an address of its own that holds the selection. */
export function existingLink(editor: InsertionTarget): ExistingLink | undefined {
  const view = editor.acceptsResults ? writtenText(editor.view) : undefined
  if (!view) return
  const {state} = view
  const link = linkAround(state)
  const url = link?.getChild("URL")
  const [opening, closing, , end] = link?.getChildren("LinkMark") ?? []
  if (!link || !url || !end) return
  const {from, to} = link
  const source = state.sliceDoc(from, to)
  return {
    text: state.sliceDoc(opening!.to, closing!.from).replace(/\\([\\[\]|])/g, "$1"),
    address: state.sliceDoc(url.from, url.to).replace(/^<(.*)>$/, "$1"),
    rest: state.sliceDoc(url.to, end.from),
    isValid: () => view.dom.isConnected && view.state.sliceDoc(from, to) === source,
    replace: insert =>
      view.dispatch({
        changes: {from, to, insert},
        selection: {anchor: from + insert.length},
        annotations: arranged.of(true),
        scrollIntoView: true,
        userEvent: "input",
      }),
  }
}
