import type {Event, Preventable} from "./types"

/** The owner's end of an `Event`. A listener that fails is reported and does not keep the others from hearing. */
export class Emitter<Args extends unknown[] = []> {
  readonly #listeners = new Set<(...args: Args) => void>()

  readonly event: Event<Args> = listener => {
    // A wrapper of its own, so that a listener added twice hears twice and each removal removes one.
    const entry = (...args: Args) => listener(...args)
    this.#listeners.add(entry)
    return () => void this.#listeners.delete(entry)
  }

  emit(...args: Args) {
    for (const listener of [...this.#listeners]) {
      try {
        listener(...args)
      } catch (error) {
        console.error(error)
      }
    }
  }
}

/** Tells the listeners and answers whether none of them objected. */
export function mayGoOn(emitter: Emitter<[Preventable]>): boolean {
  let defaultPrevented = false
  emitter.emit({
    get defaultPrevented() {
      return defaultPrevented
    },
    preventDefault() {
      defaultPrevented = true
    },
  })
  return !defaultPrevented
}
