/*
 * Wraps the answering of a request: it times the call, logs at most one event about the outcome,
 * and hands the result or the error on unchanged. Failures come in two forms, a thrown error or an
 * answer whose `success` is false, and both are logged even for quiet channels.
 */
import {randomUUID} from "node:crypto"
import {performance} from "node:perf_hooks"
import type {RequestObserver} from "../ipc"
import {logErrorEvent, logEvent} from "./log"

const slowAfter = 200

/** These wait for the user or for the network, or log themselves. */
const isQuiet = (channel: string) =>
  /^(?:dialogs|logging)\/|^updater\/(?:download|install|windowReady)$/.test(channel)

/** Requests whose success matters when a user reports lost work. */
const isNoted = (channel: string) => /^files\/write|^(?:export|pluginMarket|pluginBackends)\//.test(channel)

const failedAnswer = (answer: unknown) =>
  typeof answer === "object" && answer !== null && (answer as {success?: unknown}).success === false
    ? (answer as {code?: unknown})
    : undefined

/** Logs requests that fail or take long. */
export const observeRequest: RequestObserver = async (channel, sender, answer) => {
  const operationId = randomUUID()
  // The channel "files/write" gives "ipc.files.write", to which the outcome is appended.
  const event = `ipc.${channel.replaceAll("/", ".")}`
  const start = performance.now()
  const duration = () => Math.round(performance.now() - start)
  const windowId = sender.id
  try {
    const result = await answer()
    // Taken before any logging, so that it measures the request alone.
    const durationMs = duration()
    const failure = failedAnswer(result)
    if (failure) {
      const errorCode = failure.code ?? "OPERATION_FAILED"
      logEvent("error", `${event}.failed`, {operationId, windowId, errorCode})
    } else if (isQuiet(channel)) {
      // nothing to tell
    } else if (durationMs > slowAfter) logEvent("warn", `${event}.slow`, {operationId, windowId, durationMs})
    else if (isNoted(channel)) logEvent("info", `${event}.complete`, {operationId, durationMs})
    return result
  } catch (error) {
    logErrorEvent(`${event}.failed`, error, {operationId, windowId, durationMs: duration()})
    throw error
  }
}
