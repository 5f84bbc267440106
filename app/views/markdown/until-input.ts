/** What the user does to go somewhere by themselves. */
const ways = ["wheel", "touchstart", "keydown", "pointerdown"] as const

/**
 * Aborts with the user's next input in an area, which ends what scrolls there by itself. To be aborted at the end of
 * that, too.
 */
export function abortedByInput(area: EventTarget): AbortController {
  const controller = new AbortController()
  const {signal} = controller
  for (const type of ways)
    area.addEventListener(type, () => controller.abort(), {capture: true, passive: true, signal})
  return controller
}
