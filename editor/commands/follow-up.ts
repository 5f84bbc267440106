import {isolateHistory} from "@codemirror/commands"
import type {ChangeDesc, ChangeSet} from "@codemirror/state"
import {EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {CommandTarget} from "./target"

/**
 * Changes that belong to what a key did, but stand so far from the caret that the key needn't wait for them.
 * They follow piece by piece after the next frame, or at once when the user does something else. To undo they are
 * part of the key's own step.
 */
export const followUpChanges = ViewPlugin.fromClass(
  class {
    private pieces: ChangeSet[] = []
    private timer?: ReturnType<typeof setTimeout>

    constructor(private readonly view: EditorView) {}

    add(pieces: readonly ChangeSet[]) {
      this.pieces.push(...pieces)
      this.schedule()
    }

    update({docChanged, changes, transactions}: ViewUpdate) {
      if (!docChanged || !this.pieces.length) return
      // Undo has taken back what they belong to.
      if (transactions.some(transaction => transaction.isUserEvent("undo"))) this.pieces = []
      else this.mapPieces(changes)
    }

    destroy() {
      clearTimeout(this.timer)
    }

    finish() {
      while (this.pieces.length) this.next()
    }

    private mapPieces(changes: ChangeDesc) {
      this.pieces = this.pieces.map(piece => piece.map(changes))
    }

    private schedule() {
      clearTimeout(this.timer)
      this.timer = setTimeout(() => {
        if (this.view.composing) return this.schedule()
        this.next()
        if (this.pieces.length) this.schedule()
      }, 16)
    }

    private next() {
      const piece = this.pieces.shift()
      if (!piece || this.view.state.readOnly) return
      this.view.dispatch({
        changes: piece,
        // The history adds changes of this kind to its last step, whatever came between.
        userEvent: "input.type.compose",
        annotations: isolateHistory.of("after"),
        filter: false,
      })
    }
  },
  {
    eventObservers: Object.fromEntries(
      ["keydown", "pointerdown", "compositionstart", "beforeinput", "paste", "cut", "drop"].map(type => [
        type,
        function (this: {finish(): void}) {
          this.finish()
        },
      ]),
    ),
  },
)

/** What lets a command's changes follow later; nothing for a target that isn't a view with the extension. */
export const followUpsOf = (target: CommandTarget) =>
  target instanceof EditorView ? (target.plugin(followUpChanges) ?? undefined) : undefined
