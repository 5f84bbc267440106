import type {EditorContext, NestedEditor} from "../context"
import type {EditorOutlineNode} from "./outline"

export type OutlineListener = (outline: EditorOutlineNode, editor: EditorContext) => void

/** What all editors of a page share, so that the window can reach the one that the user sees. */
export const editorRegistry = {
  outlineListeners: new Set<OutlineListener>(),
  lastFocused: undefined as EditorContext | undefined,
  byRoot: new WeakMap<Element, NestedEditor>(),
}

/** The value of `data-qz-editor` on a Markdown editor's root. */
export const editorMarker = "markdown"

const visibleEditors = `[data-qz-editor="${editorMarker}"]:not([data-qz-standalone])`

function isVisible(element: Element) {
  const {width, height} = element.getBoundingClientRect()
  return width > 0 && height > 0
}

/** The root of the editor that the user sees: the one used last, or else the first in the page. */
export function findVisibleRoot(): Element | undefined {
  const last = editorRegistry.lastFocused?.view.dom
  if (last && isVisible(last)) return last
  return firstVisibleRoot()
}

export const firstVisibleRoot = () => [...document.querySelectorAll(visibleEditors)].find(isVisible)
