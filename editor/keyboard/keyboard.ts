import type {EditorView} from "@codemirror/view"
import {editorTexts} from "../texts"
import {documentAround, isBusy, isMenuOpen, isSameDocument, isShown, isText, openDialog} from "./elements"
import {Keeper} from "./keeper"
import {isComposed, isEdit, isLetter, isModifier} from "./keys"
import {type Event, nextState, type State} from "./states"

/** An editor that gets the keyboard when what had it in there is gone. */
interface KeyboardText {
  readonly view: EditorView
  /** @param lost what had it, if that was in here */
  takeKeyboard(lost?: Element): void
}

/** Where the user writes. */
interface Place {
  /** The text with all that lay around it: it may be drawn anew, hidden or taken away. */
  elements: Element[]
  /** The document that it belongs to. */
  document?: string
  /** Where the text is to come. */
  view?: Element
}

const textIn = (view: Element) =>
  [...view.querySelectorAll("*")].filter(isText).find(element => isShown(element) && !isBusy(element))

/** What an input holds already is replaced by what is typed, as when somebody comes with the Tab key. */
function enterView(view: Element) {
  const text = textIn(view)
  text?.focus()
  if (text?.matches("input")) (text as HTMLInputElement).select()
}

/** Whether a view has come, and there is nothing to write in. */
const hasNoText = (view: Element) =>
  !view.isConnected ||
  (!textIn(view) &&
    !view.querySelector("[aria-busy=true], [inert]") &&
    [...view.querySelectorAll("*")].some(isShown))

/** What keeps the keyboard when it is pressed with the mouse, for who writes. */
const pressable = "button, [role=tab], input[type=checkbox]"

/** Whether the mouse is on the bar that an element is scrolled with, beside what the element shows. */
const isOnScrollBar = ({target, offsetX, offsetY}: MouseEvent) => {
  const {clientWidth, clientHeight, scrollWidth, scrollHeight} = target as Element
  return (
    (offsetX >= clientWidth && scrollHeight > clientHeight) ||
    (offsetY >= clientHeight && scrollWidth > clientWidth)
  )
}

/**
 * Who has the keyboard of a page. It stays where the user has put it: a click or a key that means it moves it on. When
 * nobody has it, it goes back at once; what comes by itself has to ask for it.
 */
export class Keyboard {
  private state: State = "settled"
  private place: Place = {elements: []}
  private readonly texts = new Set<KeyboardText>()
  /** The editor that the user wrote in last. */
  private lastText?: KeyboardText
  private readonly keeper: Keeper
  /** How many things show something unasked right now. */
  private unasked = 0
  /** Set while the mouse is pressed: whether the user was writing before, in what the press may take away. */
  private press?: {wasWriting: boolean}
  /** Looks again whenever the page changes: nothing else tells that an element shows again. */
  private readonly changes: MutationObserver
  private frame = 0
  /** Whether the key that is down was pressed on something that shows no text, such as a button. */
  private isHeldElsewhere = false
  /** Whether what gets the keyboard right now gets it from here. */
  private isGiving = false
  /** Ends when the user turns elsewhere before what they have asked for shows. */
  private asking = new AbortController()
  /** Shows a document again that something else was shown in place of. */
  reopen?: (document: string) => void

  constructor(private readonly page: Document) {
    this.keeper = new Keeper(page, () => this.type())
    const window = page.defaultView!
    this.changes = new window.MutationObserver(() => this.settleSoon())
    const on = <Type extends keyof WindowEventMap>(
      type: Type,
      listen: (event: WindowEventMap[Type]) => void,
    ) => window.addEventListener(type, listen, {capture: true})
    on("focusin", ({target}) => this.take(target as Element))
    on(
      "focusout",
      ({relatedTarget}) => !relatedTarget && page.hasFocus() && queueMicrotask(() => this.drop()),
    )
    on("focus", ({target}) => target === window && this.drop())
    on("pointerdown", ({target}) => {
      const element = page.activeElement as HTMLElement | null
      const isInText = isText(element) && !element.matches("input")
      // Such as the list of notes: it keeps the keyboard until the user goes into a text.
      const isHandedOn = Boolean(element?.editContext) && !(target as Element).closest(".cm-editor")
      this.press = {wasWriting: isInText || isHandedOn || this.keeper.hasKeyboard}
      this.move("looked")
    })
    for (const type of ["pointerup", "pointercancel", "dragend"] as const) on(type, () => this.release())
    // Last of all: what was pressed may go by whether the default was prevented.
    window.addEventListener("mousedown", event => this.pressMouse(event))
    on("keydown", event => this.pressKey(event))
    on("beforeinput", event => this.keepFromUndo(event))
    for (const type of ["copy", "cut", "paste"] as const) on(type, event => this.leadClipboard(event))
  }

  // ------------------------------------------------------------------------------ for the rest of the page

  /** Makes an editor one that the keyboard goes back to. Answers the function that ends it. */
  serve(text: KeyboardText): () => void {
    this.texts.add(text)
    return () => {
      this.texts.delete(text)
      if (this.lastText === text) this.lastText = undefined
    }
  }

  /** Whether nothing has the keyboard but what keeps the letters for a text that is to come. */
  get isUnused() {
    const {activeElement, body} = this.page
    return !activeElement || activeElement === body || this.keeper.hasKeyboard
  }

  /** Whether nobody has the keyboard, or waits for it. */
  get isFree() {
    return this.state === "settled" && this.isUnused && !openDialog(this.page)
  }

  /** Whether the user stands in a text or field, be it locked. */
  get isWriting() {
    const {activeElement} = this.page
    // When nothing has the keyboard, since their text has gone, what they type next is for the text that comes.
    if (this.state !== "settled" || (this.isUnused && this.place.elements.length)) return true
    return (
      isText(activeElement) ||
      Boolean((activeElement as HTMLElement | null)?.editContext) ||
      [...this.texts].some(({view}) => view.contentDOM === activeElement)
    )
  }

  /**
   * The user goes on to a document. It gets the keyboard as soon as it shows, with all that was typed meanwhile, unless
   * the user has turned elsewhere by then.
   * @param target the document's path, if it has one already, or what its text is to come in: a view without any gives
   *   the keyboard back
   * @param typed what the user has typed for it before
   * @returns aborted when they have turned elsewhere before
   */
  ask(target?: string | Element, typed: string | KeyboardEvent = ""): AbortSignal {
    const {place, state} = this
    const [document, view] = typeof target === "object" ? [undefined, target] : [target]
    const isSame = isSameDocument(place.document, document) || (state === "awaited" && !place.document)
    // What was typed for another one is none of this one's.
    if (!isSame) this.turnElsewhere(place)
    if (!isSame || this.asking.signal.aborted) this.asking = new AbortController()
    const {signal} = this.asking
    // From a view without a text, they go back to where they were.
    this.place = {elements: view ? place.elements : [], document, view}
    this.keeper.keep(typed)
    this.move("asked")
    const {activeElement} = this.page
    // What shows already gets it in one step: with each one, an input method begins anew.
    if (!this.isUnused) this.give()
    if (!this.isUnused && this.page.activeElement === activeElement) (activeElement as HTMLElement).blur()
    this.settle()
    return signal
  }

  /** What the user asked for won't come. Whoever says so may lead them elsewhere first. */
  refuse() {
    this.move("refused")
    this.settleSoon()
  }

  /** What is typed on an element that has come by itself stands where the user writes, once they are back there. */
  keepTypedOn(element: HTMLElement) {
    this.keeper.keepTypedOn(element)
  }

  /** Runs what shows something by itself: who writes goes on writing where they are. */
  async showUnasked<Result>(work: () => Result): Promise<Awaited<Result>> {
    this.unasked++
    try {
      return await work()
    } finally {
      this.unasked--
    }
  }

  // ------------------------------------------------------------------------------ what happens

  private move(event: Event) {
    this.state = nextState(this.state, event)
    if (this.state !== "settled") return
    if (!this.keeper.owesText) this.changes.disconnect()
    // What remembers who had the keyboard, such as a menu, can't give it back to the keeper then.
    this.keeper.dom.remove()
  }

  private take(element: Element) {
    // What is locked gives it up again.
    if (element === this.keeper.dom || isBusy(element)) return
    const {place, keeper} = this
    this.move("taken")
    // From a button in an editor, the keyboard goes back to that editor.
    if (!isText(element) && !element.closest(".cm-editor")) {
      // Nobody turns elsewhere by answering a dialog.
      if (!this.isGiving && !openDialog(this.page)?.contains(element)) this.turnElsewhere(place)
      return
    }
    const elements: Element[] = []
    for (let at: Element | null = element; at; at = at.parentElement) elements.push(at)
    this.place = {elements, document: documentAround(element)}
    this.lastText = [...this.texts].find(({view}) => view.dom.contains(element)) ?? this.lastText
    const isAwaited =
      this.isGiving || place.elements[0] === element || isSameDocument(place.document, this.place.document)
    if (!isAwaited) this.turnElsewhere(place)
    else if (!isText(element)) keeper.forget()
    // Whoever gives it may still put the caret somewhere.
    else if (!keeper.isEmpty) queueMicrotask(() => this.handOver())
  }

  /** What was asked for needn't come any more. */
  private turnElsewhere({document}: Place) {
    this.asking.abort()
    this.keeper.setAside(document)
    if (this.keeper.owesText) this.watch()
  }

  private drop() {
    if (!this.isUnused || this.press) return
    if (this.place.elements.length) this.move(this.unasked ? "covered" : "dropped")
    this.settle()
  }

  private type() {
    const {place} = this
    if (this.state === "covered" && place.document !== undefined && this.reopen) this.reopen(place.document)
    else this.settle()
  }

  private release() {
    this.press = undefined
    // After the click, which may move it.
    setTimeout(() => {
      // Whoever has selected something beside the texts may be about to copy it.
      if (this.isUnused && this.page.getSelection()?.isCollapsed !== false) this.drop()
    })
  }

  /** Who presses a button with the mouse goes on writing. A field may wait for being left. */
  private pressMouse(event: MouseEvent) {
    // It would take the keyboard for what it scrolls. It scrolls all the same.
    if (isOnScrollBar(event)) return event.preventDefault()
    const pressed = (event.target as Element).closest(pressable)
    if (!this.press?.wasWriting || !pressed || pressed.closest("[draggable=true]")) return
    // From what only hands on what is typed, a button in a text leads into that text.
    const {activeElement} = this.page
    const editor = isText(activeElement) ? null : pressed.closest(".cm-editor")
    if (!editor || editor.contains(activeElement)) event.preventDefault()
  }

  private pressKey(event: KeyboardEvent) {
    if (!event.isTrusted || isComposed(event) || isModifier(event)) return
    const {activeElement} = this.page
    if (!event.repeat) this.isHeldElsewhere = !this.isUnused && !isText(activeElement)
    else if (this.isHeldElsewhere && isEdit(event) && isText(activeElement)) {
      // Whoever answers a question with a long press wants no empty lines.
      event.preventDefault()
      return event.stopImmediatePropagation()
    }
    // The browser takes it from what was hidden only when it draws the page.
    if (!this.isUnused && !isShown(activeElement!)) (activeElement as HTMLElement).blur()
    if (!this.isUnused) return
    const {keeper, place, state} = this
    if (isMenuOpen(this.page) || openDialog(this.page) || (state === "settled" && !place.elements.length))
      return
    const isTyped = isLetter(event) || isEdit(event)
    // The keeper hears of it by itself.
    if (isTyped && keeper.hasKeyboard) return
    if (isTyped) {
      event.preventDefault()
      keeper.keep(isLetter(event) ? event.key : event)
      if (state === "settled") this.move("dropped")
      this.type()
    } else if (state === "covered") {
      this.move("looked")
      this.settle()
    }
  }

  /** The browser undoes what was written last on the page, wherever that stands. Only what has the keyboard is meant. */
  private keepFromUndo(event: InputEvent) {
    if (!event.inputType.startsWith("history") || event.target === this.page.activeElement) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  /**
   * What has the keyboard is copied, and gets what is pasted. The browser tells only the page of it as long as that shows
   * nothing.
   */
  private leadClipboard(event: ClipboardEvent) {
    const {activeElement, body} = this.page
    if (event.target !== body || !activeElement || activeElement === body) return
    event.stopImmediatePropagation()
    const {type, clipboardData} = event
    const led = new ClipboardEvent(type, {clipboardData, bubbles: true, cancelable: true})
    if (!activeElement.dispatchEvent(led)) event.preventDefault()
  }

  // ------------------------------------------------------------------------------ giving it back

  private settleSoon() {
    this.frame ||= this.page.defaultView!.requestAnimationFrame(() => {
      this.frame = 0
      this.settle()
    })
  }

  /** Gives the keyboard to whom it belongs, or has what is typed kept. */
  private settle() {
    this.payOff()
    if (this.state === "settled" || !this.isUnused || this.keeper.isComposing()) return
    if (this.state === "awaited" && this.place.view && hasNoText(this.place.view)) this.move("refused")
    this.give()
    if (!this.isUnused) return
    if (!this.isHoped) return this.move("taken")
    this.watch()
    if (this.keeper.hasKeyboard || isMenuOpen(this.page) || openDialog(this.page)) return
    const {lang} = this.page.documentElement
    const label = editorTexts(/^zh/i.test(lang) ? undefined : "en").keyboard.waiting
    this.keeper.take(label, this.place.elements.find(isShown))
  }

  private watch() {
    this.changes.observe(this.page, {subtree: true, childList: true, attributes: true})
  }

  private handOver() {
    this.payOff()
    this.keeper.handOver()
  }

  /** Gives documents that show again what was typed for them. Who writes goes on writing where they are. */
  private payOff() {
    const {keeper} = this
    if (!keeper.owesText) return
    keeper.payOff(document => {
      const view = this.writableText(document)?.view
      return view?.compositionStarted ? undefined : view?.contentDOM
    })
    if (!keeper.owesText && this.state === "settled") this.changes.disconnect()
  }

  /** The editor in which a document can be written right now. */
  private writableText = (document: string | undefined) =>
    this.readyTexts.find(
      ({view: {dom, contentDOM}}) => isText(contentDOM) && isSameDocument(document, documentAround(dom)),
    )

  /** The editors that can have the keyboard right now: first those that can be written in. */
  private get readyTexts() {
    const isWritable = ({view}: KeyboardText) => Number(isText(view.contentDOM))
    return [...this.texts]
      .filter(({view}) => isShown(view.contentDOM) && !isBusy(view.dom))
      .sort((a, b) => isWritable(b) - isWritable(a))
  }

  private give() {
    this.isGiving = true
    this.offer()
    this.isGiving = false
  }

  private offer() {
    const {page, place, state} = this
    const [lost] = place.elements
    const dialog = openDialog(page)
    if (dialog)
      return (lost && dialog.contains(lost) && isShown(lost) ? (lost as HTMLElement) : dialog).focus()
    if (isMenuOpen(page)) return
    if (state === "awaited") return this.enter(place)
    if (lost && isText(lost) && isShown(lost) && !isBusy(lost)) lost.focus({preventScroll: true})
    if (state === "covered" || !this.isUnused) return
    const around = place.elements.find(isShown)
    if (around && isBusy(around)) return
    const texts = this.readyTexts
    const nearest = texts.find(({view}) => place.elements.includes(view.dom))
    if (nearest) {
      // It may have become the picture beside another editor, in which its document is written now.
      const writable = isText(nearest.view.contentDOM)
        ? nearest
        : this.writableText(documentAround(nearest.view.dom))
      return (writable ?? nearest).takeKeyboard(lost)
    }
    const isDocument = ({view}: KeyboardText) => documentAround(view.dom) !== undefined
    const other = texts.find(text => text === this.lastText) ?? texts.find(isDocument)
    other?.takeKeyboard()
  }

  /** Gives it to what the user has asked for, if that is there. */
  private enter({document, view: asked}: Place) {
    if (asked) return enterView(asked)
    const views = [...this.page.querySelectorAll<HTMLElement>("[data-qz-document-path]")]
    const view = views.find(
      view => isSameDocument(document, documentAround(view)) && isShown(view) && !isBusy(view),
    )
    if (!view) return
    const text = this.readyTexts.find(({view: {dom}}) => isSameDocument(document, documentAround(dom)))
    if (text) text.takeKeyboard()
    else view.focus({preventScroll: true})
  }

  /** Whether the text that the keyboard belongs to may still come. */
  private get isHoped() {
    const {state, place, texts} = this
    if (state !== "lost") return true
    const isLocked = (element: Element) => element.closest("[aria-busy=true]") !== null
    return (
      place.elements.some(isLocked) ||
      [...texts].some(({view}) => isLocked(view.dom)) ||
      isMenuOpen(this.page)
    )
  }
}
