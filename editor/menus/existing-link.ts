import type {EditorState} from "@codemirror/state"
import {arranged} from "../commands/replace/arranged"
import type {InsertionTarget} from "../context"
import {enclosing} from "../syntax"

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

/** The link with an address of its own that holds the selection. */
export function existingLink({view, acceptsResults}: InsertionTarget): ExistingLink | undefined {
  const {state} = view
  const link = acceptsResults ? linkAround(state) : undefined
  const url = link?.getChild("URL")
  const [opening, closing, , end] = link?.getChildren("LinkMark") ?? []
  if (!link || !url || !end) return
  const {from, to} = link
  const source = state.sliceDoc(from, to)
  return {
    text: state.sliceDoc(opening!.to, closing!.from).replace(/\\([\\[\]|])/g, "$1"),
    address: state.sliceDoc(url.from, url.to).replace(/^<(.*)>$/, "$1"),
    rest: state.sliceDoc(url.to, end.from),
    isValid: () => view.state.sliceDoc(from, to) === source,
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
