import type {EditorState, Extension, Transaction} from "@codemirror/state"
import {type EditorView, ViewPlugin} from "@codemirror/view"
import {Captures} from "../agent/captures"
import {contextRangeOf, setAiContextRange} from "../agent/context-range"
import type {Replacement, ReviewOperation, ReviewProposal} from "../agent/proposals"
import type {ReviewReceipt} from "../agent/receipts"
import {reviewOf, setReview} from "../agent/review-state"
import {type RawText, rawTextField, type SynchronizationUndo, synchronization} from "../syntax/raw-text"
import {goToFound} from "./found-place"
import {type CardContent, proposalCards, type ReviewedEditor, Reviews} from "./proposals"

/**
 * What the editors of all texts have in common: who may write, the places that the assistant and plugins remember in
 * the text, and the edits that they propose.
 */
export abstract class TextEditor<Edit> implements ReviewedEditor {
  abstract readonly view: EditorView
  abstract readonly documentId: string
  /** Whether an input method composes. */
  abstract readonly isComposing: boolean
  /** Rises with every change of the text. */
  revision = 0
  visualGeneration = 0
  destroyed = false

  /** The user's part of being read-only; `prepared` is the application's. */
  protected readOnly = false
  /** The application has taken the text and must not be overtaken by edits. */
  protected prepared = false
  /** Before the user has pointed or typed, the selection means nothing. */
  protected userSelected = false
  protected readonly captures = new Captures()
  protected readonly reviews = new Reviews<Edit>(this, edit => this.placeEdit(edit))

  /** The language of the cards that show proposed edits. */
  get reviewLocale(): string {
    return reviewOf(this.view.state)?.locale ?? "en"
  }

  abstract assertActive(): void
  abstract createReadOnlyPreview(element: HTMLElement, content: string): {destroy(): void}
  /** Finds the stretch of the text that a proposed edit replaces. */
  protected abstract placeEdit(edit: Edit): Replacement

  isReadOnly(): boolean {
    return this.readOnly || this.prepared
  }

  protected get text(): RawText {
    return this.view.state.field(rawTextField)
  }

  /** The user points or types in the text, or in a table or another drawn part of it. */
  protected noteUse(_event: PointerEvent | KeyboardEvent) {
    this.userSelected = true
  }

  /** Shows proposed edits as cards, and notices that the user has pointed or typed. */
  protected proposals(cardOf: (state: EditorState, operation: ReviewOperation) => CardContent): Extension {
    const note = (event: PointerEvent | KeyboardEvent) => {
      if (!(event.target as Element).closest("[data-qz-editor-ui]")) this.noteUse(event)
    }
    return [
      proposalCards(this, cardOf),
      // The framework's own observers hear nothing of what happens in drawn parts.
      ViewPlugin.define(({contentDOM}) => {
        const listening = new AbortController()
        for (const type of ["pointerdown", "keydown"] as const)
          contentDOM.addEventListener(type, note, {capture: true, signal: listening.signal})
        return {destroy: () => listening.abort()}
      }),
    ]
  }

  /** Must hear every change of the text. */
  protected follow(transaction: Transaction) {
    this.revision++
    this.captures.follow(transaction.changes)
    this.reviews.follow(transaction)
  }

  /** The text has become another one, or is read otherwise: what was remembered of it means nothing any more. */
  protected forget() {
    this.captures.clear()
    this.reviews.reset()
    this.userSelected = false
    const {state} = this.view
    if (reviewOf(state) || contextRangeOf(state))
      this.view.dispatch({effects: [setReview.of(null), setAiContextRange.of(null)]})
  }

  /**
   * Brings the text to one that the application holds: the smallest changes, without a notice. Answers whether there
   * were any.
   */
  synchronizeContent(content: string, undo?: SynchronizationUndo): boolean {
    this.assertActive()
    const transaction = synchronization(this.view.state, content, undo)
    if (!transaction) return false
    this.view.dispatch(transaction)
    if (transaction.changes.empty) this.revision++
    return !transaction.changes.empty
  }

  /** Goes to a stretch that the user has chosen from a list. Answers whether the text has one there. */
  goToFound(from: number, to: number): boolean {
    this.assertActive()
    if (from < 0 || from > to || to > this.view.state.doc.length) return false
    goToFound(this.view, {from, to})
    return true
  }

  /** Shows the user what the assistant works on; without an id, nothing any more. */
  setContextSelection(id?: string | null) {
    this.assertActive()
    const capture = id ? this.captures.get(id) : undefined
    if (id && !capture) throw new Error("Selection is stale")
    this.view.dispatch({effects: setAiContextRange.of(capture ?? null)})
  }

  /** The text before and after a proposal, which changes nothing. */
  previewChanges(proposal: ReviewProposal<Edit>) {
    return this.reviews.preview(proposal)
  }

  /** Shows each edit to the user, who decides. */
  reviewChanges(proposal: ReviewProposal<Edit>, options?: {locale?: string}): ReviewReceipt {
    return this.reviews.start(proposal, options)
  }

  acceptReview(id: string) {
    this.reviews.decide("accept", id)
  }

  rejectReview(id: string) {
    this.reviews.decide("reject", id)
  }

  /** @param id of any edit that waits */
  acceptAllReviews(id: string) {
    this.reviews.decide("all", id)
  }

  cancelReview() {
    this.reviews.cancel()
  }

  getReviewStatus(proposalId: string): ReviewReceipt {
    return this.reviews.status(proposalId)
  }
}
