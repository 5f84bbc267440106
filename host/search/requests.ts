/*
 * Connects the windows to the search service: checks what a window asks for, starts the search
 * under a key made of window id and session id, and sends its events back with rising sequence
 * numbers. The listener's promise stays open until the window acknowledges that number, which
 * holds back the next event. Open waits sit in one map for all sessions, and cancelling, leaving
 * the page, closing the window or completion settles those concerned. Quitting disposes of the
 * service.
 */
import {join} from "node:path"
import {rgPath} from "@vscode/ripgrep"
import {type DocumentState, isRecord} from "../../packages/core"
import * as search from "../../packages/core/channels/search"
import type {Application, ShellWindow} from "../../shell"
import type {DocumentService} from "../documents"
import type {Ipc} from "../ipc"
import {createSearchService, type SearchListener} from "./search-service"

const ACKNOWLEDGEMENT_TIMEOUT_MS = 10_000

/** Whether the file holds another text, or there is no file. */
const isOnlyInMemory = ({revision, persistedRevision, resourceState}: DocumentState) =>
  revision !== persistedRevision || resourceState !== "present"

const isText = (value: unknown, longest: number) => typeof value === "string" && value.length <= longest

const isGlobList = (value: unknown) =>
  value === undefined ||
  (Array.isArray(value) && value.length <= 128 && value.every(glob => isText(glob, 2048)))

function assertSearch(id: unknown, kind: unknown, request: unknown) {
  // The id becomes part of a key with a colon as separator, and this pattern admits no colon.
  if (typeof id !== "string" || !/^[\w-]{1,80}$/.test(id)) throw new Error("Invalid search session")
  const isValid =
    isRecord(request) &&
    isText(request.root, 32_768) &&
    isText(request.pattern, 4096) &&
    (kind === "text" || kind === "files")
  if (!isValid) throw new Error("Invalid search request")
  if (!isGlobList(request.includes) || !isGlobList(request.excludes)) throw new Error("Invalid search scope")
}

interface SearchIpcOptions {
  ipc: Ipc
  app: Application
  documentService: Pick<DocumentService, "list">
}

/** Runs searches for the windows and hands them the results, each when the one before was acknowledged. */
export function registerSearchIpc({ipc, app, documentService}: SearchIpcOptions) {
  const service = createSearchService({
    workerPath: join(app.folders.resources, "host", "search.worker.js"),
    rgPath,
    snapshots: windowId => documentService.list(windowId).filter(isOnlyInMemory),
  })
  /** What waits for a window, by session and sequence number. */
  const acknowledgements = new Map<string, Map<number, () => void>>()
  const watched = new WeakSet<ShellWindow>()

  // Settles all open waits of a session, so that no delivery hangs on a window that will not
  // answer.
  function release(key: string) {
    for (const acknowledge of acknowledgements.get(key)?.values() ?? []) acknowledge()
    acknowledgements.delete(key)
  }

  function endSessionsOf(window: ShellWindow) {
    service.cancelContext(window.id)
    // The colon keeps window 1 from ending the sessions of window 12: "12:a" does not start with
    // "1:".
    for (const key of [...acknowledgements.keys()]) if (key.startsWith(`${window.id}:`)) release(key)
  }

  /** Settles when the window is done with the event, or can no longer be. */
  function acknowledged(key: string, sequence: number, window: ShellWindow) {
    return new Promise<void>(resolve => {
      const waits = acknowledgements.get(key) ?? new Map<number, () => void>()
      acknowledgements.set(key, waits)
      // A window silent for ten seconds loses its search, and the wait settles so that the
      // delivery can finish.
      const timer = setTimeout(() => {
        service.cancel(key, window.id)
        waits.get(sequence)?.()
      }, ACKNOWLEDGEMENT_TIMEOUT_MS)
      waits.set(sequence, () => {
        clearTimeout(timer)
        waits.delete(sequence)
        resolve()
      })
    })
  }

  ipc.serve(search, {
    startSearch(window, id, kind, request) {
      if (window.isDestroyed) throw new Error("Search window is unavailable")
      assertSearch(id, kind, request)
      // Keeps a window that searches repeatedly from getting the two handlers again with each
      // search.
      if (!watched.has(window)) {
        watched.add(window)
        window.onPageLeft(() => endSessionsOf(window))
        window.onClosed(() => endSessionsOf(window))
      }
      const key = `${window.id}:${id}`
      let sequence = 0
      const listener: SearchListener = event => {
        // The last event needs no acknowledgement, and earlier waits are settled even when the
        // window is gone.
        if (event.type === "complete") release(key)
        if (window.isDestroyed) return
        sequence++
        // Registered before the event is sent, so that the answer finds its entry.
        const isDone = event.type === "complete" ? undefined : acknowledged(key, sequence, window)
        ipc.send(window, search.searchEvent, {id, sequence, event})
        return isDone
      }
      service.start(key, kind, request, window.id, listener)
    },
    acknowledgeSearch: (window, id, sequence) =>
      acknowledgements.get(`${window.id}:${id}`)?.get(sequence)?.(),
    cancelSearch(window, id) {
      service.cancel(`${window.id}:${id}`, window.id)
      release(`${window.id}:${id}`)
    },
  })
  app.onQuitRequested(event => {
    if (!event.defaultPrevented) void service.dispose()
  })
}
