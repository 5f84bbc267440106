// An editor beside the Markdown that it holds, with "|" for the caret.
import {forceParsing} from "@codemirror/language"
import {createQzEditor} from "../../editor/api"

const source = document.querySelector<HTMLElement>("#source")!
const editor = createQzEditor({
  element: document.querySelector<HTMLElement>("#editor")!,
  onInsertImage: async ({name}) => ({src: `pictures/${name}`}),
})

/** The text, with "|" where the caret is, or around the selection. */
function markedText() {
  const {doc, selection} = editor.view.state
  const {from, to, empty} = selection.main
  const text = doc.toString()
  return `${text.slice(0, from)}|${empty ? "" : `${text.slice(from, to)}|`}${text.slice(to)}`
}

/**
 * Shows a text, with the caret at "|" or the selection between two of them. It is parsed to its end, however busy the
 * machine: keys wait only so long for that.
 */
function setMarkedText(marked: string) {
  const parts = marked.split("|")
  editor.setContent(parts.join(""))
  const anchor = parts[0]!.length
  editor.view.dispatch({selection: {anchor, head: parts.length > 2 ? anchor + parts[1]!.length : anchor}})
  forceParsing(editor.view, editor.view.state.doc.length, 30_000)
  editor.focus()
}

function showSource() {
  const text = markedText()
  if (source.textContent !== text) source.textContent = text
}
document.addEventListener("selectionchange", showSource)
editor.focus()

declare global {
  interface Window {
    editor: typeof editor
    markedText: typeof markedText
    setMarkedText: typeof setMarkedText
  }
}
Object.assign(window, {editor, markedText, setMarkedText})
