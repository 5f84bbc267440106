import {type EditorView, ViewPlugin} from "@codemirror/view"
import type {LinkSource} from "../context"
import {readReferenceAttributes, routeReferenceOpen} from "../references"
import {enclosing} from "../syntax"

/** Where a click that no pointer made puts the caret: into the link, so that its source shows. */
function caretIn({state}: EditorView, position: number) {
  const link = enclosing(state, position, 1, "Link")
  return link ? Math.min(Math.max(position, link.from + 1), link.to - 1) : position
}

function onClick(editor: LinkSource, view: EditorView, event: MouseEvent) {
  const target = event.target as Element
  const link = target.closest("a[href], [data-href]")
  const address = link?.getAttribute("href") || link?.getAttribute("data-href")
  const tools = target.closest("[data-qz-editor-ui]")
  if (!link || !address || (tools && view.dom.contains(tools))) return
  // The page itself goes nowhere.
  event.preventDefault()
  if (event.ctrlKey || event.metaKey || editor.isReadOnly()) {
    event.stopPropagation()
    const reference = readReferenceAttributes(link)
    if (reference) routeReferenceOpen(editor, reference)
  } else if (!event.isTrusted && !target.closest("[data-qz-table], .qz-rendered-block")) {
    const position = view.posAtDOM(link)
    view.dispatch({selection: {anchor: caretIn(view, position)}, userEvent: "select"})
    view.focus()
  }
}

/** Ctrl and a click, or a click alone where nothing can be edited, follow a link. */
export const linkClicks = (editor: LinkSource) =>
  ViewPlugin.define(view => {
    const listener = (event: MouseEvent) => onClick(editor, view, event)
    view.dom.addEventListener("click", listener, true)
    return {destroy: () => view.dom.removeEventListener("click", listener, true)}
  })
