const PAUSE_MS = 1000

let lastKeyAt = Number.NEGATIVE_INFINITY
/** Who chooses among the words of an input method may take long for it. */
let isComposing = false

/** Notes when the user presses keys, from now on. */
export function watchTyping() {
  const note = ({type}: Event) => {
    lastKeyAt = performance.now()
    if (type !== "keydown") isComposing = type === "compositionstart"
  }
  for (const type of ["keydown", "compositionstart", "compositionend"])
    addEventListener(type, note, {capture: true})
}

/**
 * Resolves when the last key is a second old and nothing is being composed. Whatever takes the keyboard or covers the
 * text unasked waits for this, so that no half-written sentence ends elsewhere.
 */
export async function untilTypingPauses(signal?: AbortSignal): Promise<void> {
  for (;;) {
    signal?.throwIfAborted()
    const left = isComposing ? PAUSE_MS : lastKeyAt + PAUSE_MS - performance.now()
    if (left <= 0) return
    await new Promise(resolve => setTimeout(resolve, left))
  }
}
