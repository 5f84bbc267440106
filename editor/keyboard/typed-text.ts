import {ComposedSpelling} from "./composed-spelling"
import {isComposed} from "./keys"

/** The part that we use of the browser's interface for input without a text field; TypeScript doesn't know it yet. */
interface EditContext extends EventTarget {
  readonly text: string
  updateText(from: number, to: number, text: string): void
  updateSelection(from: number, to: number): void
  updateControlBounds(bounds: DOMRect): void
  updateSelectionBounds(bounds: DOMRect): void
}

declare global {
  interface Window {
    EditContext?: new () => EditContext
  }
  interface HTMLElement {
    editContext?: EditContext | null
  }
}

/**
 * Has what is typed on an element that shows no text handed on, letter by letter or as an input method composes it.
 * @returns whether an input method composes there right now
 */
export function takeTypedText(element: HTMLElement, receive: (typed: string) => void): () => boolean {
  let isComposing = false
  let typed = ""
  const window = element.ownerDocument.defaultView!
  // Without it, only what no input method composes is heard of.
  if (!window.EditContext) return () => isComposing
  const context = new window.EditContext()
  const spelling = new ComposedSpelling(element)
  const showSpelling = () => {
    const bounds = spelling.show(context.text)
    context.updateControlBounds(bounds)
    context.updateSelectionBounds(bounds)
  }
  // Only while it has the keyboard: what can be written in is a neighbour to the text around it, and none to inputs in it.
  element.addEventListener("focus", () => {
    element.editContext = context
    // The browser has an input method at work only while the selection stands in something that can be written in. Where
    // it was before, the text may be locked or go.
    element.ownerDocument.getSelection()?.collapse(element, 0)
  })
  // The browser first has to end what is composed.
  element.addEventListener("blur", () =>
    setTimeout(() => {
      if (element.ownerDocument.activeElement !== element) element.editContext = null
    }),
  )
  const take = () => {
    typed += context.text
    context.updateText(0, context.text.length, "")
    // The next word would begin where this one ended.
    context.updateSelection(0, 0)
  }
  const handOn = () => {
    const text = typed
    if (isComposing || !text) return
    typed = ""
    receive(text)
  }
  context.addEventListener("compositionstart", () => {
    isComposing = true
    showSpelling()
  })
  context.addEventListener("compositionend", () => {
    isComposing = false
    spelling.hide()
    take()
    // Whoever receives it may move the keyboard. The browser tells the method so at once, but not while it deals with what
    // comes from there: only with the next frame then, and letters typed until that are lost.
    setTimeout(handOn)
  })
  context.addEventListener("textupdate", () => {
    if (isComposing) return showSpelling()
    take()
    handOn()
  })
  // What a key does comes after what was typed before.
  element.addEventListener("keydown", event => isComposed(event) || handOn())
  return () => isComposing || typed !== ""
}
