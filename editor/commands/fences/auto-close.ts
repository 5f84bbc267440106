import {isolateHistory} from "@codemirror/commands"
import {syntaxTree, syntaxTreeAvailable} from "@codemirror/language"
import type {ChangeDesc, EditorState, Transaction} from "@codemirror/state"
import {type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {closingFence, enclosing, isLocked, outward, visualModeFacet} from "../../syntax"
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

interface Edit {
  before: EditorState
  changes: ChangeDesc
}

const userEvents = ["input", "delete", "move"]
/** What the assistant has written is what the user has agreed to, to the letter. */
const isByUser = (transaction: Transaction) =>
  transaction.docChanged &&
  !transaction.isUserEvent("input.ai") &&
  userEvents.some(event => transaction.isUserEvent(event))

/** Whether a fence was open before the edit already: what a file holds stays as it is. */
function wasOpen({before, changes}: Edit, fence: SyntaxNode) {
  const from = changes.invertedDesc.mapPos(fence.from)
  const node = enclosing(before, from, 1, "FencedCode")
  return node?.from === from && !closingFence(node)
}

/** Closes the fences that an edit of the user left open in the visible part of the document. */
export const autoCloseFencesPlugin = ViewPlugin.fromClass(
  class {
    private scheduled = false
    private destroyed = false
    /** What the user has edited since the fences were last looked at. */
    private edit: Edit | undefined

    constructor(private readonly view: EditorView) {}

    update({transactions, docChanged, changes, startState}: ViewUpdate) {
      // What the user took back isn't put there again.
      if (transactions.some(each => each.isUserEvent("undo") || each.isUserEvent("redo")))
        this.edit = undefined
      else if (docChanged && this.edit)
        this.edit = {before: this.edit.before, changes: this.edit.changes.composeDesc(changes)}
      else if (transactions.some(isByUser)) this.edit = {before: startState, changes: changes.desc}
      if (this.edit) this.schedule()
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
      const {view, edit} = this
      const {state} = view
      if (!edit || isLocked(state) || !syntaxTreeAvailable(state)) return
      this.edit = undefined
      if (!state.facet(visualModeFacet)) return
      const changes = visibleFences(view)
        .filter(fence => !wasOpen(edit, fence))
        .flatMap(fence => unclosedFenceInsertion(state, fence) ?? [])
      if (!changes.length) return
      view.dispatch({changes, annotations: isolateHistory.of("full"), userEvent: "input.format"})
    }
  },
)
