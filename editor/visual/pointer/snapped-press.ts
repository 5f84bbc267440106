import {EditorSelection, type Text} from "@codemirror/state"
import {EditorView, type MouseSelectionStyle} from "@codemirror/view"
import {visualModeFacet, wordAt} from "../../syntax"
import {isFar, type Point, pointOf, snapPress} from "./snapping"

const hasModifier = ({shiftKey, ctrlKey, metaKey, altKey}: MouseEvent) =>
  shiftKey || ctrlKey || metaKey || altKey

/** A position, and on which side of it the pointer is. */
interface Place {
  pos: number
  assoc: -1 | 1
}

const placeAt = (view: EditorView, point: Point): Place => view.posAndSideAtCoords(point, false)

/** Where a text was pressed before its marks came to be seen, which may have moved it. */
const firstPress = new WeakMap<EditorView, {doc: Text; point: Point; place: Place}>()

/** The place that the first of two clicks hit, unless that went to something else than the text. */
function pressedFirst(view: EditorView, press: MouseEvent): Place | undefined {
  const first = firstPress.get(view)
  return first?.doc === view.state.doc && !isFar(first.point, press) ? first.place : undefined
}

const wordOf = ({state}: EditorView, {pos, assoc}: Place) =>
  wordAt(state, pos, assoc) ?? EditorSelection.cursor(pos)

/** Two clicks select the word that the first one hit, and a drag that follows whole words. */
function wordSelection(view: EditorView, press: MouseEvent): MouseSelectionStyle {
  const pressed = pointOf(press)
  const start = {...(pressedFirst(view, press) ?? placeAt(view, pressed))}
  return {
    update({changes}) {
      start.pos = changes.mapPos(start.pos)
    },
    get(event) {
      const word = wordOf(view, start)
      if (!isFar(pressed, event)) return EditorSelection.create([word])
      const end = wordOf(view, placeAt(view, pointOf(event)))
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
    firstPress.set(view, {doc: state.doc, point: pressed, place: placeAt(view, pressed)})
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

/** Two clicks on a word where marks show, as in code and in the source. */
export const wordPress = EditorView.mouseSelectionStyle.of((view, press) => {
  if (press.detail !== 2 || press.button !== 0 || hasModifier(press)) return null
  const {pos, assoc} = placeAt(view, pointOf(press))
  return wordAt(view.state, pos, assoc) && wordSelection(view, press)
})
