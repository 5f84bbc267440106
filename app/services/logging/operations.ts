import type {LogDetails} from "../../../packages/core/channels/logging"
import {loggingApi} from "../clients/logging"

/** Milliseconds after which an operation is logged as slow. */
const SLOW = 1000

const describeError = (error: unknown): LogDetails =>
  error instanceof Error
    ? {
        errorType: error.name,
        message: error.message.slice(0, 2000),
        ...(error.stack ? {stack: error.stack.slice(0, 12_000)} : {}),
      }
    : // Thrown values may hold anything, the user's text included.
      {errorType: "NonErrorThrown", message: "Non-Error value omitted"}

export function logRendererError(event: string, error: unknown, details: LogDetails = {}) {
  loggingApi.record("error", event, {...details, ...describeError(error)})
}

interface LoggedOperation {
  complete(details?: LogDetails): void
  failed(error: unknown): void
}

/** Logs the start of an operation, and its end with the time it took. */
function beginLoggedOperation(name: string, details: LogDetails = {}): LoggedOperation {
  const start = performance.now()
  const operationId = crypto.randomUUID()
  const elapsed = () => performance.now() - start
  loggingApi.record("info", `${name}.start`, {...details, operationId})
  return {
    complete(extra = {}) {
      const duration = elapsed()
      loggingApi.record(duration > SLOW ? "warn" : "info", `${name}.complete`, {
        ...details,
        ...extra,
        operationId,
        durationMs: Math.round(duration),
      })
    },
    failed(error) {
      logRendererError(`${name}.failed`, error, {...details, operationId, durationMs: Math.round(elapsed())})
    },
  }
}

/** Runs a step as a logged operation. */
export async function runTimedPhase<Result>(
  name: string,
  step: () => Result | Promise<Result>,
  details?: LogDetails,
): Promise<Result> {
  const operation = beginLoggedOperation(name, details)
  try {
    const result = await step()
    operation.complete()
    return result
  } catch (error) {
    operation.failed(error)
    throw error
  }
}
