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
  const {EditContext} = element.ownerDocument.defaultView!
  // Without it, only what no input method composes is heard of.
  if (!EditContext) return () => isComposing
  const spelling = new ComposedSpelling(element)
  const handOn = () => {
    const text = typed
    if (isComposing || !text) return
    typed = ""
    receive(text)
  }
  const open = () => {
    const context = new EditContext()
    const listening = new AbortController()
    const on = (type: string, listener: () => void) =>
      context.addEventListener(type, listener, {signal: listening.signal})
    const showSpelling = () => {
      const bounds = spelling.show(context.text)
      context.updateControlBounds(bounds)
      context.updateSelectionBounds(bounds)
    }
    const take = () => {
      typed += context.text
      context.updateText(0, context.text.length, "")
      // The next word would begin where this one ended.
      context.updateSelection(0, 0)
    }
    on("compositionstart", () => {
      isComposing = true
      showSpelling()
    })
    on("compositionend", () => {
      isComposing = false
      spelling.hide()
      take()
      // Whoever receives it may move the keyboard. The browser tells the method so at once, but not while it deals with
      // what comes from there: only with the next frame then, and letters typed until that are lost.
      setTimeout(handOn)
    })
    on("textupdate", () => {
      if (isComposing) return showSpelling()
      take()
      handOn()
    })
    return {context, close: () => listening.abort()}
  }
  /** There while the element has the keyboard: the browser keeps whatever is listened to so, and all that the listeners know. */
  let input: ReturnType<typeof open> | undefined
  // What can be written in is a neighbour to the text around it, and none to inputs in it.
  element.addEventListener("focus", () => {
    input ??= open()
    element.editContext = input.context
    // The browser has an input method at work only while the selection stands in something that can be written in. Where
    // it was before, the text may be locked or go.
    element.ownerDocument.getSelection()?.collapse(element, 0)
  })
  // The browser first has to end what is composed.
  element.addEventListener("blur", () =>
    setTimeout(() => {
      if (element.ownerDocument.activeElement === element) return
      element.editContext = null
      input?.close()
      input = undefined
    }),
  )
  // What a key does comes after what was typed before.
  element.addEventListener("keydown", event => isComposed(event) || handOn())
  return () => isComposing || typed !== ""
}
