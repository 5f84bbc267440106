import {createHash} from "node:crypto"
import {applyDocumentChanges, type EditRequest} from "../../packages/core"
import type {DocumentSession} from "./session"

const longestHistory = 2048

export const staleEdit = () => new Error("Stale or frozen document edit rejected")

/** Equal for a repeated request, whatever it carries. */
function fingerprintOf(request: EditRequest) {
  const {content, ...rest} = request as EditRequest & {content?: unknown}
  const hash = createHash("sha256").update(JSON.stringify(rest))
  if (typeof content === "string") hash.update("\n").update(content)
  return hash.digest("hex")
}

/** Applies an edit to the session's text. Answers false when the request only repeats one already applied. */
export function applyEdit({state, operations}: DocumentSession, request: EditRequest): boolean {
  const input = fingerprintOf(request)
  const earlier = operations.get(request.operationId)
  if (earlier) {
    if (earlier.input !== input) throw new Error("Operation ID reused with different content")
    return false
  }
  if (request.baseRevision !== state.revision) throw staleEdit()
  const text = "batches" in request ? applyDocumentChanges(state.content, request.batches) : request.content
  if (typeof text !== "string") throw new Error("Invalid document text")
  if (text !== state.content) {
    state.content = text
    state.revision++
  }
  operations.set(request.operationId, {input, revision: state.revision})
  if (operations.size > longestHistory) operations.delete(operations.keys().next().value!)
  return true
}
