/*
 * Listens for keydown on the document and ends zen mode when a second Escape follows the first
 * within the limit, with no other key between.
 */
import {useEventListener} from "@vueuse/core"
import {useLayoutStore} from "../../stores"

/** Two presses of Escape within this time leave zen mode, in milliseconds. */
const DOUBLE_PRESS = 600

export function useZenMode() {
  const layout = useLayoutStore()
  let firstPress: number | undefined

  function press(event: KeyboardEvent) {
    // A held key repeats, and its repeats must not count as a second press.
    if (!layout.zenMode || event.isComposing || event.repeat) return
    if (event.key !== "Escape") {
      firstPress = undefined
      return
    }
    const now = performance.now()
    if (firstPress !== undefined && now - firstPress < DOUBLE_PRESS) {
      event.preventDefault()
      layout.zenMode = false
      firstPress = undefined
    } else firstPress = now
  }

  useEventListener(document, "keydown", press)
}
