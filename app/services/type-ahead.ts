import {samePath} from "../../packages/core"

/** What a key writes, if it is one that writes. */
export const typedText = ({key, ctrlKey, metaKey, altKey}: KeyboardEvent) =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey ? key : ""

/**
 * What the user types on the way to a text that doesn't show yet. It is kept while nothing has the keyboard, until
 * the text takes it or the user turns elsewhere.
 */
class TypeAhead {
  private typed = ""
  private path?: string
  private listening?: AbortController

  /**
   * Keeps what is typed from now on.
   * @param path the document that it is for, if that has a name already
   */
  begin(path?: string, first = "") {
    const isAnother = path !== undefined && this.path !== undefined && !samePath(path, this.path)
    if (isAnother || !this.listening) this.listen()
    this.path = path ?? this.path
    this.typed += first
  }

  private listen() {
    this.end()
    this.listening = new AbortController()
    const {signal} = this.listening
    window.addEventListener("keydown", event => this.keep(event), {signal, capture: true})
    window.addEventListener("pointerdown", () => this.end(), {signal, capture: true})
  }

  private keep(event: KeyboardEvent) {
    if (document.activeElement !== document.body || event.isComposing) return
    if (event.key === "Backspace") this.typed = this.typed.slice(0, -1)
    else this.typed += event.key === "Enter" ? "\n" : typedText(event)
  }

  /** The text for a document; it is given once. What was typed for another one is dropped. */
  take(path: string): string {
    if (this.path === undefined) return ""
    const typed = samePath(path, this.path) ? this.typed : ""
    this.end()
    return typed
  }

  end() {
    this.listening?.abort()
    this.listening = this.path = undefined
    this.typed = ""
  }
}

export const typeAhead = new TypeAhead()
