import {onBeforeUnmount} from "vue"

const endings = ["pointerup", "pointercancel", "blur"]

/**
 * Follows the one pointer that begins a drag, until it lets go or the window loses the focus. Meanwhile the pointer
 * looks the same everywhere, and nothing else reacts to it.
 */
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
    const {classList, style} = document.body
    stop = () => {
      stop = undefined
      removeEventListener("pointermove", move)
      for (const ending of endings) removeEventListener(ending, end)
      classList.remove("wb-dragging")
      style.cursor = ""
      onEnd?.()
    }
    style.cursor = getComputedStyle(down.currentTarget as Element).cursor
    classList.add("wb-dragging")
    addEventListener("pointermove", move)
    for (const ending of endings) addEventListener(ending, end)
    onMove(down)
  }

  onBeforeUnmount(() => stop?.())
  return start
}
