import type {StateEffect} from "@codemirror/state"
import {type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import {isDragging, setDragging, visualModeFacet} from "../../syntax"
import {holdLine} from "../live-blocks/scroll-anchor"
import {expandToInlineNode} from "./inline-constructs"
import {isFar, type Point, pointOf} from "./snapping"

/**
 * While the pointer is pressed nothing may move under it: decorations are built anew after its release. A selection that
 * was dragged over a whole word then takes the word's marks along.
 */
class PointerPress implements PluginValue {
  private readonly stop = new AbortController()
  /** Where the pointer was pressed, until it moves away. */
  private pressed?: Point

  constructor(private readonly view: EditorView) {
    const {signal} = this.stop
    const window = view.dom.ownerDocument.defaultView!
    view.contentDOM.addEventListener("pointerdown", event => this.press(event), {capture: true, signal})
    window.addEventListener("pointermove", event => this.move(event), {signal})
    // The framework selects at the release of the mouse. Widgets may have kept that event from happening.
    window.addEventListener("mouseup", () => this.release(), {signal})
    for (const type of ["pointerup", "pointercancel", "blur"])
      window.addEventListener(type, () => setTimeout(() => this.release()), {signal})
  }

  private press(event: PointerEvent) {
    const target = event.target as Element
    if (event.button !== 0 || target.closest("button, input, textarea, [data-qz-editor-ui]")) return
    this.pressed = pointOf(event)
    this.view.dispatch({effects: setDragging.of(true)})
  }

  private move(event: PointerEvent) {
    if (this.pressed && isFar(this.pressed, event)) this.pressed = undefined
  }

  private release() {
    const {view, stop} = this
    const {state} = view
    if (stop.signal.aborted || !isDragging(state)) return
    const {main, ranges} = state.selection
    const isDragged = !this.pressed && !main.empty && ranges.length === 1 && state.facet(visualModeFacet)
    const selection = isDragged ? expandToInlineNode(state, main.anchor, main.head) : main
    const isSame = selection.anchor === main.anchor && selection.head === main.head
    view.dispatch({
      selection: isSame ? undefined : selection,
      effects: [setDragging.of(false), ...this.holdPressed()],
      userEvent: isSame ? undefined : "select.pointer",
    })
  }

  /** What was clicked stays under the pointer when something above it closes, such as a diagram's source. */
  private holdPressed(): StateEffect<unknown>[] {
    const {view, pressed} = this
    this.pressed = undefined
    // At its start, the page can't follow.
    if (!pressed || view.scrollDOM.scrollTop < 1) return []
    return [holdLine(view, view.lineBlockAtHeight(pressed.y - view.documentTop).from)]
  }

  destroy() {
    this.stop.abort()
  }
}

export const pointerPress = ViewPlugin.fromClass(PointerPress)
