/*
 * Lets a handler of this window answer tool requests from the host. A request has its own
 * AbortController, kept under its id while the handler works; a cancellation or the end of the
 * registration aborts it, and an aborted request gets no answer.
 */
import {errorMessage} from "../../../packages/core"
import * as tools from "../../../packages/core/channels/host-tools"
import {getBridge, hear, tell} from "../bridge"

/** Answers a request of the host for a tool of this window. The signal is aborted when the host gives up. */
type HostToolHandler = (request: tools.HostToolRequest, signal: AbortSignal) => unknown

export function registerHostTools(handler: HostToolHandler): () => void {
  const bridge = getBridge()
  const running = new Map<string, AbortController>()

  const answer = async (request: tools.HostToolRequest) => {
    const controller = new AbortController()
    running.set(request.id, controller)
    let result: tools.HostToolResult
    try {
      // Lets the bridge's listener return before the handler runs.
      await Promise.resolve()
      result = {id: request.id, value: await handler(request, controller.signal)}
    } catch (error) {
      result = {id: request.id, error: errorMessage(error)}
    }
    if (!controller.signal.aborted) tell(bridge, tools.toolResult, result)
    // A repeated id may have put a newer controller here, which must stay reachable for its
    // cancellation.
    if (running.get(request.id) === controller) running.delete(request.id)
  }

  const stops = [
    hear(bridge, tools.toolRequest, request => void answer(request)),
    hear(bridge, tools.toolCancel, id => running.get(id)?.abort()),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const controller of running.values()) controller.abort()
    running.clear()
  }
}
