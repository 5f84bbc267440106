const MAX_RECEIPTS = 100

export type ReviewStatus =
  | "pending_review"
  | "partially_accepted"
  | "accepted"
  | "rejected"
  /** Dismissed, or replaced by a newer review. */
  | "cancelled"
  /** The text has changed otherwise. */
  | "stale"

/** How far the review of a proposal has got. */
export interface ReviewReceipt {
  proposalId: string
  documentId: string
  baseRevision: number
  total: number
  accepted: number
  rejected: number
  remaining: number
  status: ReviewStatus
  reviewPending: boolean
  applied: boolean
  /** The revision after the last accepted edit. */
  appliedRevision?: number
}

const statusOf = ({total, accepted, remaining}: ReviewReceipt): ReviewStatus => {
  if (remaining) return accepted ? "partially_accepted" : "pending_review"
  if (accepted === total) return "accepted"
  return accepted ? "partially_accepted" : "rejected"
}

/** The receipts of an editor's reviews; only the one under way changes. */
export class ReviewProposalTracker {
  private readonly receipts = new Map<string, ReviewReceipt>()
  private current?: ReviewReceipt

  start({documentId, revision}: {documentId: string; revision: number}, total: number): ReviewReceipt {
    this.finish("cancelled")
    const receipt: ReviewReceipt = {
      proposalId: crypto.randomUUID(),
      documentId,
      baseRevision: revision,
      total,
      accepted: 0,
      rejected: 0,
      remaining: total,
      status: "pending_review",
      reviewPending: true,
      applied: false,
    }
    this.current = receipt
    this.receipts.set(receipt.proposalId, receipt)
    for (const oldest of [...this.receipts.keys()].slice(0, -MAX_RECEIPTS)) this.receipts.delete(oldest)
    return {...receipt}
  }

  /** @param revision the editor's after the decision */
  decide(accepted: number, rejected: number, revision: number) {
    const {current} = this
    if (!current) return
    current.accepted += accepted
    current.rejected += rejected
    current.remaining -= accepted + rejected
    current.applied = current.accepted > 0
    current.reviewPending = current.remaining > 0
    if (accepted) current.appliedRevision = revision
    current.status = statusOf(current)
    if (!current.remaining) this.current = undefined
  }

  finish(status: ReviewStatus) {
    if (this.current) Object.assign(this.current, {status, reviewPending: false})
    this.current = undefined
  }

  get(proposalId: string): ReviewReceipt {
    const receipt = this.receipts.get(proposalId)
    if (!receipt)
      throw new Error("Unknown review proposal; it may belong to another document or have expired")
    return {...receipt}
  }
}
