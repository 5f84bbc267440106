// Going to places in the text.
import {EditorView} from "@codemirror/view"
import {parseWikiDocument, resolveWikiAnchor} from "../markdown"
import {codeContextAt, refreshVisualEffect, setSourceRange} from "../syntax"
import {holdInPlace} from "../visual"

export function isPlace({state}: EditorView, ...positions: number[]): boolean {
  const {length} = state.doc
  return positions.every(position => Number.isInteger(position) && position >= 0 && position <= length)
}

export function jumpTo(view: EditorView, position: number) {
  if (!isPlace(view, position)) return
  view.dispatch({
    selection: {anchor: position},
    effects: EditorView.scrollIntoView(position, {y: "start", yMargin: 12}),
  })
  view.focus()
}

/** @param target a heading or block, as a link names it */
export function jumpToAnchor(view: EditorView, target: string): boolean {
  const {status, from} = resolveWikiAnchor(parseWikiDocument(view.state.doc.toString()), target, true)
  if (status === "unresolved") return false
  jumpTo(view, from)
  return true
}

export function select(view: EditorView, {anchor, head}: {anchor: number; head: number}): boolean {
  if (!isPlace(view, anchor, head)) return false
  view.dispatch({selection: {anchor, head}})
  return true
}

/** Shows a rendered block as source and puts the caret in it, where the user points. */
export function openSource(view: EditorView, from: number, to: number) {
  const code = codeContextAt(view.state, from)
  const isWhole = code?.fenced && code.node.from === from && code.node.to === to
  view.dispatch({
    selection: {anchor: isWhole ? code.from : from},
    effects: [setSourceRange.of({from, to}), refreshVisualEffect.of(), holdInPlace(view, from)],
  })
  view.focus()
}

/** Shows what stands there as source, selected and in the middle of the window. */
export function selectSource(view: EditorView, from: number, to: number): boolean {
  if (!isPlace(view, from, to) || from > to) return false
  view.dispatch({
    selection: {anchor: from, head: to},
    effects: [
      setSourceRange.of({from, to}),
      refreshVisualEffect.of(),
      EditorView.scrollIntoView(from, {y: "center"}),
    ],
  })
  view.focus()
  return true
}
