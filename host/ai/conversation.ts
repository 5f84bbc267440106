/*
 * Checks conversations before they go to a model provider and rebuilds them from known fields.
 * There are two ways in: `normalizeChatMessages` takes the plain chat of a window with its
 * attachments, and `validateModelRequest` takes messages that are already in the provider's form,
 * with tools. Both yield `ModelMessage` lists, to which `mergeSystemPrompt` can add the user's
 * instructions. Limits that a user can run into mostly throw a localized failure, while malformed
 * structure mostly throws a plain `Error`.
 */
import {isRecord} from "../../packages/core"
import type {ChatAttachment, ChatMessage, ModelRequest} from "../../packages/core/channels/ai"
import {failure} from "./texts"

type Fields = Record<string, unknown>

/** A message in the form of the chat-completions interface. */
export interface ModelMessage extends Fields {
  role: string
  /**
   * A string, a list of content parts, or null, as `checkModelMessage` lets through.
   */
  content: unknown
}

/**
 * Counts characters of the data URL, not bytes of the file. Base64 spends four characters on three
 * bytes, so 12,582,912 characters hold just under 9,437,184 bytes.
 */
const longestDataUrl = 12_582_912
const allDataUrls = 25_165_824
const pictureTypes = ["image/png", "image/jpeg", "image/webp", "image/gif"]
const attachmentTypes = [...pictureTypes, "application/pdf"]

// The alphabet only: a pattern with groups overflows the stack on megabytes.
const base64 = /^[A-Za-z0-9+/]+={0,2}$/

/**
 * The head must match to the letter, so a data URL with further parameters before `;base64,` is
 * refused, and so is one with nothing after the comma.
 */
const isDataUrl = (url: string, mimeType: string) => {
  const head = `data:${mimeType};base64,`
  return url.startsWith(head) && base64.test(url.slice(head.length))
}

const isDataUrlOf = (url: unknown, types: string[]) =>
  typeof url === "string" && types.some(type => isDataUrl(url, type))

/**
 * The length is tested before the pattern runs, which keeps the scan off oversized text. The
 * answer is built from three fields, so that anything else the window sent is dropped.
 */
function checkAttachment(value: unknown): ChatAttachment {
  const {name, mimeType, dataUrl} = (isRecord(value) ? value : {}) as Partial<ChatAttachment>
  const isKnown =
    typeof name === "string" && name.length <= 255 && attachmentTypes.includes(mimeType!) && dataUrl
  if (!isKnown || typeof dataUrl !== "string") throw failure("attachmentKind")
  if (dataUrl.length > longestDataUrl) throw failure("attachmentsTooLarge")
  if (!isDataUrl(dataUrl, mimeType!)) throw failure("attachmentEncoding")
  return {name, mimeType: mimeType!, dataUrl}
}

const attachmentPart = ({name, mimeType, dataUrl}: ChatAttachment) =>
  mimeType === "application/pdf"
    ? {type: "file", file: {filename: name, file_data: dataUrl}}
    : {type: "image_url", image_url: {url: dataUrl}}

/** A conversation of a window in the form that providers take. */
export function normalizeChatMessages(messages: ChatMessage[]): ModelMessage[] {
  if (!Array.isArray(messages) || !messages.length || messages.length > 80) throw failure("conversation")
  // These totals run over the whole conversation, not over one message. With 300,000 characters in
  // the first message and 250,000 in the second, the second one brings the sum to 550,000 and
  // throws.
  let [characters, attached, attachedCharacters] = [0, 0, 0]
  return messages.map(message => {
    const {role, content, attachments} = (isRecord(message) ? message : {}) as Partial<ChatMessage>
    if ((role !== "user" && role !== "assistant") || typeof content !== "string")
      throw new Error("Invalid AI message")
    characters += content.length
    if (characters > 500_000) throw failure("conversation")
    // Without attachments the content stays a plain string; the list form below is used only when
    // there is something to attach.
    if (!attachments || (Array.isArray(attachments) && !attachments.length)) return {role, content}
    if (role !== "user" || !Array.isArray(attachments)) throw new Error("Invalid AI attachment")
    const parts = attachments.map(value => {
      const attachment = checkAttachment(value)
      attached++
      attachedCharacters += attachment.dataUrl.length
      // Reaching a limit is allowed, passing it is not: two attachments of 12,582,912 characters
      // make exactly 25,165,824 and pass. A seventh attachment throws, even when the seven are
      // spread over several messages.
      if (attached > 6 || attachedCharacters > allDataUrls) throw failure("attachmentsTooLarge")
      return attachmentPart(attachment)
    })
    return {role, content: [{type: "text", text: content}, ...parts]}
  })
}

const isContentPart = (part: unknown) => {
  if (!isRecord(part)) return false
  if (part.type === "text") return typeof part.text === "string"
  // Pictures have to be inside the request as data URLs; a web address in `url` is refused.
  if (part.type === "image_url")
    return isRecord(part.image_url) && isDataUrlOf(part.image_url.url, pictureTypes)
  const {file} = part
  return (
    part.type === "file" &&
    isRecord(file) &&
    typeof file.filename === "string" &&
    isDataUrlOf(file.file_data, ["application/pdf"])
  )
}

/**
 * Letters, digits and underscores only, so a name with a hyphen or a dot is refused.
 */
const functionName = /^\w{1,100}$/
const isFunctionName = (name: unknown): name is string => typeof name === "string" && functionName.test(name)

/**
 * An empty list is accepted. The arguments stay the string that the model wrote; whether it is
 * valid JSON isn't checked here.
 */
function checkToolCalls(calls: unknown, role: string) {
  if (role !== "assistant" || !Array.isArray(calls) || calls.length > 32)
    throw new Error("Invalid tool calls")
  return calls.map(call => {
    const called = isRecord(call) && isRecord(call.function) ? call.function : {}
    const isValid =
      isRecord(call) &&
      typeof call.id === "string" &&
      call.id.length <= 200 &&
      call.type === "function" &&
      isFunctionName(called.name) &&
      typeof called.arguments === "string"
    if (!isValid) throw new Error("Invalid function call")
    return {id: call.id, type: "function", function: {name: called.name, arguments: called.arguments}}
  })
}

function checkModelMessage(message: unknown): ModelMessage {
  const {role, content, reasoning_content, tool_call_id, tool_calls} = isRecord(message) ? message : {}
  if (typeof role !== "string" || !["system", "user", "assistant", "tool"].includes(role))
    throw new Error("Invalid model message role")
  // Null passes but a missing content doesn't: an assistant message that has only tool calls must
  // say `content: null`.
  if (content !== null && typeof content !== "string" && !Array.isArray(content))
    throw new Error("Invalid model content")
  if (Array.isArray(content) && !content.every(isContentPart))
    throw new Error("Unsupported model content part")
  const checked: ModelMessage = {role, content}
  // Reasoning that is too long is cut, not refused, and for other roles it is silently left out.
  if (role === "assistant" && typeof reasoning_content === "string")
    checked.reasoning_content = reasoning_content.slice(0, 200_000)
  if (role === "tool") {
    if (typeof tool_call_id !== "string" || tool_call_id.length > 200)
      throw new Error("Invalid tool result ID")
    checked.tool_call_id = tool_call_id
  }
  if (tool_calls !== undefined) checked.tool_calls = checkToolCalls(tool_calls, role)
  return checked
}

function checkTools(tools: unknown) {
  // The size is that of all tools together as JSON, measured before descriptions are shortened.
  if (!Array.isArray(tools) || tools.length > 48 || JSON.stringify(tools).length > 200_000)
    throw new Error("Invalid model tools")
  return tools.map(tool => {
    const called = isRecord(tool) && tool.type === "function" && isRecord(tool.function) ? tool.function : {}
    const {name, description, parameters} = called
    if (!isFunctionName(name) || !isRecord(parameters)) throw new Error("Invalid tool schema")
    return {
      type: "function",
      function: {name, description: String(description ?? "").slice(0, 6000), parameters},
    }
  })
}

/** What of a model request is passed on to the provider; unknown fields are left out. */
export interface CheckedModelRequest {
  messages: ModelMessage[]
  tools?: Fields[]
  tool_choice?: "auto"
  stream: boolean
}

export function validateModelRequest(request: ModelRequest): CheckedModelRequest {
  const {messages, tools, stream} = (isRecord(request) ? request : {}) as Partial<ModelRequest>
  if (!Array.isArray(messages) || !messages.length || messages.length > 160)
    throw new Error("Invalid model conversation")
  // Measures the request as it came, including fields that are left out later. The check above has
  // already made sure that it is an object.
  if (JSON.stringify(request).length > 33_554_432) throw failure("requestTooLarge")
  // An empty list counts like no tools at all: both `tools` and `tool_choice` are then absent from
  // the result.
  const checkedTools = tools === undefined ? [] : checkTools(tools)
  return {
    messages: messages.map(checkModelMessage),
    ...(checkedTools.length > 0 && {tools: checkedTools, tool_choice: "auto" as const}),
    stream: stream === true,
  }
}

/**
 * Null content, which `checkModelMessage` allows, throws here for a system message.
 */
function systemText(content: unknown): string {
  if (typeof content === "string") return content
  const isText = (part: unknown) => isRecord(part) && part.type === "text" && typeof part.text === "string"
  if (!Array.isArray(content) || !content.every(isText))
    throw new Error("System messages must contain text only")
  return content.map(({text}) => text).join("\n")
}

/** Puts the user's own instructions and those of the conversation into one message at its start. */
export function mergeSystemPrompt(systemPrompt: string, messages: ModelMessage[]): ModelMessage[] {
  // System messages are gathered from anywhere in the conversation, in their order. With the
  // prompt "A" and system messages "B" and "C", the result starts with one message "A", "B", "C",
  // separated by blank lines.
  const texts = messages.filter(({role}) => role === "system").map(({content}) => systemText(content))
  if (systemPrompt) texts.unshift(systemPrompt)
  const others = messages.filter(({role}) => role !== "system")
  return texts.length ? [{role: "system", content: texts.join("\n\n")}, ...others] : others
}
