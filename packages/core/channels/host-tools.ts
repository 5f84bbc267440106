/** Tools of a window that plugin backends list and call through the host. */
import {event, notice} from "../channel"

export interface HostToolRequest {
  id: string
  version: 1
  /** The host's number of the window that is asked. */
  windowId: number
  pluginId: string
  operation: "list" | "call"
  scope: {permission: "read-only" | "workspace-write" | "danger-full-access"; workspaceRoot: string}
  /** Present for "call". */
  call?: {version: 1; name: string; arguments: Record<string, unknown>}
}

export type HostToolResult = {id: string; value: unknown} | {id: string; error: string}

export const toolRequest = event<[request: HostToolRequest]>("hostTools/toolRequest")
/** The host gave up; no result is expected any more. */
export const toolCancel = event<[requestId: string]>("hostTools/toolCancel")
export const toolResult = notice<[result: HostToolResult]>("hostTools/toolResult")
