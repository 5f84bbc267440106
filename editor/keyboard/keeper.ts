import {EditorView} from "@codemirror/view"
import {isComposed, isEdit} from "./keys"
import {takeTypedText} from "./typed-text"

/** Text, a key, or what was pasted. */
type Kept = string | KeyboardEvent | DataTransfer

/** An event's own can't be read any more once that is over. */
function copyOf(data: DataTransfer): DataTransfer {
  const copy = new DataTransfer()
  for (const type of data.types) if (type !== "Files") copy.setData(type, data.getData(type))
  for (const file of data.files) copy.items.add(file)
  return copy
}

function insert(element: HTMLElement, text: string) {
  const editor = element.closest<HTMLElement>(".cm-editor")
  const view = editor && EditorView.findFromDOM(editor)
  if (view?.contentDOM !== element) element.ownerDocument.execCommand("insertText", false, text)
  else view.dispatch(view.state.replaceSelection(text), {userEvent: "input.type", scrollIntoView: true})
}

function write(text: HTMLElement, typed: Kept) {
  if (typeof typed === "string") insert(text, typed)
  else if (typed instanceof DataTransfer) {
    const paste = new ClipboardEvent("paste", {clipboardData: typed, bubbles: true, cancelable: true})
    if (text.dispatchEvent(paste)) insert(text, typed.getData("text/plain"))
  } else text.dispatchEvent(new KeyboardEvent("keydown", typed))
}

/** Has the keyboard while no text can have it, and keeps what is typed for the one that comes. */
export class Keeper {
  readonly dom: HTMLElement
  /** Whether an input method composes here. */
  readonly isComposing: () => boolean
  private kept: Kept[] = []
  /** What was typed for documents that the user left before they showed. */
  private owed: {document: string; typed: Kept[]}[] = []

  constructor(
    private readonly page: Document,
    onTyped: () => void,
  ) {
    const dom = page.createElement("div")
    dom.className = "qz-keyboard-keeper"
    dom.tabIndex = -1
    dom.role = "textbox"
    dom.style.cssText =
      "position: fixed; width: 1px; height: 1em; outline: none; caret-color: transparent; pointer-events: none"
    this.dom = dom
    this.isComposing = this.keepTypedOn(dom, onTyped)
  }

  /** Keeps what is typed and pasted on an element. Answers whether an input method composes there right now. */
  keepTypedOn(element: HTMLElement, onTyped = () => {}): () => boolean {
    const keep = (typed: Kept) => {
      this.keep(typed)
      onTyped()
    }
    const isComposing = takeTypedText(element, keep)
    element.addEventListener("keydown", event => {
      if (event.target !== element || isComposed(event) || !isEdit(event)) return
      event.preventDefault()
      keep(event)
    })
    element.addEventListener("paste", ({target, clipboardData}) => {
      if (target === element && clipboardData) keep(copyOf(clipboardData))
    })
    return isComposing
  }

  get isEmpty() {
    return !this.kept.length
  }

  get hasKeyboard() {
    return this.page.activeElement === this.dom
  }

  /** @param near where an input method's own window is to stand */
  take(label: string, near = this.page.body as Element) {
    const {dom, page} = this
    const {left, top} = near.getBoundingClientRect()
    dom.ariaLabel = label
    Object.assign(dom.style, {left: `${left}px`, top: `${top}px`})
    if (!dom.isConnected) page.body.append(dom)
    dom.focus({preventScroll: true})
  }

  keep(typed: Kept) {
    if (typed) this.kept.push(typed)
  }

  forget() {
    this.kept = []
  }

  /** The user turns elsewhere: what was typed for a document waits until that shows. */
  setAside(document: string | undefined) {
    if (document !== undefined && !this.isEmpty) this.owed.push({document, typed: this.kept})
    this.forget()
  }

  get owesText() {
    return this.owed.length > 0
  }

  /**
   * Gives documents that show again what was typed for them.
   * @param textOf answers where a document can be written right now
   */
  payOff(textOf: (document: string) => HTMLElement | undefined) {
    const {owed} = this
    this.owed = []
    for (const debt of owed) {
      const text = textOf(debt.document)
      if (text) for (const typed of debt.typed) write(text, typed)
      else this.owed.push(debt)
    }
  }

  /** Gives what was typed to the text that has the keyboard now. */
  handOver() {
    const {kept} = this
    this.forget()
    for (const typed of kept) write(this.page.activeElement as HTMLElement, typed)
  }
}
