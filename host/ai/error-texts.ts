import {isRecord} from "../../packages/core"
import type {Language} from "../../shell"
import {type LocalizedError, messageIn} from "../localized-error"
import {redactSecrets} from "../redact-secrets"
import {failure, texts} from "./texts"

/** What a provider says of an error, in whichever of the usual forms. */
export function providerErrorText(value: unknown): string {
  if (typeof value === "string") return value
  if (!isRecord(value)) return ""
  const member = value.error ?? value
  const fields = isRecord(member) ? member : {}
  const message =
    typeof member === "string" ? member : (fields.message ?? value.message ?? value.error_description)
  if (typeof message !== "string") return JSON.stringify(value)
  return [fields.code, fields.type, message]
    .filter(part => typeof part === "string" || typeof part === "number")
    .join(" · ")
}

interface HttpResponse {
  status: number
  statusText: string
  body: AsyncIterable<Uint8Array> | null
}

const longestErrorBody = 16_384

/** The failure that a refused request stands for. */
export async function httpErrorFromResponse({
  status,
  statusText,
  body,
}: HttpResponse): Promise<LocalizedError> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of body ?? []) {
    chunks.push(chunk)
    length += chunk.length
    if (length >= longestErrorBody) break // leaving the loop cancels what wasn't read
  }
  const text = Buffer.concat(chunks).subarray(0, longestErrorBody).toString()
  let detail = text
  try {
    detail = providerErrorText(JSON.parse(text))
  } catch {
    // It's plain text or a page.
  }
  return failure("httpStatus", [status, statusText].filter(Boolean).join(" ") + (detail && `\n${detail}`))
}

/** What a person reads of a failed request: each cause on a line of its own, and no secret. */
export function formatAiError(error: unknown, secrets: string[], language: Language): string {
  const lines: string[] = []
  const seen = new Set<unknown>()
  for (
    let cause = error;
    cause instanceof Error && !seen.has(cause) && lines.length < 5;
    cause = cause.cause
  ) {
    seen.add(cause)
    const message = messageIn(language, cause)
    const {code} = cause as {code?: unknown}
    lines.push(typeof code === "string" && !message.includes(code) ? `${code}: ${message}` : message)
  }
  const {causedBy, failed} = texts[language]
  return redactSecrets(lines.join(`\n${causedBy}`) || failed, secrets)
    .replace(/\bBearer\s+\S+/gi, "Bearer [redacted]")
    .replace(/(https?:\/\/)[^\s/@]+@/gi, "$1[redacted]@")
    .slice(0, 3000)
}
