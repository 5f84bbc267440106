import {type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"

/** The place of a paste that takes a while. It follows edits elsewhere, and is lost with its text. */
interface PasteTarget {
  from: number
  to: number
  readonly text: string
}

export const pasteTargets = ViewPlugin.fromClass(
  class {
    private readonly targets = new Set<PasteTarget>()
    private destroyed = false

    constructor(private readonly view: EditorView) {}

    update({docChanged, changes}: ViewUpdate) {
      if (!docChanged) return
      for (const target of this.targets) {
        const {from, to} = target
        target.from = changes.mapPos(from, from === to ? 1 : -1)
        target.to = changes.mapPos(to, 1)
      }
    }

    destroy() {
      this.destroyed = true
    }

    /** Remembers the selection until `release` is called. */
    capture() {
      const {from, to} = this.view.state.selection.main
      const target = {from, to, text: this.view.state.sliceDoc(from, to)}
      this.targets.add(target)
      return {
        isValid: () =>
          !this.destroyed &&
          !this.view.state.readOnly &&
          this.view.state.sliceDoc(target.from, target.to) === target.text,
        select: () => this.view.dispatch({selection: {anchor: target.from, head: target.to}}),
        release: () => this.targets.delete(target),
      }
    }
  },
)
