import {EditorSelection, type EditorState, type Text} from "@codemirror/state"
import {EditorView, type MouseSelectionStyle} from "@codemirror/view"
import {visualModeFacet} from "../../syntax"
import {isFar, type Point, pointOf, snapPress} from "./snapping"

const hasModifier = ({shiftKey, ctrlKey, metaKey, altKey}: MouseEvent) =>
  shiftKey || ctrlKey || metaKey || altKey

/** Where a text was pressed before its marks came to be seen, which may have moved it. */
const firstPress = new WeakMap<EditorView, {doc: Text; point: Point; position: number}>()

/** The position that the first of two clicks hit, unless that went to something else than the text. */
function pressedFirst(view: EditorView, press: MouseEvent): number | undefined {
  const first = firstPress.get(view)
  return first?.doc === view.state.doc && !isFar(first.point, press) ? first.position : undefined
}

const wordAt = (state: EditorState, position: number) =>
  state.wordAt(position) ?? EditorSelection.cursor(position)

/** Two clicks select the word that the first one hit, and a drag that follows whole words. */
function wordSelection(view: EditorView, press: MouseEvent): MouseSelectionStyle {
  const pressed = pointOf(press)
  let start = pressedFirst(view, press) ?? view.posAtCoords(pressed, false)
  return {
    update({changes}) {
      start = changes.mapPos(start)
    },
    get(event) {
      const word = wordAt(view.state, start)
      if (!isFar(pressed, event)) return EditorSelection.create([word])
      const end = wordAt(view.state, view.posAtCoords(pointOf(event), false))
      return end.from < word.from
        ? EditorSelection.single(word.to, end.from)
        : EditorSelection.single(word.from, Math.max(word.to, end.to))
    },
  }
}

/** Clicks beside formatted text put the caret outside of its marks; a drag that begins there selects from there. */
export const snappedPress = EditorView.mouseSelectionStyle.of((view, press) => {
  const {state} = view
  if (!state.facet(visualModeFacet) || press.detail > 2 || press.button !== 0 || hasModifier(press))
    return null
  const pressed = pointOf(press)
  if (press.detail === 1)
    firstPress.set(view, {doc: state.doc, point: pressed, position: view.posAtCoords(pressed, false)})
  const snapped = state.readOnly ? undefined : snapPress(view, press.target as Element, pressed)
  // Clicking on at a line's end means the caret there, not the last word.
  const {main} = state.selection
  const isRepeated = main.empty && main.head === snapped && snapped === state.doc.lineAt(snapped).to
  if (press.detail === 2 && !isRepeated) return wordSelection(view, press)
  if (snapped === undefined) return null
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
