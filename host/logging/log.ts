import {randomUUID} from "node:crypto"
import {performance} from "node:perf_hooks"
import type {LogDetails, LogLevel} from "../../packages/core/channels/logging"
import {describeError} from "./redact"
import type {LogStore} from "./store"

let store: LogStore | undefined
let keepsDebug = false

/** Until a store is set, logging does nothing. */
export function setLogStore(installed: LogStore, options: {keepsDebug: boolean}) {
  store = installed
  keepsDebug = options.keepsDebug
}

export function logEvent(level: LogLevel, event: string, details?: LogDetails) {
  if (level !== "debug" || keepsDebug) store?.record(level, event, details)
}

export function logErrorEvent(event: string, error: unknown, details?: LogDetails) {
  logEvent("error", event, {...describeError(error), ...details})
}

/** Runs the operation between a start record and one of its end, and passes on its result or failure. */
export async function timeOperation<Result>(name: string, operation: () => Promise<Result>): Promise<Result> {
  const operationId = randomUUID()
  const start = performance.now()
  const duration = () => Math.round(performance.now() - start)
  logEvent("info", `${name}.start`, {operationId})
  try {
    const result = await operation()
    const durationMs = duration()
    logEvent(durationMs > 1000 ? "warn" : "info", `${name}.complete`, {operationId, durationMs})
    return result
  } catch (error) {
    logErrorEvent(`${name}.failed`, error, {operationId, durationMs: duration()})
    throw error
  }
}

/** The last words of a run; waits for the disk, but not long. */
export async function flushLogsOnQuit() {
  if (!store) return
  logEvent("info", "app.quit")
  await Promise.race([store.flush(), new Promise(resolve => setTimeout(resolve, 1500))])
}
