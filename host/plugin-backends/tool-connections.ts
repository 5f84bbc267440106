import {randomUUID} from "node:crypto"
import {isRecord} from "../../packages/core"
import * as channels from "../../packages/core/channels/host-tools"
import type {ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"

const TIMEOUT_MS = 60_000
const CLOSED = "Tool window was closed"

interface Connection {
  /** The backend that asks. */
  owner: object
  window: ShellWindow
  /** The backend's own name for its request. */
  requestId: unknown
  end(answer: {value?: unknown; error?: string}): void
}

interface ToolRequest {
  owner: object
  window: ShellWindow | undefined
  pluginId: string
  operation: "list" | "call"
  /** Holds the scope, for a call also the tool's name and arguments. */
  request: unknown
}

/** Passes questions of backends on to the tools of windows. Only the window that was asked can answer. */
export class ToolConnections {
  private readonly open = new Map<string, Connection>()

  constructor(private readonly ipc: Ipc) {
    ipc.serve(channels, {
      toolResult: (window, result) => {
        const connection = this.open.get(result?.id)
        if (connection?.window === window) connection.end(result)
      },
    })
  }

  request({owner, window, pluginId, operation, request}: ToolRequest): Promise<unknown> {
    if (!window || window.isDestroyed) return Promise.reject(new Error(CLOSED))
    return new Promise((resolve, reject) => {
      const id = randomUUID()
      const isOver = () => end({error: CLOSED})
      const timer = setTimeout(() => end({error: "Host tool request timed out"}), TIMEOUT_MS)
      const hooks = [window.onClosed(isOver), window.onPageGone(isOver), window.onPageLeft(isOver)]
      const end: Connection["end"] = answer => {
        if (!this.open.delete(id)) return
        clearTimeout(timer)
        for (const remove of hooks) remove()
        if (!("error" in answer)) return resolve(answer.value)
        this.ipc.send(window, channels.toolCancel, id)
        reject(new Error(String(answer.error)))
      }
      const requestId = isRecord(request) ? request.requestId : undefined
      this.open.set(id, {owner, window, requestId, end})
      this.ipc.send(window, channels.toolRequest, {
        id,
        version: 1,
        windowId: window.id,
        pluginId,
        operation,
        // The window checks what the backend sends.
        scope: request as channels.HostToolRequest["scope"],
        ...(operation === "call" && {call: request as channels.HostToolRequest["call"]}),
      })
    })
  }

  /** Ends the open questions of a backend, optionally only those to one window, or of one name. */
  close(owner: object, windowId?: number, requestId?: string) {
    for (const connection of [...this.open.values()]) {
      const isMeant =
        connection.owner === owner &&
        (windowId === undefined || connection.window.id === windowId) &&
        (requestId === undefined || connection.requestId === requestId)
      if (isMeant) connection.end({error: "Plugin tool connection was closed"})
    }
  }
}
