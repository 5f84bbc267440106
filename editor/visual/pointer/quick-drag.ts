import {EditorView} from "@codemirror/view"
import {pointOf} from "./snapping"

/** How many pixels the framework waits for a drag before it selects anew. */
const patience = 10

/**
 * Selected text that is dragged away quickly goes alone. The browser begins a drag only after the move that is far enough
 * for one: when that is a long one, the framework would have selected other text by then.
 */
export const quickDrag = EditorView.domEventObservers({
  mousedown(press, view) {
    const {from, to, empty} = view.state.selection.main
    const pressed = empty ? null : view.posAtCoords(pointOf(press))
    if (pressed === null || pressed < from || pressed > to) return
    const waiting = new AbortController()
    const wait = (move: MouseEvent) => {
      const distance = Math.max(
        Math.abs(move.clientX - press.clientX),
        Math.abs(move.clientY - press.clientY),
      )
      if (move.buttons && distance < patience) return
      waiting.abort()
      if (move.buttons) move.stopPropagation()
    }
    const options = {capture: true, signal: waiting.signal}
    view.dom.ownerDocument.defaultView!.addEventListener("mousemove", wait, options)
  },
})
