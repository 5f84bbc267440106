/*
 * Lets a block be dragged by its handle to another place in the text. Starting a drag records the
 * block, its text and whether to move or copy; hovering turns the pointer's height into a landing
 * position and draws a line there; dropping computes that position again and changes the document
 * in one transaction, folds included. The record exists only during a drag and is what marks one
 * as running. A drop that finds no record, as with text from elsewhere, is left to the editor.
 */
import {isolateHistory} from "@codemirror/commands"
import type {StateEffect} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {elementOf} from "../../page-nodes"
import {type BlockFold, foldBlockEffect, foldedRangesOf} from "../folding"
import {transferOf} from "./actions"
import {type Insertion, isBeside, placeBlock, withGap} from "./placing"
import {type BlockTarget, withFolded} from "./target"

const transferType = "application/x-qz-cm-block"

interface Dragged {
  block: BlockTarget
  /** What its text was when the drag began. */
  source: string
  /**
   * Decided by Ctrl or Alt when the drag starts; pressing them later changes nothing.
   */
  isMove: boolean
}

/** Moves and copies blocks by their handle. A line shows where a block would land. */
export class BlockDrag {
  private dragged?: Dragged
  private readonly mark = document.createElement("div")
  private readonly stop = new AbortController()

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorWith<"composing" | "isReadOnly" | "parser" | "view">,
    handle: HTMLElement,
    target: () => BlockTarget | undefined,
  ) {
    this.mark.className = "qz-block-drop-mark"
    const {signal} = this.stop
    const {scrollDOM} = view
    handle.addEventListener("dragstart", event => this.onStart(event, target()), {signal})
    handle.addEventListener(
      "dragend",
      () => {
        this.end()
        // Pressing the handle has taken the focus, and couldn't be kept from it without keeping the drag from beginning.
        view.focus()
      },
      {signal},
    )
    // Before the framework, which would show where text would land.
    const capture = {capture: true, signal}
    scrollDOM.addEventListener("dragover", event => this.onOver(event), capture)
    scrollDOM.addEventListener("drop", event => this.onDrop(event), capture)
    scrollDOM.addEventListener(
      "dragleave",
      event => {
        // Leaving one child for another fires this event too, so the mark goes only when the
        // pointer is outside the scroller. On leaving the window the related target can be null,
        // which counts as outside.
        if (!scrollDOM.contains(event.relatedTarget as Node | null)) this.mark.remove()
      },
      {signal},
    )
  }

  get isDragging() {
    return this.dragged !== undefined
  }

  private onStart(event: DragEvent, target: BlockTarget | undefined) {
    const {editor, view} = this
    const {state, contentDOM} = view
    const {dataTransfer} = event
    // Preventing the default of this event keeps the drag from beginning at all.
    if (!dataTransfer || !target || editor.isReadOnly() || editor.composing) return event.preventDefault()
    const block = withFolded(state, target)
    const isMove = !(event.ctrlKey || event.altKey)
    this.dragged = {block, source: state.sliceDoc(block.from, block.to), isMove}
    const {plain, html} = transferOf(editor, block)
    dataTransfer.setData(transferType, "move")
    dataTransfer.setData("text/plain", plain)
    dataTransfer.setData("text/html", html)
    dataTransfer.effectAllowed = "copyMove"
    const {node} = view.domAtPos(block.from, 1)
    const line = elementOf(node)?.closest(".cm-line, .qz-block-widget")
    // Shows the block's first line under the pointer. Where none is found, the browser's own
    // picture of the handle stays.
    if (line && line !== contentDOM) dataTransfer.setDragImage(line, 0, 0)
  }

  /** Start of the line at a height of the window; nothing below the document's end. */
  private lineAt(clientY: number): number | undefined {
    const {view} = this
    const height = clientY - view.documentTop
    const {bottom} = view.lineBlockAt(view.state.doc.length)
    // Heights above the document count as its first line.
    return height > bottom ? undefined : view.elementAtHeight(Math.max(0, height)).from
  }

  /** Where the window shows the place at which a block lands that is let go at a height. */
  private landingHeight(block: BlockTarget, clientY: number) {
    const {view} = this
    const {at} = placeBlock(view.state, block, this.lineAt(clientY))
    const line = view.lineBlockAt(at)
    // A landing at the end of a line is drawn below it, any other above. For a line from 10 to 25,
    // position 25 gives the bottom and 10 the top; an empty line, where start and end coincide,
    // gives the top.
    return view.documentTop + (at > line.from && at === line.to ? line.bottom : line.top)
  }

  private onOver(event: DragEvent) {
    const {dragged, mark, editor, view} = this
    if (!dragged || editor.isReadOnly()) return
    // Without this the browser would refuse the drop.
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer!.dropEffect = dragged.isMove ? "move" : "copy"
    const {scrollDOM, contentDOM} = view
    const y = this.landingHeight(dragged.block, event.clientY)
    const area = scrollDOM.getBoundingClientRect()
    const page = contentDOM.getBoundingClientRect()
    const {paddingLeft, paddingRight} = getComputedStyle(contentDOM)
    mark.style.top = `${y - area.top + scrollDOM.scrollTop}px`
    mark.style.left = `${page.left - area.left + Number.parseFloat(paddingLeft)}px`
    mark.style.width = `${page.width - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)}px`
    // Appending an element that is already there only moves it, so there is never a second mark.
    scrollDOM.append(mark)
  }

  private onDrop(event: DragEvent) {
    const {dragged, editor} = this
    const {state} = this.view
    if (!dragged || editor.isReadOnly()) return
    // Comes before the checks below, so that the mark disappears even when the block isn't placed.
    this.end()
    const {block, source} = dragged
    // Where the block has become another one, its text is dropped as any text.
    if (state.sliceDoc(block.from, block.to) !== source) return
    event.preventDefault()
    event.stopPropagation()
    const insertion = placeBlock(state, block, this.lineAt(event.clientY))
    // A block dropped next to itself stays as it is, though the event has been consumed.
    if (!isBeside(state, block, insertion.at)) this.put(dragged, insertion)
  }

  private put({block, isMove}: Dragged, {at, insert, start}: Insertion) {
    const {view} = this
    const {from, to} = block
    // For a copy the range is empty, so the same list of changes deletes nothing.
    const taken = isMove ? withGap(view.state, block) : {from, to: from}
    // Start of the block in the new document. What is taken out before the landing place pulls it
    // back: with 10 to 21 taken and a start of 51 behind it, the block begins at 40. When it lands
    // further up, nothing is subtracted.
    const shift = start - (at > from ? taken.to - taken.from : 0)
    const effects: StateEffect<BlockFold>[] = []
    foldedRangesOf(view.state).between(from, to, (foldFrom, foldTo, {spec}) => {
      // The search also reports folds that merely touch the range or began before it; only those
      // starting inside go along. With the block from 10 and moved to 40, a fold from 15 to 20
      // becomes 45 to 50.
      if (foldFrom >= from && foldFrom < to)
        effects.push(
          foldBlockEffect.of({
            from: shift + foldFrom - from,
            to: shift + Math.min(foldTo, to) - from,
            heading: spec.heading,
            label: spec.label,
          }),
        )
    })
    // Both changes use positions of the old document, while the selection and the folds use those
    // of the new one. Being one transaction with isolated history, a single undo takes it all
    // back.
    view.dispatch({
      changes: [taken, {from: at, insert}],
      selection: {anchor: shift},
      effects,
      userEvent: isMove ? "move.drop" : "input.drop",
      annotations: isolateHistory.of("full"),
    })
    view.focus()
  }

  private end() {
    // After a drop in this editor this runs twice, from the drop and from the end of the drag, so
    // it must bear repeating.
    this.dragged = undefined
    this.mark.remove()
  }

  destroy() {
    this.stop.abort()
    this.end()
  }
}
