// Keys that are meant for a list of completions which is still on its way. What they do must not depend on how fast
// the machine is: without this, Enter would break the line, Tab would indent it, and arrows would leave the link that is being typed.
import {
  type Completion,
  CompletionContext,
  type CompletionResult,
  closeCompletion,
  completionStatus,
  insertCompletionText,
  pickedCompletion,
} from "@codemirror/autocomplete"
import {type EditorSelection, type Extension, MapMode, Prec} from "@codemirror/state"
import {EditorView, type PluginValue, runScopeHandlers, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {linkTargetContext} from "./targets"

type Complete = (context: CompletionContext) => CompletionResult | null | Promise<CompletionResult | null>

/** An Enter or Tab that waits for the entries it chooses from. */
interface Choice {
  key: KeyboardEvent
  /** Where it was pressed, while the user types on. */
  at: number | null
  documentId: string
  /** How many entries below the first. */
  index: number
}

/** Takes one of the options, or the nearest one that there is. Answers whether there is any. */
function applyOption(view: EditorView, from: number, options: readonly Completion[], index: number) {
  const option = options[Math.max(0, Math.min(index, options.length - 1))]
  if (!option) return false
  const {state} = view
  const {label, apply = label} = option
  const to = state.selection.main.head
  if (typeof apply === "function") apply(view, option, from, to)
  else
    view.dispatch({
      ...insertCompletionText(state, apply, from, to),
      annotations: pickedCompletion.of(option),
    })
  return true
}

class EarlyKeys implements PluginValue {
  private choice?: Choice
  private moves: KeyboardEvent[] = []
  /** The user's own selection, while an entry is put in elsewhere. */
  private caret?: EditorSelection
  private destroyed = false

  constructor(
    private readonly editor: EditorWith<"acceptsResults" | "documentId" | "runHostTask" | "whenComposed">,
    private readonly complete: Complete,
    private readonly view: EditorView,
  ) {}

  update({docChanged, changes, state}: ViewUpdate) {
    const {choice} = this
    if (docChanged) {
      this.moves = []
      this.caret = this.caret?.map(changes, 1)
    }
    if (docChanged && choice && choice.at !== null)
      choice.at = changes.mapPos(choice.at, -1, MapMode.TrackDel)
    if (this.moves.length && completionStatus(state) !== "pending") queueMicrotask(() => this.replayMoves())
  }

  private replayMoves() {
    const {moves, view} = this
    this.moves = []
    if (!this.destroyed) for (const event of moves) runScopeHandlers(view, event, "editor")
  }

  onKeyDown(event: KeyboardEvent): boolean {
    const {state} = this.view
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey
    if (!isPlain || this.choice || completionStatus(state) !== "pending") return false
    if (event.key === "Enter" || event.key === "Tab") return this.choose(event)
    if (!/^Arrow(?:Up|Down)$/.test(event.key)) return false
    const {head} = state.selection.main
    const isExpected = !!linkTargetContext(state, head) || !!this.complete(this.contextAt(head))
    if (isExpected) this.moves.push(event)
    return isExpected
  }

  private contextAt(position: number) {
    return new CompletionContext(this.view.state, position, false, this.view)
  }

  private choose(key: KeyboardEvent): boolean {
    const {view, editor, moves} = this
    const {state} = view
    const at = state.selection.main.head
    const found = this.complete(this.contextAt(at))
    if (!found) return false
    const index = moves.reduce((sum, {key}) => sum + (key === "ArrowDown" ? 1 : -1), 0)
    if (!(found instanceof Promise)) {
      const typed = state.sliceDoc(found.from, at)
      const options = found.options.filter(({label}) => found.filter === false || label.startsWith(typed))
      return applyOption(view, found.from, options, index)
    }
    const choice: Choice = {key, at, documentId: editor.documentId, index}
    this.choice = choice
    this.moves = []
    closeCompletion(view)
    void editor.runHostTask(async () => {
      const result = await found
      await editor.whenComposed()
      this.choice = undefined
      if (!this.destroyed && editor.acceptsResults && editor.documentId === choice.documentId)
        this.finish(choice, result)
    })
    return true
  }

  /** The entry goes where it was asked for; the caret stays where it has gone since. */
  private finish({at, key, index}: Choice, result: CompletionResult | null) {
    const {view} = this
    const {selection} = view.state
    if (at === null) return
    const isElsewhere = !selection.main.empty || selection.main.head !== at
    if (isElsewhere) {
      view.dispatch({selection: {anchor: at}})
      this.caret = selection
    }
    if (!result || !applyOption(view, result.from, result.options, index))
      runScopeHandlers(view, key, "editor")
    if (this.caret) view.dispatch({selection: this.caret, scrollIntoView: true})
    this.caret = undefined
  }

  destroy() {
    this.destroyed = true
  }
}

/** Lets keys wait for the list that they are meant for. */
export function earlyKeys(
  editor: EditorWith<"acceptsResults" | "documentId" | "runHostTask" | "whenComposed">,
  complete: Complete,
): Extension {
  const plugin = ViewPlugin.define(view => new EarlyKeys(editor, complete, view))
  return [
    plugin,
    Prec.highest(
      EditorView.domEventHandlers({keydown: (event, view) => view.plugin(plugin)?.onKeyDown(event) ?? false}),
    ),
  ]
}
