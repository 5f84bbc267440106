import type {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {findHtmlElementEnd} from "../../markdown/html-tags"
import {enclosing} from "../nodes"

/** Whether a text has a closing tag for each opening one of a name. */
function isClosed(text: string, name: string) {
  const count = (pattern: string) => text.match(new RegExp(pattern, "gi"))?.length ?? 0
  return count(`</${name}>`) >= count(`<${name}(?=[\\s>])`)
}

/** Whether HTML ends with a tag behind which nothing goes on, and the element that it begins with has ended too. */
export function isWholeElement(html: string) {
  const source = html.trim()
  const name = /^<\/?([a-z][\w-]*)/i.exec(source)?.[1]
  if (!name) return false
  const endsElement = /<\/[a-z][\w-]*\s*>$/i.test(source) && isClosed(source, name)
  return endsElement || findHtmlElementEnd(source, 0) === source.length
}

/** The text in which a tag at a position is closed, unless blank lines stand in between. */
function textAround(state: EditorState, position: number) {
  const block = enclosing(state, position, -1, "HTMLBlock", "Paragraph", "Task")
  return block ? state.sliceDoc(block.from, block.to) : state.doc.lineAt(position).text
}

/** How many blank lines may stand above a closing tag that is moved up, in characters. */
const reach = 100

/**
 * An opening tag brings its closing one along. Who types that one too writes it in place of the first: nothing completes
 * it behind "</".
 */
export const typeOverClosingTag = EditorView.inputHandler.of((view, from, to, text, insert) => {
  const {state} = view
  if (from !== to || view.composing || state.readOnly) return false
  if (text === "/" && state.sliceDoc(from - 1, from) === "<") {
    view.dispatch(insert())
    return true
  }
  if (text !== ">") return false
  const line = state.doc.lineAt(from)
  const [typed, name] = /<\/([a-z][\w-]*)$/i.exec(line.text.slice(0, from - line.from)) ?? []
  if (!typed || !name) return false
  const next = state.sliceDoc(from, from + reach + typed.length + 1)
  const [ready, blank = ""] = new RegExp(`^(\\s*)${typed}>`, "i").exec(next) ?? []
  // Such as that of <details>, whose text stands between blank lines.
  const isBelow = blank.includes("\n") && line.text.trim() === typed
  if (!ready || (blank && !isBelow)) return false
  if (!isClosed(isBelow ? state.doc.toString() : textAround(state, from), name)) return false
  const changes = [{from, to: from + ready.length, insert: ">"}]
  // The one below is indented as its opening tag is.
  const indentation = blank.slice(blank.lastIndexOf("\n") + 1)
  const typedFrom = from - typed.length
  if (isBelow) changes.unshift({from: line.from, to: typedFrom, insert: indentation})
  const caret = isBelow ? line.from + indentation.length + typed.length : from
  view.dispatch({
    changes,
    selection: {anchor: caret + 1},
    scrollIntoView: true,
    userEvent: "input.type",
  })
  return true
})
