import {Annotation} from "@codemirror/state"
import {type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {TextRange} from "../../syntax"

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
