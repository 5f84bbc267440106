import {samePath} from "../../../packages/core"
import {typedText} from "../../services"

/** Keeps what the user types on the way to a document that doesn't show yet. */
export function createTypeAhead() {
  let path = ""
  let typed = ""
  let listening = new AbortController()

  const stop = () => {
    listening.abort()
    path = typed = ""
  }

  return {
    stop,
    start(target: string, first: string) {
      stop()
      path = target
      typed = first
      listening = new AbortController()
      const {signal} = listening
      const keep = (event: KeyboardEvent) => {
        if (document.activeElement !== document.body || event.isComposing) return
        typed += typedText(event)
      }
      window.addEventListener("keydown", keep, {signal, capture: true})
      // The user has gone elsewhere.
      window.addEventListener("pointerdown", stop, {signal, capture: true})
    },
    /** What was typed for the document; it is given once. */
    take(shown: string): string {
      const text = path && samePath(shown, path) ? typed : ""
      stop()
      return text
    },
  }
}
