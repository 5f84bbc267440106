import type {EditorView} from "@codemirror/view"
import {holdInPlace} from "../live-blocks/scroll-anchor"
import {foldAt, unfoldEffect} from "./fold-state"

/** Shows what is folded at a position, while what stands for it, or its heading, keeps its place on the screen. */
export function unfold(view: EditorView, position: number) {
  const fold = foldAt(view.state, position)
  if (!fold) return
  const {from, heading} = fold
  view.dispatch({effects: [unfoldEffect.of(from), holdInPlace(view, heading ? from - 1 : from)]})
}
