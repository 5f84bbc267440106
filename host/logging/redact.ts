import type {LogDetails} from "../../packages/core/channels/logging"

const maximumLength = 12_000

const allowedKeys = new Set([
  "message",
  "stack",
  "errorType",
  "errorCode",
  "stage",
  "operationId",
  "component",
  "hook",
  "status",
  "durationMs",
  "count",
  "bytes",
  "reason",
  "exitCode",
  "cpu",
  "memoryMB",
  "p95Ms",
  "maxMs",
  "pending",
  "dropped",
  "windowId",
  "processId",
])

/** A path keeps only the script and the position that a stack line ends with. */
function redactPath(path: string) {
  const position = /[^\\/]+\.(?:[cm]?js|[cm]?ts|vue):\d+:\d+$/.exec(path)
  return position ? `[PATH]/${position[0]}` : "[PATH]"
}

/** In this order, each on the result of the one before. */
const rules: [pattern: RegExp, replacement: string | ((match: string) => string)][] = [
  [/github_pat_\w+|gh[a-z]_\w+/g, "[TOKEN]"],
  [/\bbearer\s+[^\s,;]+/gi, "Bearer [TOKEN]"],
  [/\b(?:token|password|secret|authorization|api[_-]?key) *[:=] *[^\s,;]+/gi, "credential=[REDACTED]"],
  [/https?:\/\/[^\s)]*/gi, "[URL]"],
  [/(?:file:\/\/\/)?\b[a-z]:[\\/][^\s)]*/gi, redactPath],
  [/\/(?:Users|home|tmp|var|opt|Applications|private|mnt|etc)\/[^\s)]*/g, redactPath],
  [/(["'`])[^"'`\n]{0,1000}\1/g, "[QUOTED]"],
]

/** Takes credentials, addresses, paths and quoted text out of a text that goes into the log. */
export function redactLogText(text: string) {
  let result = text.slice(0, maximumLength)
  for (const [pattern, replacement] of rules) result = result.replace(pattern, replacement as string)
  return result
}

/** Keeps the details that the log knows, as far as they are plain values. */
export function sanitizeLogDetails(details: unknown): LogDetails {
  const result: LogDetails = {}
  if (typeof details !== "object" || details === null) return result
  for (const [key, value] of Object.entries(details)) {
    if (!allowedKeys.has(key)) continue
    if (typeof value === "string") result[key] = redactLogText(value)
    else if (typeof value === "boolean" || Number.isFinite(value)) result[key] = value
  }
  return result
}

/** The details of a thrown value. What is no error is left out, since it could be anything. */
export function describeError(error: unknown): LogDetails {
  if (!(error instanceof Error))
    return {errorType: "NonErrorThrown", message: "A non-Error value was thrown (value omitted)"}
  const {code} = error as {code?: unknown}
  return {
    errorType: error.name,
    message: error.message,
    stack: error.stack ?? "",
    errorCode: typeof code === "string" ? code : "",
  }
}
