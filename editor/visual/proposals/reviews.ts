import {isolateHistory} from "@codemirror/commands"
import type {Transaction} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {setAiContextRange} from "../../agent/context-range"
import {
  type Replacement,
  type ReviewOperation,
  type ReviewProposal,
  resolveEdits,
} from "../../agent/proposals"
import {ReviewProposalTracker, type ReviewReceipt} from "../../agent/receipts"
import {mapOperations, reviewOf, setReview} from "../../agent/review-state"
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
  private readonly receipts = new ReviewProposalTracker()

  constructor(
    private readonly editor: ReviewedEditor,
    private readonly place: (edit: Edit) => Replacement,
  ) {}

  get operations(): readonly ReviewOperation[] {
    return reviewOf(this.editor.view.state)?.operations ?? []
  }

  /** Must hear every change of the text. */
  follow({startState, effects}: Transaction) {
    if (reviewOf(startState) && !effects.some(effect => effect.is(setReview))) this.receipts.finish("stale")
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
    const review = reviewOf(view.state)
    const index = this.operations.findIndex(operation => operation.id === id)
    const isRefused = editor.isComposing || (decision !== "reject" && editor.isReadOnly())
    if (!review || index < 0 || isRefused) return
    const isMade = (operation: ReviewOperation) =>
      decision === "all" || (decision === "accept" && operation.id === id)
    const made = review.operations.filter(isMade)
    const isInCard = view.root.activeElement?.closest("[data-review-id]") != null
    const left = review.operations.filter(operation => operation.id !== id && !isMade(operation))
    try {
      const edits = this.editsOf(made)
      const operations = mapOperations(left, edits.changes)
      view.dispatch({
        ...edits,
        selection: {anchor: edits.changes.mapPos(view.state.selection.main.to, 1)},
        effects: [
          edits.effects,
          setAiContextRange.of(null),
          setReview.of(operations.length ? {...review, operations} : null),
        ],
      })
      this.receipts.decide(made.length, decision === "reject" ? 1 : 0, editor.revision)
      this.show(Math.min(index, operations.length - 1), isInCard)
      this.notify("qz-ai-review-resolved", {decision, remaining: operations.length})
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
    view.dispatch({effects: EditorView.scrollIntoView(operation.from, {y: "center"})})
    const enter = () => {
      const accept = showReviewCard(view, operation.id)
      if (isAsked || !keyboardOf(view.dom.ownerDocument).isWriting) accept?.focus({preventScroll: true})
    }
    // The next key mustn't go into the text, which would end the review.
    if (isAsked) enter()
    // A card far away is drawn when its place has been scrolled to.
    view.requestMeasure({read: () => {}, write: enter})
  }
}

/** Scrolls to a card, if it is still there, and answers its first button. */
export function showReviewCard(view: EditorView, id: string) {
  const card = view.contentDOM.querySelector<HTMLElement>(`[data-review-id="${id}"]`)
  card?.scrollIntoView({block: "center"})
  return card?.querySelector<HTMLElement>('[data-action="accept"]')
}
