import {decode, encode} from "plantuml-encoder"
import {errorMessage} from "../../packages/core"
import type {DiagramValidation} from "../../packages/core/channels/plantuml"

/** The form in which a server's addresses hold a diagram. */
export const plantumlCodec = {encode, decode}

const MAX_SOURCE = 30_000
const MAX_ANSWER = 2_000_000
const MAX_DIAGNOSTIC = 2000
const TIMEOUT = 30_000

const finding = (status: DiagramValidation["status"], diagnostic: string): DiagramValidation => ({
  status,
  diagnostics: [diagnostic.slice(0, MAX_DIAGNOSTIC)],
})

const unavailable = (reason: "service" | "network", diagnostic: string): DiagramValidation => ({
  ...finding("unavailable", diagnostic),
  reason,
})

/** What makes a server fetch something that the source names. Its own library, "<C4/C4_Context>", is none of it. */
const fetching =
  /[a-z][a-z\d+.-]*:\/\/|^\s*!(?:include\w*\s+(?!<)|import|theme\b.*\sfrom\s)|%load_json|<img\b/im

function isServer(address: string): boolean {
  if (!URL.canParse(address)) return false
  const {protocol, username, password} = new URL(address)
  return /^https?:$/.test(protocol) && !username && !password
}

async function send(server: string, source: string): Promise<Response> {
  const options = {credentials: "omit", redirect: "error", signal: AbortSignal.timeout(TIMEOUT)} as const
  const posted = await fetch(`${server}/svg`, {
    ...options,
    method: "POST",
    headers: {"content-type": "text/plain", accept: "image/svg+xml"},
    body: source,
  })
  if (posted.status !== 404 && posted.status !== 405) return posted
  // Older servers read the diagram from the address only.
  await posted.body?.cancel()
  return fetch(`${server}/svg/${encode(source)}`, options)
}

/** The text of an answer; nothing when it is too long. */
async function read(body: ReadableStream<Uint8Array>): Promise<string | undefined> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let text = ""
  let size = 0
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      size += part.value.length
      if (size > MAX_ANSWER) return
      text += decoder.decode(part.value, {stream: true})
    }
    return text + decoder.decode()
  } finally {
    await reader.cancel().catch(() => {})
    reader.releaseLock()
  }
}

const plainText = (markup: string) =>
  markup
    .replace(/<!--[\s\S]*?-->/g, "")
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim()

function judge({ok, status, statusText, headers}: Response, body: string): DiagramValidation {
  const text = plainText(body)
  const error = headers.get("x-plantuml-error")
  if (error) {
    const line = headers.get("x-plantuml-error-line")
    return finding("invalid", line ? `Line ${line}: ${error}` : error)
  }
  if (!ok) {
    const isWrong = status === 400 || status === 422
    return finding(isWrong ? "invalid" : "unavailable", `PlantUML HTTP ${status}: ${text || statusText}`)
  }
  if (!/<svg\b/i.test(body)) return finding("unavailable", "PlantUML server did not return an SVG diagram.")
  // Some servers answer errors as pictures only.
  if (/Syntax Error\?\s*\(Assumed diagram type:/i.test(text)) return finding("invalid", text)
  return {status: "valid", diagnostics: []}
}

/**
 * Asks a server whether it can draw a diagram. Trouble on the way is an answer, too. A source that names an address
 * isn't sent: the server would ask there, and whoever wrote the source could tell others what they have read.
 */
export async function validatePlantUml(source: string, serverUrl: string): Promise<DiagramValidation> {
  if (typeof source !== "string" || !source.trim() || source.length > MAX_SOURCE)
    throw new Error("Provide 1-30000 PlantUML characters")
  const kind = /^\s*@start([a-z]+)/i.exec(source)?.[1]
  if (!kind || !new RegExp(`@end${kind}\\s*$`, "i").test(source))
    return finding("invalid", "PlantUML requires matching @start/@end diagram markers.")
  if (fetching.test(source))
    return finding("unavailable", "PlantUML sources that name an address aren't sent.")
  if (!isServer(serverUrl)) return unavailable("service", "Invalid PlantUML server URL")
  try {
    const answer = await send(serverUrl.replace(/\/+$/, ""), source)
    if (!answer.body) return finding("unavailable", "PlantUML server returned an empty response.")
    const body = await read(answer.body)
    if (body === undefined) return finding("unavailable", "PlantUML validation response exceeded 2 MB.")
    return judge(answer, body)
  } catch (error) {
    const message = errorMessage(error)
    return unavailable("network", `PlantUML validation unavailable: ${message}`)
  }
}
