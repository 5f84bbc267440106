/*
 * Listens on the window from the press on, so a drag goes on outside the element; a new start, an
 * ending event or unmounting stops it through the same `stop`.
 */
import {onBeforeUnmount} from "vue"

const endings = ["pointerup", "pointercancel", "blur"]

/** Follows the one pointer that begins a drag, until it lets go or the window loses the focus. */
export function usePointerDrag() {
  let stop: (() => void) | undefined

  function start(down: PointerEvent, onMove: (event: PointerEvent) => void, onEnd?: () => void) {
    stop?.()
    const isSame = (event: Event) =>
      event.type === "blur" || (event as PointerEvent).pointerId === down.pointerId
    const move = (event: PointerEvent) => {
      if (isSame(event)) onMove(event)
    }
    const end = (event: Event) => {
      if (isSame(event)) stop?.()
    }
    stop = () => {
      // Cleared before `onEnd` runs, so that a drag started from there isn't lost or stopped
      // twice.
      stop = undefined
      removeEventListener("pointermove", move)
      for (const ending of endings) removeEventListener(ending, end)
      onEnd?.()
    }
    addEventListener("pointermove", move)
    for (const ending of endings) addEventListener(ending, end)
    // The press itself counts as the first move.
    onMove(down)
  }

  onBeforeUnmount(() => stop?.())
  return start
}
