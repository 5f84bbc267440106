import {failure} from "../../packages/core"

/** Milliseconds that a stylesheet may take. */
const PATIENCE = 15_000

/**
 * Adds a stylesheet to the page and waits until it is in force. Answers false when the signal is aborted first.
 * One that fails or takes too long is taken out again.
 * @param marks data attributes of its link
 * @param name what the error messages call it
 */
export async function loadStylesheet(
  address: string,
  marks: Record<string, string>,
  name: string,
  signal?: AbortSignal,
): Promise<boolean> {
  const link = document.createElement("link")
  link.rel = "stylesheet"
  link.href = address
  Object.assign(link.dataset, marks)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isLoaded = false
  const settled = new AbortController()
  try {
    isLoaded = await new Promise<boolean>((resolve, reject) => {
      link.onload = () => resolve(true)
      link.onerror = () => reject(failure("stylesheetNotLoaded", name))
      timer = setTimeout(() => reject(failure("stylesheetTimeout", name)), PATIENCE)
      const cancel = () => {
        // At once: whoever looks next must not take it for one that is in force.
        link.remove()
        resolve(false)
      }
      signal?.addEventListener("abort", cancel, {signal: settled.signal})
      document.head.append(link)
    })
    return isLoaded
  } finally {
    clearTimeout(timer)
    settled.abort()
    if (!isLoaded) link.remove()
  }
}
