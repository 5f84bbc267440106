import {EditorSelection} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {clampCaretToContent, visualModeFacet} from "../../syntax"

/**
 * Three clicks select the text of a line, and a drag that follows whole lines. The framework would take in the hidden
 * marker before it and the break behind it: typing would then put the next paragraph into the item before.
 */
export const lineSelection = EditorView.mouseSelectionStyle.of((view, press) => {
  if (press.detail !== 3 || press.button !== 0 || !view.state.facet(visualModeFacet)) return null
  const lineAt = (event: MouseEvent) =>
    view.state.doc.lineAt(view.posAtCoords({x: event.clientX, y: event.clientY}, false))
  let start = lineAt(press).from
  return {
    update({changes}) {
      start = changes.mapPos(start)
    },
    get(event, extend) {
      const {doc, selection} = view.state
      const here = lineAt(event)
      const pressed = doc.lineAt(start)
      const [first, last] = here.from < pressed.from ? [here, pressed] : [pressed, here]
      const from = Math.min(clampCaretToContent(view.state, first.from, -1), last.to)
      if (extend) return EditorSelection.single(selection.main.anchor, last.to)
      return here === first && here !== last
        ? EditorSelection.single(last.to, from)
        : EditorSelection.single(from, last.to)
    },
  }
})
