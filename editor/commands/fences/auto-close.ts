import {isolateHistory} from "@codemirror/commands"
import {syntaxTree, syntaxTreeAvailable} from "@codemirror/language"
import type {Text} from "@codemirror/state"
import {type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {isLocked, outward, visualModeFacet} from "../../syntax"
import {unclosedFenceInsertion} from "./closing"

/** The fenced blocks that touch what the view shows. */
function visibleFences({state, visibleRanges}: EditorView): SyntaxNode[] {
  const fences = new Map<number, SyntaxNode>()
  const add = (node: SyntaxNode) => {
    if (node.name === "FencedCode") fences.set(node.from, node)
  }
  const tree = syntaxTree(state)
  for (const {from, to} of visibleRanges) {
    for (const node of outward(tree.resolve(from, -1))) add(node)
    for (const node of outward(tree.resolve(to, 1))) add(node)
    tree.iterate({from, to, enter: node => add(node.node)})
  }
  return [...fences.values()]
}

/** Closes the fences that are left open in the visible part of the document. */
export const autoCloseFencesPlugin = ViewPlugin.fromClass(
  class {
    private scheduled = false
    private destroyed = false
    /** The text that undo or redo left: what the user took back isn't put there again. */
    private undone: Text | undefined
    /** Fences closed already. One that still reads as open is left alone until the user edits. */
    private closed: {doc: Text; starts: Set<number>} | undefined

    constructor(private readonly view: EditorView) {
      this.schedule()
    }

    update(update: ViewUpdate) {
      const isHistory = update.transactions.some(
        transaction => transaction.isUserEvent("undo") || transaction.isUserEvent("redo"),
      )
      if (isHistory) {
        this.undone = update.state.doc
        return
      }
      const reconfigured = update.transactions.some(transaction => transaction.reconfigured)
      const parsed = syntaxTree(update.state) !== syntaxTree(update.startState)
      if (update.docChanged || update.viewportChanged || reconfigured || parsed) this.schedule()
    }

    destroy() {
      this.destroyed = true
    }

    private schedule() {
      if (this.scheduled) return
      this.scheduled = true
      queueMicrotask(() => {
        this.scheduled = false
        if (!this.destroyed) this.closeFences()
      })
    }

    private closeFences() {
      const {view} = this
      const {state} = view
      if (!state.facet(visualModeFacet) || isLocked(view.state)) return
      if (state.doc === this.undone || !syntaxTreeAvailable(state)) return
      const known = this.closed?.doc === state.doc ? this.closed.starts : new Set<number>()
      const fences = visibleFences(view).filter(fence => !known.has(fence.from))
      const changes = fences.flatMap(fence => unclosedFenceInsertion(state, fence) ?? [])
      if (!changes.length) return
      const changeSet = state.changes(changes)
      const starts = [...known, ...fences.map(fence => fence.from)]
      view.dispatch({
        changes: changeSet,
        annotations: isolateHistory.of("full"),
        userEvent: "input.format",
      })
      this.closed = {doc: view.state.doc, starts: new Set(starts.map(start => changeSet.mapPos(start)))}
    }
  },
)
