/*
 * Describes a simulated provider of AI models for TypeScript. A `ProviderReply` holds what the
 * model says or how its answer fails; `echo` makes one from a request, and `answerChat` sends it,
 * or one from the caller's `reply`, as the response.
 */
import type {IncomingMessage, ServerResponse} from "node:http"

export interface ProviderReply {
  content?: string
  reasoning?: string
  calls?: {id?: string; name: string; arguments: string}[]
  /** How the answer ends, if not as it should. */
  end?: "page" | "website" | "broken" | "refusal" | "length" | "nothing"
  /** An HTTP status in place of an answer. */
  status?: number
}

export interface ProviderRequest {
  model: string
  messages: {role: string; content: unknown}[]
  tools?: {function: {name: string}}[]
}

export const models: string[]
export function echo(body: ProviderRequest): ProviderReply
export function answerChat(
  request: IncomingMessage,
  response: ServerResponse,
  options?: {
    key?: string
    reply?(body: ProviderRequest): ProviderReply | Promise<ProviderReply>
    pause?: number
    onRefusal?(refusal: string): void
  },
): Promise<unknown>
/**
 * Resolves to false, with the response untouched, when the request is for another path.
 */
export function handleProvider(request: IncomingMessage, response: ServerResponse): Promise<boolean>
