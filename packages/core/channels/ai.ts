/** AI providers that the user configured, and requests to their models. */
import {event, request} from "../channel"

export type ProxyMode = "system" | "direct" | "custom"

export interface AiSettings {
  baseUrl: string
  model: string
  systemPrompt: string
  /** 0 to 2. */
  temperature: number
  /** 0: no limit. */
  requestTimeoutSeconds: number
  proxyMode: ProxyMode
  proxyUrl: string
}

/** What windows see of stored settings: no key and no header value. */
export interface AiSettingsView extends AiSettings {
  hasApiKey: boolean
  hasCustomHeaders: boolean
}

export interface AiProviderView extends AiSettingsView {
  id: string
  name: string
  models: string[]
}

export interface AiSettingsChange extends AiSettings {
  apiKey?: string
  clearApiKey?: boolean
  /** An empty value removes that header. */
  customHeaders?: Record<string, string>
  clearCustomHeaders?: boolean
}

export interface AiProviderChange extends AiSettingsChange {
  id: string
  name: string
  /** Names separated by line feeds or commas. */
  modelsText?: string
}

export interface AiCredentials {
  apiKey: string
  customHeaders: Record<string, string>
}

export interface ChatAttachment {
  name: string
  mimeType: string
  dataUrl: string
}

export interface ChatMessage {
  role: "user" | "assistant"
  content: string
  attachments?: ChatAttachment[]
}

export interface ModelOptions {
  /** Default: the settings without a provider. */
  providerId?: string
  model?: string
}

export interface ChatOptions extends ModelOptions {
  /** Send the answer piece by piece as well. */
  stream?: boolean
}

/** A request in the form of the chat-completions interface. */
export interface ModelRequest {
  messages: Record<string, unknown>[]
  tools?: Record<string, unknown>[]
  stream?: boolean
}

export interface ModelAnswer {
  status: number
  headers: Record<string, string>
  /** Empty for a stream. */
  body: string
}

export interface ChatDelta {
  id: string
  content: string
  reasoning: string
}

export type ModelStreamFrame =
  | {id: string; type: "start"; status: number; headers: Record<string, string>}
  | {id: string; type: "data"; text: string}
  | {id: string; type: "end"}

export const settings = request<[], AiSettingsView>("ai/settings")
export const saveSettings = request<[settings: AiSettingsChange], AiSettingsView>("ai/saveSettings")
export const providers = request<[], AiProviderView[]>("ai/providers")
export const saveProvider = request<[provider: AiProviderChange], AiProviderView>("ai/saveProvider")
export const deleteProvider = request<[providerId: string], void>("ai/deleteProvider")
export const providerCredentials = request<[providerId: string], AiCredentials>("ai/providerCredentials")
/** Answers the assistant's whole text. The window chooses the request id. */
export const chat = request<[requestId: string, messages: ChatMessage[], options?: ChatOptions], string>(
  "ai/chat",
)
export const modelRequest = request<
  [requestId: string, request: ModelRequest, options?: ModelOptions],
  ModelAnswer
>("ai/modelRequest")
export const cancel = request<[requestId: string], void>("ai/cancel")

export const delta = event<[delta: ChatDelta]>("ai/delta")
export const modelStream = event<[frame: ModelStreamFrame]>("ai/modelStream")
