const MAX_RECEIPTS = 100

type ReviewStatus =
  | "pending_review"
  | "partially_accepted"
  | "accepted"
  | "rejected"
  /** Dismissed, or replaced by a newer review. */
  | "cancelled"
  /** The text has become another one, or the user has changed what was to be edited. */
  | "stale"

/** What has become of a proposal's edits, by their number. */
interface Outcome {
  accepted: number
  rejected: number
  /** Gone because the user has changed their text. */
  outdated: number
}

/** How far the review of a proposal has got. */
export interface ReviewReceipt extends Outcome {
  proposalId: string
  documentId: string
  baseRevision: number
  total: number
  remaining: number
  status: ReviewStatus
  reviewPending: boolean
  applied: boolean
  /** The revision after the last accepted edit. */
  appliedRevision?: number
}

const statusOf = ({total, accepted, outdated, remaining}: ReviewReceipt): ReviewStatus => {
  if (accepted) return accepted === total ? "accepted" : "partially_accepted"
  if (remaining) return "pending_review"
  return outdated ? "stale" : "rejected"
}

/** The receipts of an editor's reviews; only the one under way changes. */
export class ReviewProposalTracker {
  private readonly receipts = new Map<string, ReviewReceipt>()
  private current?: ReviewReceipt

  /** @param onChange hears how far a review has got, whenever it gets on or ends */
  constructor(private readonly onChange: (receipt: ReviewReceipt) => void = () => {}) {}

  start({documentId, revision}: {documentId: string; revision: number}, total: number): ReviewReceipt {
    this.finish("cancelled")
    const receipt: ReviewReceipt = {
      proposalId: crypto.randomUUID(),
      documentId,
      baseRevision: revision,
      total,
      accepted: 0,
      rejected: 0,
      outdated: 0,
      remaining: total,
      status: "pending_review",
      reviewPending: true,
      applied: false,
    }
    this.current = receipt
    this.receipts.set(receipt.proposalId, receipt)
    for (const oldest of [...this.receipts.keys()].slice(0, -MAX_RECEIPTS)) this.receipts.delete(oldest)
    this.onChange({...receipt})
    return {...receipt}
  }

  /**
   * Some edits wait no longer.
   * @param revision the editor's by now
   */
  advance({accepted = 0, rejected = 0, outdated = 0}: Partial<Outcome>, revision: number) {
    const {current} = this
    if (!current) return
    current.accepted += accepted
    current.rejected += rejected
    current.outdated += outdated
    current.remaining -= accepted + rejected + outdated
    current.reviewPending = current.remaining > 0
    if (accepted) current.appliedRevision = revision
    if (!current.remaining) this.current = undefined
    this.update(current)
  }

  /** Edits that were accepted count as rejected while they are undone. */
  undo(proposalId: string, count: number) {
    const receipt = this.receipts.get(proposalId)
    if (!receipt) return
    receipt.accepted -= count
    receipt.rejected += count
    this.update(receipt)
  }

  private update(receipt: ReviewReceipt) {
    receipt.applied = receipt.accepted > 0
    const isCutShort = receipt.remaining > 0 && !receipt.reviewPending
    if (!isCutShort) receipt.status = statusOf(receipt)
    this.onChange({...receipt})
  }

  /** The proposal that waits for the user. */
  get pendingId() {
    return this.current?.proposalId
  }

  finish(status: ReviewStatus) {
    const {current} = this
    if (!current) return
    Object.assign(current, {status, reviewPending: false})
    this.current = undefined
    this.onChange({...current})
  }

  get(proposalId: string): ReviewReceipt {
    const receipt = this.receipts.get(proposalId)
    if (!receipt)
      throw new Error("Unknown review proposal; it may belong to another document or have expired")
    return {...receipt}
  }
}
