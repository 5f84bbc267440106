import {createHash} from "node:crypto"
import {ChunkedText, type EditRequest} from "../../packages/core"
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

function textAfter(text: ChunkedText, request: EditRequest): ChunkedText {
  if ("batches" in request) {
    if (!Array.isArray(request.batches)) throw new Error("Invalid document changes")
    return text.change(request.batches)
  }
  if (typeof request.content !== "string") throw new Error("Invalid document text")
  return ChunkedText.of(request.content)
}

/** Applies an edit to the session's text. Answers false when the request only repeats one already applied. */
export function applyEdit(session: DocumentSession, request: EditRequest): boolean {
  const {state, operations} = session
  const input = fingerprintOf(request)
  const earlier = operations.get(request.operationId)
  if (earlier) {
    if (earlier.input !== input) throw new Error("Operation ID reused with different content")
    return false
  }
  const isCurrent = request.baseRevision === state.revision
  const base = isCurrent ? session : session.replaced.find(({revision}) => revision === request.baseRevision)
  if (!base) throw staleEdit()
  const text = textAfter(base.text, request)
  const isChanged = !text.equals(base.text)
  if (isChanged) {
    if (!isCurrent) {
      // Its window had not seen the file's new text yet: as if the edit had come first, the two are in conflict.
      session.external = session.disk
      session.disk = base.text
      state.resourceState = "conflict"
    }
    session.text = text
    session.replaced = []
    state.revision++
  }
  operations.set(request.operationId, {
    input,
    revision: isCurrent || isChanged ? state.revision : request.baseRevision,
  })
  if (operations.size > longestHistory) operations.delete(operations.keys().next().value!)
  return true
}
