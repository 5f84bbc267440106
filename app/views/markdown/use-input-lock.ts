import {useEventListener} from "@vueuse/core"
import {onMounted, type Ref, watch} from "vue"

/**
 * Keeps the keyboard out of an element for a while; the pointer needs something that lies over it. The attribute
 * `inert` would do both, but the browser then styles all text below it anew, twice for each note that is opened.
 */
export function useInputLock(element: Ref<HTMLElement | null>, isLocked: () => boolean) {
  function release() {
    const {activeElement} = document
    if (isLocked() && activeElement instanceof HTMLElement && element.value?.contains(activeElement))
      activeElement.blur()
  }
  function lock() {
    element.value?.setAttribute("aria-busy", String(isLocked()))
    release()
  }
  watch(isLocked, lock, {flush: "sync"})
  onMounted(lock)
  useEventListener(element, "focusin", release)
}
