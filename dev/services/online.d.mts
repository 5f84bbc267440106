/*
 * Types the in-memory online services and their request handler for TypeScript.
 */
import type {IncomingMessage, ServerResponse} from "node:http"

export function createOnlineServices(address: string): {
  reports: Record<string, unknown>[]
  handle(request: IncomingMessage, response: ServerResponse): Promise<boolean>
}
