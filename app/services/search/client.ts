/*
 * Runs searches in the host and passes their events to a listener. A session subscribes first,
 * then prepares if it searches texts, and then asks the host to start. Results are acknowledged
 * once the listener is done with them, and the complete event settles the completion. The
 * transport is a parameter, so a test can play the host.
 */
import {type EventChannel, type RequestChannel, reportOf} from "../../../packages/core"
import * as search from "../../../packages/core/channels/search"
import {ask, type BridgePage, hear} from "../bridge"
import {prepareTextSearch} from "./preparation"

export interface SearchSession {
  readonly id: string
  /** Settles when the search is over; never rejects. */
  readonly completion: Promise<search.SearchSummary>
  cancel(): void
  /** The same as `cancel`. */
  dispose(): void
}

/** Takes the events of a search. The next ones come when it is done. */
export type SearchListener = (event: search.SearchEvent) => unknown

export interface SearchTransport {
  invoke<Args extends unknown[], Result>(
    channel: RequestChannel<Args, Result>,
    ...args: Args
  ): Promise<Result>
  subscribe<Args extends unknown[]>(
    channel: EventChannel<Args>,
    callback: (...args: Args) => void,
  ): () => void
}

const emptySummary = (status: search.SearchSummary["status"]): search.SearchSummary => ({
  status,
  resultCount: 0,
  limitHit: false,
  elapsedMs: 0,
})

/** @param prepareText runs before a text search starts */
export function createSearchClient(transport: SearchTransport, prepareText?: () => Promise<void>) {
  function startSession(
    kind: search.SearchKind,
    request: search.SearchRequest,
    onEvent: SearchListener,
  ): SearchSession {
    // Made here rather than by the host, so that events and a cancellation can name the search
    // before the start is answered.
    const id = crypto.randomUUID()
    // `started` means that the host has been asked and must hear of a cancellation; `finished` is
    // set once and closes the session.
    const state = {cancelled: false, finished: false, started: false}
    let settle: (summary: search.SearchSummary) => void
    const completion = new Promise<search.SearchSummary>(resolve => {
      settle = resolve
    })

    const finish = (summary: search.SearchSummary) => {
      if (state.finished) return
      state.finished = true
      unsubscribe()
      settle(summary)
    }
    const tellCancelled = () => transport.invoke(search.cancelSearch, id).catch(() => {})
    const cancel = () => {
      if (state.finished || state.cancelled) return
      state.cancelled = true
      // Once the host has been asked, the session stays open for its complete event. Before that
      // no such event would come, so it ends here.
      if (state.started) void tellCancelled()
      else finish(emptySummary("cancelled"))
    }

    const handle = async ({sequence, event}: search.SearchMessage) => {
      const isLast = event.type === "complete"
      try {
        // After a cancellation results no longer reach the listener, but the complete event still
        // does.
        if (isLast || !state.cancelled) await onEvent(event)
      } catch (error) {
        console.error("A search listener failed", error)
        if (!isLast) cancel()
      }
      if (isLast) finish(event.summary)
      else await transport.invoke(search.acknowledgeSearch, id, sequence).catch(() => {})
    }
    // Subscribed before the start, so that no early event is missed. Messages of other sessions
    // come through here too, hence the check of the id.
    const unsubscribe = transport.subscribe(search.searchEvent, message => {
      if (message.id === id && !state.finished) void handle(message)
    })

    const start = async () => {
      try {
        if (kind === "text") await prepareText?.()
        // A cancellation during the preparation has already finished the session, so the host
        // never hears of this search.
        if (state.cancelled) return
        state.started = true
        await transport.invoke(search.startSearch, id, kind, request)
        // The host may have heard of the cancellation before it heard of the search.
        if (state.cancelled) await tellCancelled()
      } catch (error) {
        // The complete event may have come before the start failed; the listener must not be told
        // of a second end.
        if (state.finished) return
        const summary = {
          ...emptySummary(state.cancelled ? "cancelled" : "failed"),
          ...reportOf(error),
        }
        try {
          await onEvent({type: "complete", summary})
        } finally {
          finish(summary)
        }
      }
    }
    start().catch(error => console.error("A search listener failed", error))
    return {id, completion, cancel, dispose: cancel}
  }

  return {
    /** Searches texts, those of unsaved documents included. */
    searchText: (request: search.SearchRequest, onEvent: SearchListener) =>
      startSession("text", request, onEvent),
    /** Searches file names. */
    searchFiles: (request: search.SearchRequest, onEvent: SearchListener) =>
      startSession("files", request, onEvent),
  }
}

/**
 * Looked up at each use, not at import: the module loads in a page without a bridge, and only a
 * search throws.
 */
function searchBridge() {
  const {desktopBridge} = globalThis as BridgePage
  if (!desktopBridge) throw new Error("Desktop search is unavailable")
  return desktopBridge
}

export const searchApi = createSearchClient(
  {
    invoke: async (channel, ...args) => ask(searchBridge(), channel, ...args),
    subscribe: (channel, callback) => hear(searchBridge(), channel, callback),
  },
  prepareTextSearch,
)
