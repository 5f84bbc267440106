import {beginningOf} from "../../../packages/core"
import type {AnswerMessage, Attachment, Message, ToolCall, ToolMessage, UserMessage} from "./messages"

/** What a service takes of a conversation. */
export interface Limits {
  messages: number
  /** Of texts … */
  characters: number
  /** … and of attachments. */
  attached: number
}

export const providerLimits: Limits = {messages: 150, characters: 500_000, attached: 25_000_000}

/** Calls that an answer may hold. */
const MOST_CALLS = 32
export const MOST_ATTACHMENTS = 6
/** Characters of all results of an answer's calls. */
const LONGEST_RESULTS = 250_000

type Sent = Record<string, unknown>

/** What stands or falls together: a question, an answer, or calls with their results. */
type Part =
  | {kind: "question"; texts: string[]; attachments: Attachment[]}
  | {kind: "answer"; text: string}
  | {kind: "calls"; text: string; reasoning: string; calls: {call: ToolCall; result: string}[]}

type Calls = Extract<Part, {kind: "calls"}>

const joined = (...texts: string[]) => texts.filter(text => text.trim()).join("\n\n")

/** What the user has written, with what they have selected for it. */
const fullText = ({text, selection}: UserMessage) =>
  joined(text, selection ? `Selected text:\n\n${selection}` : "")

function shorten(text: string, longest: number) {
  if (text.length <= longest) return text || "(nothing)"
  return `${beginningOf(text, longest)}\n[${text.length - longest} more characters are left out. Read a smaller part.]`
}

const isObject = (text: string) => {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === "object" && value !== null && !Array.isArray(value)
  } catch {
    return false
  }
}

/** A call as services take it back, which may be half written: its answer was broken off. */
const asSent = ({id, name, arguments: args}: ToolCall, index: number, taken: Set<string>): ToolCall => {
  const isUsable = id && id.length <= 200 && !taken.has(id)
  const own = isUsable ? id : `call-${index}-${taken.size}`
  taken.add(own)
  return {
    id: own,
    name: name.replace(/\W/g, "_").slice(0, 64) || "unknown",
    arguments: isObject(args) ? args : "{}",
  }
}

/** The results of an answer's calls: they stand right behind it. */
export function resultsAfter(messages: readonly Message[], index: number): ToolMessage[] {
  const results: ToolMessage[] = []
  for (let at = index + 1; ; at++) {
    const message = messages[at]
    if (message?.role !== "tool") return results
    results.push(message)
  }
}

/** The calls of an answer with their results. A call that was never done has one, too. */
function callsOf({text, reasoning, returnsReasoning, calls}: AnswerMessage, results: ToolMessage[]): Calls[] {
  const waiting = [...results]
  const taken = new Set<string>()
  const longest = Math.floor(LONGEST_RESULTS / calls.length)
  const done = calls.map((call, index) => {
    const found = waiting.findIndex(({callId}) => callId === call.id)
    const [result] = found < 0 ? [] : waiting.splice(found, 1)
    return {
      call: asSent(call, index, taken),
      result: shorten(result?.result ?? "This call was stopped before it was done.", longest),
    }
  })
  const parts: Calls[] = []
  for (let at = 0; at < done.length; at += MOST_CALLS)
    parts.push({
      kind: "calls",
      text: at ? "" : text,
      reasoning: at || !returnsReasoning ? "" : reasoning,
      calls: done.slice(at, at + MOST_CALLS),
    })
  return parts
}

/** Adds a part so that questions and answers take turns. */
function add(parts: Part[], part: Part) {
  const last = parts.at(-1)
  if (part.kind === "question") {
    if (last?.kind === "calls") parts.push({kind: "answer", text: "I was stopped."})
    if (last?.kind !== "question") return parts.push(part)
    last.texts.push(...part.texts)
    last.attachments.push(...part.attachments)
  } else if (last?.kind === "answer") {
    parts.pop()
    parts.push({...part, text: joined(last.text, part.text)})
  } else if (last) parts.push(part)
}

function partsOf(messages: readonly Message[], hasTools: boolean): Part[] {
  const parts: Part[] = []
  for (const [index, message] of messages.entries()) {
    if (message.role === "user")
      add(parts, {kind: "question", texts: [fullText(message)], attachments: [...message.attachments]})
    if (message.role !== "assistant") continue
    const calls = hasTools ? callsOf(message, resultsAfter(messages, index)) : []
    for (const part of calls) add(parts, part)
    if (!calls.length && message.text.trim()) add(parts, {kind: "answer", text: message.text})
  }
  return parts
}

const sizeOf = (part: Part) => {
  if (part.kind === "question") return {messages: 1, characters: part.texts.join().length}
  if (part.kind === "answer") return {messages: 1, characters: part.text.length}
  const texts = part.calls.flatMap(({call, result}) => [call.arguments, result])
  return {messages: 1 + part.calls.length, characters: [part.text, part.reasoning, ...texts].join().length}
}

/** The latest parts that fit. The question that is to be answered always does. */
function latest(parts: Part[], limits: Limits): Part[] {
  const question = parts.findLastIndex(({kind}) => kind === "question")
  let {messages, characters} = sizeOf(parts[question]!)
  let start = parts.length
  while (start > 0) {
    const size = start - 1 === question ? {messages: 0, characters: 0} : sizeOf(parts[start - 1]!)
    messages += size.messages
    characters += size.characters
    const isNewest = start === parts.length
    if (!isNewest && (messages > limits.messages || characters > limits.characters)) break
    start--
  }
  if (start > question) return [parts[question]!, ...parts.slice(start)]
  return parts.slice(parts.findIndex(({kind}, index) => index >= start && kind === "question"))
}

/** Leaves out the oldest attachments that don't fit, but none of the newest message. */
function dropAttachments(parts: Part[], limit: number, newest: readonly Attachment[]) {
  let [count, characters] = [0, 0]
  const isKept = (attachment: Attachment) => {
    count++
    characters += attachment.dataUrl.length
    return newest.includes(attachment) || (count <= MOST_ATTACHMENTS && characters <= limit)
  }
  for (const question of parts.filter(part => part.kind === "question").reverse()) {
    const kept = question.attachments.toReversed().filter(isKept).reverse()
    const dropped = question.attachments.filter(attachment => !kept.includes(attachment))
    if (dropped.length)
      question.texts.push(`(No longer attached: ${dropped.map(({name}) => name).join(", ")})`)
    question.attachments = kept
  }
}

const attachmentPart = ({name, mimeType, dataUrl}: Attachment) =>
  mimeType === "application/pdf"
    ? {type: "file", file: {filename: name, file_data: dataUrl}}
    : {type: "image_url", image_url: {url: dataUrl}}

function toMessages(part: Part, isCurrent: boolean): Sent[] {
  if (part.kind === "question") {
    const text = joined(...part.texts)
    const {attachments} = part
    const content = attachments.length ? [{type: "text", text}, ...attachments.map(attachmentPart)] : text
    return [{role: "user", content}]
  }
  if (part.kind === "answer") return [{role: "assistant", content: part.text}]
  const {text, reasoning, calls} = part
  return [
    {
      role: "assistant",
      content: text.trim() ? text : null,
      // Models want their thoughts back while they go on with an answer, and refuse older ones.
      ...(isCurrent && reasoning && {reasoning_content: reasoning}),
      tool_calls: calls.map(({call: {id, name, arguments: args}}) => ({
        id,
        type: "function",
        function: {name, arguments: args},
      })),
    },
    ...calls.map(({call, result}) => ({role: "tool", tool_call_id: call.id, content: result})),
  ]
}

/**
 * The conversation in the form of the chat-completions interface, ready for the model to go on: whatever has ended its
 * answers, it is one that strict services take. What doesn't fit is left out, the oldest first.
 * @param hasTools without them, only what was said counts
 */
export function sentHistory(
  messages: readonly Message[],
  hasTools: boolean,
  limits = providerLimits,
): Sent[] {
  const parts = latest(partsOf(messages, hasTools), limits)
  dropAttachments(parts, limits.attached, messages.findLast(message => message.role === "user")!.attachments)
  const question = parts.findLastIndex(({kind}) => kind === "question")
  return parts.flatMap((part, index) => toMessages(part, index > question))
}
