const PAUSE_MS = 1000

let lastKeyAt = Number.NEGATIVE_INFINITY

/** Notes when the user presses keys, from now on. */
export function watchTyping() {
  addEventListener("keydown", () => (lastKeyAt = performance.now()), {capture: true})
}

/**
 * Resolves when the last key is a second old. Whatever takes the keyboard or covers the text unasked waits for
 * this, so that no half-written sentence ends elsewhere.
 */
export async function untilTypingPauses(signal?: AbortSignal): Promise<void> {
  for (;;) {
    signal?.throwIfAborted()
    const left = lastKeyAt + PAUSE_MS - performance.now()
    if (left <= 0) return
    await new Promise(resolve => setTimeout(resolve, left))
  }
}
