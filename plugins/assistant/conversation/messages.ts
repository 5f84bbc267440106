/** The conversation as it is kept, and as models get it. */

export interface Attachment {
  name: string
  mimeType: string
  dataUrl: string
}

export interface UserMessage {
  role: "user"
  text: string
  attachments: Attachment[]
  /** A text of the note that the user has selected for the model. */
  selection?: string
}

export interface ToolCall {
  id: string
  name: string
  /** JSON, as the model wrote it. */
  arguments: string
}

/** What the model has said at one go. Calls wait for their results, which follow as messages of their own. */
export interface AnswerMessage {
  role: "assistant"
  text: string
  reasoning: string
  calls: ToolCall[]
}

export interface ToolMessage {
  role: "tool"
  callId: string
  name: string
  result: string
  isFailed: boolean
}

export type Message = UserMessage | AnswerMessage | ToolMessage

/** What the user has written, with what they have selected for it. */
const fullText = ({text, selection}: UserMessage) =>
  selection ? `${text}\n\nSelected text:\n\n${selection}` : text

const attachmentPart = ({name, mimeType, dataUrl}: Attachment) =>
  mimeType === "application/pdf"
    ? {type: "file", file: {filename: name, file_data: dataUrl}}
    : {type: "image_url", image_url: {url: dataUrl}}

/** In the form of the chat-completions interface. */
export function toModelMessage(message: Message): Record<string, unknown> {
  if (message.role === "tool") return {role: "tool", tool_call_id: message.callId, content: message.result}
  if (message.role === "user") {
    const content = fullText(message)
    if (!message.attachments.length) return {role: "user", content}
    return {
      role: "user",
      content: [{type: "text", text: content}, ...message.attachments.map(attachmentPart)],
    }
  }
  const {text, reasoning, calls} = message
  return {
    role: "assistant",
    content: text || (calls.length ? null : ""),
    ...(reasoning && {reasoning_content: reasoning}),
    ...(calls.length && {
      tool_calls: calls.map(call => ({
        id: call.id,
        type: "function",
        function: {name: call.name, arguments: call.arguments},
      })),
    }),
  }
}

/** In the form of a plain chat, which knows no tools. */
export const toChatMessages = (messages: Message[]) =>
  messages.flatMap(message => {
    if (message.role === "user")
      return {
        role: "user" as const,
        content: fullText(message),
        ...(message.attachments.length && {attachments: message.attachments}),
      }
    return message.role === "assistant" && message.text
      ? {role: "assistant" as const, content: message.text}
      : []
  })

/** The latest messages that fit into a request; they begin with a question. */
export function latest(messages: Message[], most: number): Message[] {
  if (messages.length <= most) return messages
  const start = messages.findIndex(({role}, index) => role === "user" && index >= messages.length - most)
  return messages.slice(start < 0 ? messages.findLastIndex(({role}) => role === "user") : start)
}
