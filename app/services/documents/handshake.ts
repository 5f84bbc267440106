import {closeCancelled, hasCode, toError} from "../../../packages/core"
import * as documents from "../../../packages/core/channels/documents"
import {ask, hear} from "../bridge"
import type {FailureDecision} from "./lifecycle"
import {pageDocuments, type WindowDocuments} from "./window-documents"

const closingReasons: readonly documents.PreparationReason[] = ["close", "quit", "update"]

/** How a window answers the host's preparation requests. */
interface PreparationCallbacks {
  /** Whether unsaved documents may be saved without asking. */
  autoSave: () => boolean
  /** Saves the window's own state before the window goes away. */
  finalize?: (reason: documents.PreparationReason) => unknown
  /** Blocks the window's input while the host or the user decides. */
  onAwaiting?: (waiting: boolean) => void
  /** The window's own way to ask about unsaved documents; default: the host asks. */
  resolveUnsaved?: (reason: documents.PreparationReason, paths?: string[]) => boolean | Promise<boolean>
  /** Asks the user what to do about a failed preparation. */
  decide?: (error: Error, reason: documents.PreparationReason) => FailureDecision | Promise<FailureDecision>
}

async function answerPreparation(
  {api, lifecycle, bridge}: WindowDocuments,
  {autoSave, finalize, onAwaiting, resolveUnsaved, decide}: PreparationCallbacks,
  {id, reason, finalizesWindow}: documents.PreparationRequest,
) {
  const isClosing = closingReasons.includes(reason)
  const reportWaiting = (show?: boolean) =>
    ask(bridge(), documents.awaitingDecision, id, ...(show === undefined ? [] : [show]))

  /** Prepares until it works or the user goes on without it. */
  const prepare = async () => {
    for (;;) {
      try {
        return await lifecycle.prepare(reason)
      } catch (error) {
        if (!isClosing || !decide || hasCode(error, "CANCELLED")) throw error
        onAwaiting?.(true)
        await reportWaiting(true)
        const decision = await decide(toError(error), reason)
        if (decision === "cancel") throw closeCancelled()
        if (decision === "discard") return
        onAwaiting?.(false)
        lifecycle.resumeAdapters()
      }
    }
  }

  try {
    if (lifecycle.busy) {
      // At its end the window's own operation lets everybody edit again. A question that it asks is withdrawn:
      // closing asks about every document.
      if (isClosing) onAwaiting?.(false)
      await lifecycle.idle()
    }
    await prepare()
    // Until the window closes or the host resumes it.
    onAwaiting?.(true)
    if (!isClosing) return
    await reportWaiting()
    const isResolved = resolveUnsaved ? await resolveUnsaved(reason) : await api.resolve(reason, autoSave())
    if (!isResolved) throw closeCancelled()
    if (finalizesWindow !== false) await finalize?.(reason)
  } catch (error) {
    const isReported = !isClosing && reason !== "sync" && !hasCode(error, "CANCELLED")
    try {
      if (isReported) await lifecycle.reportError(error, {reason, retryable: false})
      await lifecycle.resume()
    } finally {
      onAwaiting?.(false)
    }
    throw error
  }
}

const callbacksOf = new WeakMap<WindowDocuments, PreparationCallbacks>()

/** Makes a window answer the host's preparation requests. Called again, it replaces the callbacks. */
export function initializeDocumentLifecycle(
  autoSave: PreparationCallbacks["autoSave"],
  finalize?: PreparationCallbacks["finalize"],
  onAwaiting?: PreparationCallbacks["onAwaiting"],
  resolveUnsaved?: PreparationCallbacks["resolveUnsaved"],
  decide?: PreparationCallbacks["decide"],
  record: WindowDocuments = pageDocuments,
) {
  const {lifecycle, api, bridge} = record
  lifecycle.autoSave = autoSave
  lifecycle.resolveUnsaved = resolveUnsaved
  callbacksOf.set(record, {autoSave, finalize, onAwaiting, resolveUnsaved, decide})
  if (record.started) return
  record.started = true
  api.onPrepare(request => answerPreparation(record, callbacksOf.get(record)!, request))
  hear(bridge(), documents.resume, () => {
    callbacksOf.get(record)!.onAwaiting?.(false)
    lifecycle.resumeAdapters()
  })
}
