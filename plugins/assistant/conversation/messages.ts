/** The conversation as it is kept. */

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
  /** The service wants the reasoning back while the model goes on. */
  returnsReasoning?: boolean
  calls: ToolCall[]
  /** Why the answer is no whole one: the model refuses, has reached its limit, has said nothing, or was stopped. */
  end?: "refused" | "limit" | "empty" | "stopped"
}

export interface ToolMessage {
  role: "tool"
  callId: string
  name: string
  result: string
  isFailed: boolean
}

export type Message = UserMessage | AnswerMessage | ToolMessage

/** What the user lets the assistant do, for one conversation. */
export type Access = "chat" | "read" | "propose"

export interface Conversation {
  id: string
  messages: Message[]
  access: Access
  /** The folder that the assistant may read, from its first question on. */
  folder: string
}

/** What has changed of a conversation since it was kept last: all its messages from one on. */
export interface ConversationChange extends Conversation {
  from: number
}
