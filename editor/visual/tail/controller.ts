import {forceParsing} from "@codemirror/language"
import {EditorView, type PluginValue, type ViewUpdate} from "@codemirror/view"
import {
  endsNatively,
  isLocked,
  setSourceRange,
  sourceRangeOf,
  trailingGapPosition,
  visualModeFacet,
} from "../../syntax"
import {drawnBlockBeside} from "../drawn-block"
import {focusQuietly} from "../navigation/caret"
import {clearDropCursor, focusTailInput, tailControllers, tailInputOf} from "./focus"
import {tailHitTest} from "./hit-test"
import type {TailFiles} from "./widget"

const framesToWait = 6
/** How long who goes to the end waits for the text to be parsed up to there, in ms. */
const patience = 250

/** Leads clicks, dragged files and the caret into the line below the last block. */
export class VirtualTailController implements PluginValue {
  private readonly stop = new AbortController()
  private frame = 0
  private readonly window: Window

  constructor(
    private readonly view: EditorView,
    private readonly files: TailFiles | undefined,
  ) {
    tailControllers.set(view, this)
    const options = {capture: true, signal: this.stop.signal}
    const endDrag = () => this.endDrag()
    const page = view.dom.ownerDocument
    this.window = page.defaultView!
    for (const type of ["drop", "dragend"]) page.addEventListener(type, endDrag, options)
    for (const type of ["pointerdown", "keydown"]) view.dom.addEventListener(type, endDrag, options)
    this.window.addEventListener("blur", endDrag, options)
    view.dom.addEventListener("mousedown", event => this.onMouseDown(event), options)
    view.dom.addEventListener("contextmenu", event => this.onContextMenu(event), options)
    view.dom.addEventListener("dragover", event => this.onDragOver(event), options)
    view.dom.addEventListener(
      "dragleave",
      event => event.bubbles && !view.dom.contains(event.relatedTarget as Node | null) && this.endDrag(),
      options,
    )
  }

  private get isEditable() {
    const {state} = this.view
    return state.facet(visualModeFacet) && !isLocked(state)
  }

  /** A document of nothing but a drawn block, such as the card of its properties, has no other line to write in. */
  private leaveLoneBlock() {
    const {state, hasFocus} = this.view
    const {head, empty} = state.selection.main
    if (!hasFocus || !this.isEditable || sourceRangeOf(state) || !empty) return
    // Within a table it is on the way to a cell.
    const isWithin = head > 0 && head < state.doc.length
    if (!isWithin && drawnBlockBeside(state, state.doc.length, -1)?.from === 0) this.focus()
  }

  update({selectionSet, focusChanged, docChanged}: ViewUpdate) {
    if (selectionSet || focusChanged || docChanged) queueMicrotask(() => this.leaveLoneBlock())
  }

  private endDrag() {
    const {scrollDOM} = this.view
    if (!("qzFileDragging" in scrollDOM.dataset)) return
    delete scrollDOM.dataset.qzFileDragging
    clearDropCursor(this.view)
  }

  /** The text tells how it ends once it is parsed up to there: a line that went then would take the keyboard along. */
  private readEnd() {
    forceParsing(this.view, this.view.state.doc.length, patience)
  }

  private focusEnd() {
    const {view} = this
    this.readEnd()
    const input = tailInputOf(view)
    if (input) return focusQuietly(input)
    const {state} = view
    const anchor = trailingGapPosition(state) ?? state.doc.length
    if (sourceRangeOf(state) || !state.selection.main.empty || state.selection.main.head !== anchor)
      view.dispatch({selection: {anchor}, effects: setSourceRange.of(null), userEvent: "select"})
    view.focus()
  }

  private isInRoomBelow(event: MouseEvent) {
    const {view} = this
    const isBackground = [view.contentDOM, view.scrollDOM, view.dom].includes(event.target as HTMLElement)
    return isBackground && this.isEditable && tailHitTest(view, event) !== undefined
  }

  private onMouseDown(event: MouseEvent) {
    if (event.button === 1 || event.shiftKey || !this.isInRoomBelow(event)) return
    event.preventDefault()
    event.stopPropagation()
    this.focusEnd()
  }

  /** The editor in the line below the last block has a menu of its own. */
  private onContextMenu(event: MouseEvent) {
    const input = this.isInRoomBelow(event) && tailInputOf(this.view)
    if (!input) return
    event.preventDefault()
    event.stopPropagation()
    input.dispatchEvent(new MouseEvent(event.type, event))
  }

  private onDragOver(event: DragEvent) {
    const {view} = this
    const transfer = event.dataTransfer
    const {dataset} = view.scrollDOM
    if (!transfer || isLocked(view.state) || !this.files?.accepts(transfer)) delete dataset.qzFileDragging
    else if (view.state.facet(visualModeFacet) && tailHitTest(view, event)) {
      dataset.qzFileDragging = tailInputOf(view) ? "tail" : "native"
      this.focusEnd()
      clearDropCursor(view)
      event.preventDefault()
      event.stopPropagation()
      transfer.dropEffect = "copy"
    } else dataset.qzFileDragging = (event.target as Element).closest?.(".qz-virtual-tail") ? "tail" : "body"
  }

  /** Moves the focus below the last block; false where the document has an empty line of its own. */
  focus(): boolean {
    const {view} = this
    if (!view.state.facet(visualModeFacet) || view.state.readOnly) return false
    this.readEnd()
    if (endsNatively(view.state)) return false
    const input = tailInputOf(view)
    if (input) return focusTailInput(view, input)
    const {doc} = view.state
    view.dispatch({
      selection: {anchor: doc.length},
      effects: EditorView.scrollIntoView(doc.length, {y: "end"}),
      userEvent: "select",
    })
    // Asked for a place, the view draws what is there at once: the next key mustn't come before that.
    view.coordsAtPos(doc.length)
    const drawn = tailInputOf(view)
    if (drawn) return focusTailInput(view, drawn)
    this.focusWhenDrawn(framesToWait)
    return true
  }

  /** Far from the end the widget isn't drawn yet. */
  private focusWhenDrawn(frames: number) {
    const {view} = this
    const {doc} = view.state
    this.frame = this.window.requestAnimationFrame(() => {
      if (view.state.doc !== doc) return
      const input = tailInputOf(view)
      if (input) focusTailInput(view, input)
      else if (frames > 1) this.focusWhenDrawn(frames - 1)
    })
  }

  destroy() {
    this.stop.abort()
    this.window.cancelAnimationFrame(this.frame)
    this.endDrag()
    tailControllers.delete(this.view)
  }
}
