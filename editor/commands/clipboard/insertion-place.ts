import {isolateHistory} from "@codemirror/commands"
import {Annotation} from "@codemirror/state"
import {type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {withLineFeeds} from "../../../packages/core"
import type {InsertionTarget} from "../../context"
import type {TextRange} from "../../syntax"
import {editorTexts} from "../../texts"
import {arranged} from "../replace/arranged"
import {pasteSlice} from "./pasting/slice"
import {sliceOf} from "./slice"

/** The place of something that takes a while to come. It follows edits elsewhere, and is lost with its text. */
interface PasteTarget {
  from: number
  to: number
  readonly text: string
  readonly order: number
}

let lastOrder = 0

/** On a transaction that brings what was asked for: when that was. */
const arrival = Annotation.define<number>()

export const pasteTargets = ViewPlugin.fromClass(
  class {
    private readonly targets = new Set<PasteTarget>()
    private destroyed = false

    constructor(private readonly view: EditorView) {}

    update({transactions}: ViewUpdate) {
      for (const transaction of transactions) {
        if (!transaction.docChanged) continue
        // What comes to the same place stands there in the order in which it was asked for, before what was typed since.
        const order = transaction.annotation(arrival) ?? Number.POSITIVE_INFINITY
        for (const target of this.targets) {
          const {from, to} = target
          const isCaret = from === to
          target.from = transaction.changes.mapPos(from, isCaret && order > target.order ? -1 : 1)
          target.to = isCaret ? target.from : transaction.changes.mapPos(to, -1)
        }
      }
    }

    destroy() {
      this.destroyed = true
    }

    /** Remembers a range, by default the selection, until `release` is called. */
    capture({from, to}: TextRange = this.view.state.selection.main) {
      const text = this.view.state.sliceDoc(from, to)
      const target: PasteTarget = {from, to, text, order: ++lastOrder}
      this.targets.add(target)
      return {
        isValid: () => !this.destroyed && this.view.state.sliceDoc(target.from, target.to) === target.text,
        get range(): TextRange {
          return {from: target.from, to: target.to}
        },
        select: () => this.view.dispatch({selection: {anchor: target.from, head: target.to}}),
        /** Marks the transaction that brings what was waited for. */
        arrived: () => arrival.of(target.order),
        release: () => this.targets.delete(target),
      }
    }
  },
)

/** Where a drop or paste below the last block goes. */
export interface OpenPlace {
  position: number
  /** What makes a new block of the text that comes there. */
  prefix: string
}

/** A place in the text for Markdown that the application is still preparing. */
export interface InsertionPlace {
  /** The text that was selected there. */
  readonly selected: string
  isValid(): boolean
  /**
   * Inserts the Markdown so that it fits what is around it, as an undo step of its own, once no input method composes.
   * The caret follows unless the user has gone elsewhere. Throws what the user is to read when the place is gone.
   */
  insert(markdown: string): Promise<void>
  release(): void
}

/** Remembers the selection, or another place, until `release` is called. */
export function captureTextInsertion(editor: InsertionTarget, place?: TextRange | OpenPlace): InsertionPlace {
  const {view} = editor
  const isOpen = place && "prefix" in place
  const range = isOpen ? {from: place.position, to: place.position} : place
  const target = view.plugin(pasteTargets)!.capture(range)
  const isValid = () => editor.acceptsResults && target.isValid()

  /** The transaction that puts the text there, as if the selection still were there too. */
  const write = (markdown: string) => {
    const {from, to} = target.range
    if (isOpen) {
      const insert = place.prefix + markdown
      return {changes: {from, to, insert}, selection: {anchor: from + insert.length}}
    }
    const there = view.state.update({selection: {anchor: from, head: to}, filter: false}).state
    return pasteSlice(there, sliceOf(markdown))
  }

  return {
    selected: view.state.sliceDoc(target.range.from, target.range.to),
    isValid,
    async insert(markdown) {
      await editor.whenComposed()
      if (editor.destroyed) return
      if (!isValid()) throw new Error(editorTexts(editor.preferences.locale).insertions.placeGone)
      const {from, to} = target.range
      const {main} = view.state.selection
      const isWaiting = main.from === from && main.to === to
      const {changes, selection} = write(withLineFeeds(markdown))
      view.dispatch({
        changes,
        selection: isWaiting ? selection : undefined,
        scrollIntoView: isWaiting,
        annotations: [isolateHistory.of("full"), arranged.of(true), target.arrived()],
        userEvent: "input.paste",
      })
    },
    release: () => target.release(),
  }
}
