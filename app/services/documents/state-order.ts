import type {DocumentState} from "../../../packages/core"

const counters = ["revision", "pathEpoch", "leaseEpoch", "persistedRevision"] as const

type OrderedState = Pick<DocumentState, "documentId" | (typeof counters)[number] | "stateVersion">

/**
 * Whether a state that arrives may take the place of the known one: messages may overtake one another.
 * Equal states may.
 */
export function follows(candidate: OrderedState, known: OrderedState): boolean {
  const isOlderVersion = (candidate.stateVersion ?? Number.POSITIVE_INFINITY) < (known.stateVersion ?? 0)
  return (
    candidate.documentId === known.documentId &&
    !isOlderVersion &&
    counters.every(counter => candidate[counter] >= known[counter])
  )
}
