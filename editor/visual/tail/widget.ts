import {isolateHistory, redo, undo} from "@codemirror/commands"
import {EditorSelection, type Text} from "@codemirror/state"
import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorContext, EditorWith, NestedEditor} from "../../context"
import {keyName} from "../../shortcuts"
import {
  addHardBreak,
  clampCaretToContent,
  endSeparator,
  hardBreaksField,
  setSourceRange,
  visualModeFacet,
} from "../../syntax"
import {paragraphSpaceBefore, spaceEm} from "../layout/spacing"
import {focusQuietly} from "../navigation/caret"
import {enterBlockWidget} from "../navigation/enter-widget"
import {runKey} from "../navigation/run-key"
import {topBlockAt} from "../navigation/top-block"
import {clearDropCursor} from "./focus"

/** What the editor does with files at its end. `prefix` goes before what is inserted. */
export interface TailFiles {
  accepts(transfer: DataTransfer): boolean
  drop(transfer: DataTransfer, position: number, prefix: string): void
  /** Answers whether it took the clipboard, which it does when something on it has to be stored first. */
  paste(data: DataTransfer, position: number, prefix: string): boolean
}

/**
 * How long composed text stays where it is, in ms. It takes the focus along, and an input method loses the letters that
 * it has just begun with.
 */
const pauseAfterWord = 600

/** The small editor in the empty line below the last block. What is typed in it moves into the document at once. */
class TailInput {
  private readonly tail: NestedEditor
  private destroyed = false
  private composing = false
  private moving = false
  private pause?: ReturnType<typeof setTimeout>
  /** The text after each phrase that others were composed behind: each one is an undo step. */
  private phrases: Text[] = []

  constructor(
    private readonly editor: EditorWith<"composing" | "createTailEditor" | "destroyed" | "finishComposition">,
    private readonly view: EditorView,
    private readonly files: TailFiles | undefined,
    element: HTMLElement,
  ) {
    this.tail = editor.createTailEditor(element, () => queueMicrotask(() => this.moveText()))
    const listeners: Partial<{
      [Type in keyof HTMLElementEventMap]: (event: HTMLElementEventMap[Type]) => void
    }> = {
      keydown: event => this.onKeyDown(event),
      focusin: () => this.onFocus(),
      compositionstart: () => {
        if (this.pause) this.phrases.push(this.text)
        this.setComposing(true)
      },
      compositionend: () => {
        this.pause = setTimeout(() => this.endComposition(), pauseAfterWord)
      },
      focusout: () => this.pause && this.endComposition(),
      drop: event => this.onDrop(event),
      paste: event => this.onPaste(event),
      copy: event => this.keepClipboard(event),
      cut: event => this.keepClipboard(event),
    }
    for (const [type, listener] of Object.entries(listeners))
      element.addEventListener(type, listener as EventListener, true)
    element.addEventListener("qz-editor-flush-input", () => this.moveText())
  }

  private get text() {
    return this.tail.view.state.doc
  }

  private get isBusy() {
    return this.destroyed || this.composing || this.tail.composing || this.tail.view.composing
  }

  private get isEditable() {
    const {state} = this.view
    return state.facet(visualModeFacet) && !state.readOnly && !this.isBusy
  }

  /** Appends the text to the document as a new block; caret and hard breaks go with it. */
  private moveText() {
    if (this.moving || !this.isEditable || !this.text.length) return
    this.moving = true
    const {state} = this.view
    const {doc, selection} = this.tail.view.state
    const hardBreaks = this.tail.view.state.field(hardBreaksField, false) ?? []
    const {contentDOM} = this.tail.view
    // First of all: an input method is to hear of it before the next letter.
    if (contentDOM === contentDOM.ownerDocument.activeElement) this.view.focus()
    this.tail.setContent("")
    const separator = endSeparator(state)
    const start = state.doc.length + separator.length
    const ranges = selection.ranges.map(({empty, anchor, head, goalColumn, bidiLevel, assoc}) =>
      empty
        ? EditorSelection.cursor(start + head, assoc, bidiLevel ?? undefined, goalColumn)
        : EditorSelection.range(start + anchor, start + head, goalColumn, bidiLevel ?? undefined),
    )
    const append = (text: Text) => ({
      from: state.doc.length,
      to: this.view.state.doc.length,
      insert: state.toText(separator).append(text),
    })
    for (const phrase of this.phrases)
      this.view.dispatch({
        changes: append(phrase),
        selection: {anchor: start + phrase.length},
        annotations: isolateHistory.of("full"),
        userEvent: "input.type",
      })
    this.phrases = []
    this.view.dispatch({
      changes: append(doc),
      selection: EditorSelection.create(ranges, selection.mainIndex),
      effects: hardBreaks.map(position => addHardBreak.of(start + position)),
      // Nobody types several lines at once: a fence at their end is no new one.
      userEvent: doc.lines > 1 ? "input.paste" : "input.type",
      scrollIntoView: true,
    })
    queueMicrotask(() => {
      this.moving = false
    })
  }

  private setComposing(composing: boolean) {
    clearTimeout(this.pause)
    this.pause = undefined
    if (this.destroyed) return
    this.composing = composing
    this.editor.composing = composing
  }

  /** Nobody goes on composing. */
  private endComposition() {
    clearTimeout(this.pause)
    this.pause = undefined
    this.composing = false
    // Before the document's own editor hears of it: this line may go then, if the document has an empty one after all.
    this.moveText()
    this.setComposing(false)
    this.editor.finishComposition()
  }

  private onFocus() {
    const {view} = this
    clearDropCursor(view)
    view.dispatch({
      selection: {anchor: view.state.doc.length},
      effects: setSourceRange.of(null),
      userEvent: "select",
    })
  }

  private onKeyDown(event: KeyboardEvent) {
    if (this.pause && !event.isComposing && event.keyCode !== 229) {
      this.endComposition()
      this.moveText()
      // The key goes where the text has gone.
      if (runKey(this.view, event)) event.preventDefault()
      event.stopPropagation()
      return
    }
    if (this.isBusy || event.isComposing || event.keyCode === 229 || !this.runKey(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  private runKey(event: KeyboardEvent): boolean {
    const {view} = this
    const {key, ctrlKey, metaKey, altKey, shiftKey} = event
    const isModified = ctrlKey || metaKey
    const name = keyName(event)
    if (isModified && /^[yz]$/.test(name)) {
      const run = shiftKey || name === "y" ? redo : undo
      // The user goes on where that leads.
      if (run(view)) view.focus()
      return true
    }
    if (this.text.length) return false
    if (isModified && name === "a") {
      view.focus()
      view.dispatch({selection: {anchor: 0, head: view.state.doc.length}, userEvent: "select"})
      return true
    }
    if (["ArrowDown", "ArrowRight"].includes(key)) return !isModified
    const isStep = !shiftKey && !metaKey && ["ArrowLeft", "ArrowUp"].includes(key)
    if (isStep || key === "Backspace" || key === "Escape") this.leave()
    // From the line's start, all that leads further back begins at the document's end.
    else if (key === "PageUp" || ((isModified || altKey || shiftKey) && /^(?:Home|Arrow)/.test(key))) {
      view.focus()
      runKey(view, event)
    } else return false
    return true
  }

  private leave() {
    const {view} = this
    const end = view.state.doc.length
    const block = topBlockAt(view.state, end, -1)
    if (block && enterBlockWidget(view, block, true)) return
    view.focus()
    const anchor = clampCaretToContent(view.state, end, end + 1)
    view.dispatch({selection: {anchor}, scrollIntoView: true, userEvent: "select"})
  }

  private onDrop(event: DragEvent) {
    const transfer = event.dataTransfer
    if (!transfer || !this.isEditable || !this.files?.accepts(transfer)) return
    event.preventDefault()
    event.stopPropagation()
    clearDropCursor(this.view)
    focusQuietly(this.tail.view.contentDOM)
    const {state} = this.view
    this.files.drop(transfer, state.doc.length, endSeparator(state))
  }

  private onPaste(event: ClipboardEvent) {
    const data = event.clipboardData
    if (!data || !this.isEditable || this.tail.plainTextPastePending) return
    const {state} = this.view
    if (!this.files?.paste(data, state.doc.length, endSeparator(state))) return
    event.preventDefault()
    event.stopPropagation()
  }

  /** The framework would copy the empty line. */
  private keepClipboard(event: ClipboardEvent) {
    event.preventDefault()
    event.stopPropagation()
  }

  destroy() {
    const {composing, editor} = this
    // The view is taking the widget away, and can't hear of anything else meanwhile.
    if (composing)
      queueMicrotask(() => {
        if (!editor.destroyed) editor.composing = false
      })
    clearTimeout(this.pause)
    this.destroyed = true
    this.tail.destroy()
  }
}

const inputs = new WeakMap<HTMLElement, TailInput>()

export class VirtualTailWidget extends WidgetType {
  private readonly generation: number
  private readonly locale: string

  constructor(
    private readonly editor: EditorContext,
    private readonly files: TailFiles | undefined,
    /** Name of the document's last block. */
    private readonly before: string | undefined,
  ) {
    super()
    this.generation = editor.visualGeneration
    this.locale = editor.preferences.locale ?? "zh-CN"
  }

  private hasSameInput({editor, generation, locale}: VirtualTailWidget) {
    return editor === this.editor && generation === this.generation && locale === this.locale
  }

  override eq(other: VirtualTailWidget) {
    return other.before === this.before && this.hasSameInput(other)
  }

  /** Who writes in the line goes on while the block above it becomes another one. */
  override updateDOM(element: HTMLElement, _view: EditorView, from: VirtualTailWidget) {
    if (!this.hasSameInput(from)) return false
    this.setSpace(element)
    return true
  }

  private setSpace(element: HTMLElement) {
    const space = paragraphSpaceBefore(this.before, spaceEm("tail", this.before))
    element.style.setProperty("--qz-tail-space-before", space)
  }

  toDOM(view: EditorView) {
    const element = document.createElement("div")
    element.className = "qz-virtual-tail"
    element.dataset.qzEditorUi = "virtual-tail"
    element.contentEditable = "false"
    this.setSpace(element)
    inputs.set(element, new TailInput(this.editor, view, this.files, element))
    return element
  }

  override destroy(element: HTMLElement) {
    inputs.get(element)?.destroy()
    inputs.delete(element)
  }

  override get estimatedHeight() {
    return 40
  }

  override ignoreEvent() {
    return true
  }
}
