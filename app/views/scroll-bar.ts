import "./scroll-bar.css"
import {useEventListener} from "@vueuse/core"
import type {Ref} from "vue"

/** Pixels at the right edge of a text that belong to its scroll bar, which shows a part of them. */
const WIDTH = 20

/** Makes the scroll bar of a text stand out when the pointer comes near it. */
export function useScrollBarZone(area: Readonly<Ref<HTMLElement | null>>) {
  let hot: Element | undefined
  function heat(scroller?: Element) {
    if (scroller === hot) return
    hot?.classList.remove("editor-scrollbar-hot")
    scroller?.classList.add("editor-scrollbar-hot")
    hot = scroller
  }
  useEventListener(area, "pointermove", ({target, clientX}) => {
    // Nothing in a text lies above its scroll bar.
    const isNear =
      target instanceof Element &&
      target.matches(".cm-scroller") &&
      clientX >= target.getBoundingClientRect().right - WIDTH
    heat(isNear ? target : undefined)
  })
  useEventListener(area, "pointerleave", () => heat())
}
