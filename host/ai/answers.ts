import {isRecord} from "../../packages/core"
import type {LocalizedError} from "../localized-error"
import {providerErrorText} from "./error-texts"
import {EventCutter, eventData} from "./event-stream"
import {failure} from "./texts"

type Body = AsyncIterable<Uint8Array> | null

/** A whole answer has at most this many characters: it shares the memory with everybody's unsaved text. */
const longestAnswer = 8_388_608

/** Reads an answer that comes in one piece. */
export async function readAnswer(body: Body): Promise<string> {
  const decoder = new TextDecoder()
  const pieces: string[] = []
  let length = 0
  const add = (piece: string) => {
    pieces.push(piece)
    length += piece.length
    if (length > longestAnswer) throw failure("answerTooLarge")
  }
  for await (const chunk of body ?? []) add(decoder.decode(chunk, {stream: true}))
  add(decoder.decode())
  return pieces.join("")
}

interface StreamLimits {
  bytes: number
  tooLarge: LocalizedError
  /** Characters of an event that isn't complete yet. */
  event: number
  eventTooLarge: LocalizedError
}

/**
 * Hands over the events of a stream one after the other, until the function says that it has seen the last one
 * or the stream ends. What was not read is cancelled.
 */
async function readEvents(body: Body, limits: StreamLimits, onEvent: (event: string) => boolean) {
  if (!body) throw failure("noStreamBody")
  const decoder = new TextDecoder()
  const cutter = new EventCutter(limits.event, () => {
    throw limits.eventTooLarge
  })
  let bytes = 0
  for await (const chunk of body) {
    bytes += chunk.length
    if (bytes > limits.bytes) throw limits.tooLarge
    for (const event of cutter.push(decoder.decode(chunk, {stream: true}))) if (onEvent(event)) return
  }
  const events = cutter.push(decoder.decode())
  const rest = cutter.take()
  for (const event of rest.trim() ? [...events, rest] : events) if (onEvent(event)) return
}

interface Choice {
  finish_reason?: unknown
  delta?: {content?: unknown; reasoning_content?: unknown; reasoning?: unknown}
}

/** Reads the JSON of an event; an error that it reports is thrown. */
function parseEvent(
  data: string,
  invalid: "streamInvalid" | "modelStreamInvalid",
  reported: "streamingError" | "modelStreamingError",
): {choices: Choice[]} {
  let value: unknown
  try {
    value = JSON.parse(data)
  } catch {
    throw failure(invalid)
  }
  const fields = isRecord(value) ? value : {}
  if (fields.error) throw failure(reported, providerErrorText(fields))
  return {choices: Array.isArray(fields.choices) ? fields.choices.filter(isRecord) : []}
}

const isDone = (data: string | undefined) => data?.trim() === "[DONE]"
const textOr = (...values: unknown[]) => (values.find(value => typeof value === "string") as string) ?? ""

/** Reads the streamed answer of a chat, tells each piece, and answers the whole text. */
export async function readChatStream(
  body: Body,
  onDelta: (delta: {content: string; reasoning: string}) => void,
): Promise<string> {
  const limits = {
    bytes: 5_000_000,
    tooLarge: failure("streamTooLarge"),
    event: 1_000_000,
    eventTooLarge: failure("frameTooLarge"),
  }
  const pieces: string[] = []
  let isComplete = false
  await readEvents(body, limits, event => {
    const data = eventData(event)
    if (data === undefined) return false
    if (isDone(data)) return (isComplete = true)
    const {choices} = parseEvent(data, "streamInvalid", "streamingError")
    const [choice] = choices
    if (choice?.finish_reason) isComplete = true
    const delta = isRecord(choice?.delta) ? choice.delta : {}
    const content = textOr(delta.content)
    const reasoning = textOr(delta.reasoning_content, delta.reasoning)
    if (content || reasoning) onDelta({content, reasoning})
    pieces.push(content)
    return false
  })
  if (!isComplete) throw failure("streamEnded")
  return pieces.join("")
}

/** Passes a stream on as it comes, event by event, and sees that it is whole. */
export async function relayModelStream(body: Body, onEvent: (text: string) => void): Promise<void> {
  const limits = {
    bytes: longestAnswer,
    tooLarge: failure("modelStreamTooLarge"),
    event: 1_000_000,
    eventTooLarge: failure("modelFrameTooLarge"),
  }
  let isComplete = false
  await readEvents(body, limits, event => {
    const data = eventData(event)
    const isLast = isDone(data)
    if (isLast) isComplete = true
    else if (data !== undefined) {
      const {choices} = parseEvent(data, "modelStreamInvalid", "modelStreamingError")
      if (choices.some(({finish_reason}) => (finish_reason ?? null) !== null)) isComplete = true
    }
    onEvent(`${event}\n\n`)
    return isLast
  })
  if (!isComplete) throw failure("streamEnded")
}

const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

type AnswerMessage = Record<string, unknown> & {content?: unknown}

/** The message of a whole answer. */
function completionOf(text: string, invalid: LocalizedError, unsupported: LocalizedError) {
  const answer = parseJson(text)
  if (answer === undefined) throw invalid
  const fields = isRecord(answer) ? answer : {}
  if (fields.error) throw failure("providerError", providerErrorText(fields))
  const choice = Array.isArray(fields.choices) && isRecord(fields.choices[0]) ? fields.choices[0] : {}
  if (!isRecord(choice.message)) throw unsupported
  return {answer: fields, choice, message: choice.message as AnswerMessage}
}

/** The text and the reasoning of a chat's whole answer. */
export function readChatAnswer(text: string) {
  const unsupported = failure("unsupportedAnswer")
  const {message} = completionOf(text, unsupported, unsupported)
  if (typeof message.content !== "string") throw unsupported
  return {content: message.content, reasoning: textOr(message.reasoning_content)}
}

/** A whole answer as the one event of a stream, for callers that asked for a stream. */
export function answerAsStream(text: string, requestId: string, model: string): string {
  const {answer, choice, message} = completionOf(
    text,
    failure("noStreamNorCompletion"),
    failure("unsupportedCompletion"),
  )
  const calls = Array.isArray(message.tool_calls) ? message.tool_calls : undefined
  const delta = calls ? {...message, tool_calls: calls.map((call, index) => ({...call, index}))} : message
  const event = {
    id: answer.id ?? requestId,
    created: answer.created ?? 0,
    model,
    choices: [
      {index: 0, delta, finish_reason: choice.finish_reason ?? (calls?.length ? "tool_calls" : "stop")},
    ],
    usage: answer.usage,
  }
  return `data: ${JSON.stringify(event)}\n\ndata: [DONE]\n\n`
}
