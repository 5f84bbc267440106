import {isolateHistory} from "@codemirror/commands"
import type {Transaction} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {reviewChanged} from "../../../packages/plugin-core"
import {setAiContextRange} from "../../agent/context-range"
import {
  type Replacement,
  type ReviewOperation,
  type ReviewProposal,
  resolveEdits,
} from "../../agent/proposals"
import {ReviewProposalTracker, type ReviewReceipt} from "../../agent/receipts"
import {acceptEdits, endEdits, reviewOf, setReview} from "../../agent/review-state"
import {keyboardOf} from "../../keyboard"
import {applyRawEdits, rawTextField, setLineSeparators} from "../../syntax/raw-text"
import type {ReviewHost} from "./review-card"

type ReviewDecision = "accept" | "reject" | "all"

/** An editor whose text others propose to change. */
export interface ReviewedEditor extends ReviewHost {
  readonly view: EditorView
  readonly documentId: string
  readonly revision: number
  readonly isComposing: boolean
  assertActive(): void
}

/** Proposed edits of an editor's text: shown as cards, and made as far as the user accepts them. */
export class Reviews<Edit> {
  private readonly receipts = new ReviewProposalTracker(reviewChanged)

  constructor(
    private readonly editor: ReviewedEditor,
    private readonly place: (edit: Edit) => Replacement,
  ) {}

  get operations(): readonly ReviewOperation[] {
    return reviewOf(this.editor.view.state)?.operations ?? []
  }

  /** Must hear every change of the text. */
  follow(transaction: Transaction) {
    const {startState, state, effects} = transaction
    if (transaction.isUserEvent("undo") || transaction.isUserEvent("redo"))
      for (const effect of effects)
        if (effect.is(acceptEdits)) this.receipts.undo(effect.value.proposalId, -effect.value.count)
    if (effects.some(effect => effect.is(setReview))) return
    const [before = 0, left = 0] = [startState, state].map(state => reviewOf(state)?.operations.length)
    const ended = effects.flatMap(effect => (effect.is(endEdits) ? effect.value : []))
    const outdated = before - ended.length - left
    if (outdated) this.receipts.advance({outdated}, this.editor.revision)
  }

  /** The text has become another one. */
  reset() {
    this.receipts.finish("stale")
  }

  private resolve(proposal: ReviewProposal<Edit>): ReviewOperation[] {
    const {editor} = this
    editor.assertActive()
    if (editor.isReadOnly()) throw new Error("Document is read-only")
    if (editor.isComposing) throw new Error("Finish input composition before applying changes")
    if (proposal?.documentId !== editor.documentId || proposal.baseRevision !== editor.revision)
      throw new Error("Document changed. Generate a new proposal.")
    return resolveEdits(editor.view.state.field(rawTextField), proposal.edits, this.place)
  }

  /** The transaction that makes some edits: to the letter, and as an undo step of its own. */
  private editsOf(operations: readonly ReviewOperation[]) {
    const {changes, separators} = applyRawEdits(this.editor.view.state, operations)
    return {
      changes,
      effects: setLineSeparators.of(separators),
      annotations: isolateHistory.of("full"),
      userEvent: "input.ai",
      filter: false,
    }
  }

  /** The text before and after a proposal, which changes nothing. */
  preview(proposal: ReviewProposal<Edit>) {
    const operations = this.resolve(proposal)
    const {documentId, view} = this.editor
    return {
      documentId,
      baseRevision: proposal.baseRevision,
      before: view.state.field(rawTextField).raw,
      after: applyRawEdits(view.state, operations).after,
    }
  }

  /** Makes all edits at once. */
  apply(proposal: ReviewProposal<Edit>) {
    this.editor.view.dispatch(this.editsOf(this.resolve(proposal)))
  }

  /** Shows each edit to the user, who decides. */
  start(proposal: ReviewProposal<Edit>, {locale}: {locale?: string} = {}): ReviewReceipt {
    const {editor} = this
    const operations = this.resolve(proposal)
    const receipt = this.receipts.start(editor, operations.length)
    const language = locale || editor.view.contentDOM.lang || document.documentElement.lang || "en"
    editor.view.dispatch({effects: setReview.of({operations, locale: language})})
    this.show(0)
    return receipt
  }

  /** @param id of an edit that waits; for "all", of any */
  decide(decision: ReviewDecision, id: string) {
    const {editor} = this
    const {view} = editor
    editor.assertActive()
    const {operations} = this
    const index = operations.findIndex(operation => operation.id === id)
    const isRefused = editor.isComposing || (decision !== "reject" && editor.isReadOnly())
    if (index < 0 || isRefused) return
    const decided = decision === "all" ? operations : [operations[index]!]
    const made = decision === "reject" ? [] : decided
    const isInCard = view.root.activeElement?.closest("[data-review-id]") != null
    try {
      const edits = this.editsOf(made)
      view.dispatch({
        ...edits,
        selection: {anchor: edits.changes.mapPos(view.state.selection.main.to, 1)},
        effects: [
          edits.effects,
          setAiContextRange.of(null),
          endEdits.of(decided.map(({id}) => id)),
          // What takes nothing over is nothing to undo.
          ...(made.length
            ? [acceptEdits.of({proposalId: this.receipts.pendingId!, count: made.length})]
            : []),
        ],
      })
      this.receipts.advance(decision === "reject" ? {rejected: 1} : {accepted: made.length}, editor.revision)
      const {length} = this.operations
      this.show(Math.min(index, length - 1), isInCard)
      this.notify("qz-ai-review-resolved", {decision, remaining: length})
    } catch (error) {
      this.cancel()
      this.notify("qz-ai-review-error", String(error))
    }
  }

  private notify(event: string, detail: unknown) {
    this.editor.view.dom.dispatchEvent(new CustomEvent(event, {bubbles: true, detail}))
  }

  cancel() {
    const {editor} = this
    editor.assertActive()
    this.receipts.finish("cancelled")
    if (reviewOf(editor.view.state)) editor.view.dispatch({effects: setReview.of(null)})
  }

  status(proposalId: string): ReviewReceipt {
    this.editor.assertActive()
    const receipt = this.receipts.get(proposalId)
    if (receipt.documentId !== this.editor.documentId) throw new Error("Review belongs to another document")
    return receipt
  }

  /**
   * Brings a card into view, and the keyboard to it.
   * @param isAsked whether the user goes through the cards; what comes by itself takes it from no text or field
   */
  private show(index: number, isAsked = false) {
    const operation = this.operations[index]
    if (!operation) return
    const {view} = this.editor
    goToCard(view, operation, accept => {
      if (isAsked || !keyboardOf(view.dom.ownerDocument).isWriting) accept.focus({preventScroll: true})
    })
  }
}

/** Brings an edit's card into view, and hands its first button over. */
export function goToCard(
  view: EditorView,
  {id, from}: ReviewOperation,
  enter: (accept: HTMLElement) => void,
) {
  const show = () => {
    const card = view.contentDOM.querySelector<HTMLElement>(`[data-review-id="${id}"]`)
    if (!card) return false
    const fits = card.offsetHeight <= view.scrollDOM.clientHeight
    card.scrollIntoView({block: fits ? "center" : "start"})
    enter(card.querySelector<HTMLElement>('[data-action="accept"]')!)
    return true
  }
  // At once: the next key mustn't go into the text. The lines around it may still get other heights.
  if (show()) return view.requestMeasure({read: () => {}, write: show})
  // One far away is drawn when its place has been scrolled to, which happens before the next frame shows.
  view.dispatch({effects: EditorView.scrollIntoView(from, {y: "center"})})
  view.dom.ownerDocument.defaultView!.requestAnimationFrame(show)
}
