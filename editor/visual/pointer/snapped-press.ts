import {EditorSelection} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {visualModeFacet} from "../../syntax"
import {isFar, pointOf, snapPress} from "./snapping"

const hasModifier = ({shiftKey, ctrlKey, metaKey, altKey}: MouseEvent) =>
  shiftKey || ctrlKey || metaKey || altKey

/** Clicks beside formatted text put the caret outside of its marks; a drag that begins there selects from there. */
export const snappedPress = EditorView.mouseSelectionStyle.of((view, press) => {
  const {state} = view
  const isOff = state.readOnly || !state.facet(visualModeFacet)
  if (isOff || press.detail > 2 || press.button !== 0 || hasModifier(press)) return null
  const pressed = pointOf(press)
  const snapped = snapPress(view, press.target as Element, pressed)
  if (snapped === undefined) return null
  // Clicking on at a line's end means the caret there, not the last word.
  const {main} = state.selection
  const isRepeated = main.empty && main.head === snapped && snapped === state.doc.lineAt(snapped).to
  if (press.detail === 2 && !isRepeated) return null
  let anchor = snapped
  return {
    update({changes}) {
      anchor = changes.mapPos(anchor)
    },
    get(event) {
      const head = isFar(pressed, event) ? view.posAtCoords(pointOf(event), false) : anchor
      return EditorSelection.single(anchor, head)
    },
  }
})
