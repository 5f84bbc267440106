/*
 * Runs searches in a worker thread that starts with the first search and is replaced if it ends. A
 * session begins with a folder check in the worker, then the window's unsaved texts follow in
 * acknowledged pieces, and "run" starts the search itself. Events come back through receive(), go
 * to the listener, and are acknowledged to the worker once the listener settles. The sessions map
 * decides what is still alive: complete() removes the entry, and code resuming after a wait looks
 * again. Cancelling merely asks the worker to stop, so the entry stays until an ending is
 * reported.
 */
import {isAbsolute, relative, sep} from "node:path"
import {setImmediate as nextTurn} from "node:timers/promises"
import {Worker} from "node:worker_threads"
import {failure, reportOf} from "../../packages/core"
import type {SearchEvent, SearchKind, SearchRequest, SearchSummary} from "../../packages/core/channels/search"
import {
  DEFAULT_MAX_FILE_SIZE,
  type DocumentSnapshot,
  type MessageFromWorker,
  type MessageToWorker,
} from "../../packages/search"

const SESSIONS_PER_WINDOW = 4
const SESSIONS = 16
const CHUNK = 32_768
const WORKER_HEAP_MB = 256
const EXIT_TIMEOUT_MS = 1000

export interface UnsavedText extends DocumentSnapshot {
  content: string
}

/** Settles when the event was delivered; until then no other follows. */
export type SearchListener = (event: SearchEvent) => Promise<void> | void

interface SearchServiceOptions {
  workerPath: string
  /** The text-search program. */
  rgPath: string
  /** The documents of a window whose text is not on disk as it is. */
  snapshots(windowId: number): UnsavedText[]
  /** Longest time that a search may take. */
  timeoutMs?: number
}

interface Session {
  contextId: number
  listener: SearchListener
  worker: Worker
  cancelled: boolean
  timer: NodeJS.Timeout
  /** Release the waits for the worker's answers. */
  chunkAck?: () => void
  readyResolve?: (root?: string) => void
}

/**
 * For the root "/notes", "/notes/a.md" gives "a.md" and passes, while the root itself gives "" and
 * "/other" gives "../other", which fail. A name such as "..a.md" passes, as no separator follows
 * the dots. An absolute result means another drive on Windows.
 */
const isWithin = (root: string, path: string) => {
  const between = relative(root, path)
  return between !== "" && between !== ".." && !between.startsWith(`..${sep}`) && !isAbsolute(between)
}

/** Runs the windows' searches in one worker thread and keeps account of them. */
export function createSearchService({
  workerPath,
  rgPath,
  snapshots,
  timeoutMs = 60_000,
}: SearchServiceOptions) {
  const sessions = new Map<string, Session>()
  /** Programs that the worker has started; they would outlive it. */
  const processes = new Set<number>()
  let current: Worker | undefined
  let isDisposed = false

  // Compares the object and not just the id, since an id may be used again after its session
  // ended.
  const hasSession = (id: string, session: Session) => sessions.get(id) === session
  const post = (session: Session, message: MessageToWorker) => session.worker.postMessage(message)

  /** Ends a session, once, and tells its listener. */
  function complete(id: string, summary: SearchSummary) {
    const session = sessions.get(id)
    if (!session) return
    clearTimeout(session.timer)
    // Removed before the waits are released, so that the code they wake finds the session gone and
    // stops.
    sessions.delete(id)
    session.readyResolve?.()
    session.chunkAck?.()
    void Promise.resolve(session.listener({type: "complete", summary})).catch(() => {})
  }

  const fail = (id: string, reason: unknown, elapsedMs = 0) =>
    complete(id, {status: "failed", resultCount: 0, limitHit: false, elapsedMs, ...reportOf(reason)})

  function cancelSession(id: string, session: Session) {
    if (session.cancelled) return
    session.cancelled = true
    // Wakes sendSnapshot(), which then sees the flag and sends no further piece.
    session.chunkAck?.()
    post(session, {type: "cancel", id})
  }

  async function deliver(id: string, session: Session, sequence: number, event: SearchEvent) {
    try {
      // The worker is acknowledged after the listener settles; a listener that throws or rejects
      // cancels the search instead.
      await session.listener(event)
      post(session, {type: "ack", id, sequence})
    } catch {
      if (hasSession(id, session)) cancelSession(id, session)
    }
  }

  function receive(message: MessageFromWorker) {
    if (message.type === "process-start") processes.add(message.pid)
    else if (message.type === "process-end") processes.delete(message.pid)
    else {
      const session = sessions.get(message.id)
      if (message.type === "complete") complete(message.id, message.summary)
      else if (message.type === "ready") session?.readyResolve?.(message.root)
      else if (message.type === "snapshot-ack") session?.chunkAck?.()
      else if (session) void deliver(message.id, session, message.sequence, message.event)
    }
  }

  function workerEnded(worker: Worker, reason: string) {
    // An error is followed by an exit. The first of them clears the current worker, so the second
    // is ignored.
    if (worker !== current) return
    current = undefined
    for (const pid of processes)
      try {
        process.kill(pid)
      } catch {} // has ended by itself
    processes.clear()
    // dispose() reports the remaining sessions as cancelled, so they must not fail here.
    if (isDisposed) return
    for (const [id, session] of [...sessions]) if (session.worker === worker) fail(id, reason)
  }

  function worker(): Worker {
    if (current) return current
    const started = new Worker(workerPath, {
      workerData: {rgPath},
      resourceLimits: {maxOldGenerationSizeMb: WORKER_HEAP_MB},
    })
    started.on("message", receive)
    started.on("error", error => workerEnded(started, error.message))
    started.on("exit", code => workerEnded(started, `Search worker exited (${code})`))
    current = started
    return started
  }

  /** Sends a long text piece by piece, so that neither side is flooded. */
  async function sendSnapshot(id: string, session: Session, {content, ...snapshot}: UnsavedText) {
    post(session, {type: "snapshot-begin", id, snapshot})
    // A text of 70,000 units goes in pieces of 32,768, 32,768 and 4,464; an empty one needs just
    // the begin and end messages.
    for (let from = 0; from < content.length; from += CHUNK) {
      if (session.cancelled || !hasSession(id, session)) return
      const taken = new Promise<void>(resolve => (session.chunkAck = resolve))
      post(session, {type: "snapshot-chunk", id, content: content.slice(from, from + CHUNK)})
      await taken
      // Gives the event loop a turn for other work between pieces.
      await nextTurn()
    }
    post(session, {type: "snapshot-end", id})
  }

  async function run(id: string, session: Session, kind: SearchKind, query: SearchRequest) {
    const ready = new Promise<string | undefined>(resolve => (session.readyResolve = resolve))
    post(session, {type: "begin", id, kind, query})
    const root = await ready
    // Asked again after waits, as the session may have been cancelled or removed meanwhile.
    const isOver = () => session.cancelled || !hasSession(id, session)
    if (root === undefined || isOver()) return
    if (kind === "text")
      for (const unsaved of snapshots(session.contextId)) {
        if (isOver()) return
        // The root is the real path that the worker answered, not the one in the query.
        if (!isWithin(root, unsaved.path)) continue
        const {content, ...snapshot} = unsaved
        if (content.length > (query.maxFileSize ?? DEFAULT_MAX_FILE_SIZE))
          post(session, {type: "snapshot-skipped", id, snapshot})
        else await sendSnapshot(id, session, unsaved)
      }
    if (!isOver()) post(session, {type: "run", id})
  }

  return {
    /** Throws when the search cannot begin; everything later arrives at the listener, "complete" last. */
    start(id: string, kind: SearchKind, query: SearchRequest, contextId: number, listener: SearchListener) {
      if (isDisposed) throw new Error("Search service is disposed")
      if (sessions.has(id)) throw new Error("Duplicate search session")
      const own = [...sessions.values()].filter(session => session.contextId === contextId)
      // Cancelled sessions count until they are removed, so a place opens when the ending is
      // reported, not when it is asked for.
      if (own.length >= SESSIONS_PER_WINDOW || sessions.size >= SESSIONS) throw failure("tooManySearches")
      const session: Session = {
        contextId,
        listener,
        worker: worker(),
        cancelled: false,
        timer: setTimeout(() => {
          // The worker is told to stop, but the session ends at once; the worker's own closing
          // message then finds no entry.
          cancelSession(id, session)
          fail(id, "Search timed out", timeoutMs)
        }, timeoutMs),
      }
      // Stored before run(), whose checks look the session up.
      sessions.set(id, session)
      run(id, session, kind, query).catch(error => {
        if (!hasSession(id, session)) return
        cancelSession(id, session)
        fail(id, error)
      })
    },

    /** Only the window that started the search can stop it. */
    cancel(id: string, contextId: number) {
      const session = sessions.get(id)
      if (session?.contextId === contextId) cancelSession(id, session)
    },

    cancelContext(contextId: number) {
      for (const [id, session] of sessions) if (session.contextId === contextId) cancelSession(id, session)
    },

    /** Ends all searches and the worker. */
    async dispose() {
      // Set first, so that new searches are refused and workerEnded() leaves the open sessions to
      // the loop below.
      isDisposed = true
      for (const [id, session] of sessions) cancelSession(id, session)
      const ending = current
      if (ending) {
        const exited = new Promise<void>(resolve => ending.once("exit", () => resolve()))
        ending.postMessage({type: "dispose"} satisfies MessageToWorker)
        // A worker that has not ended by itself after a second is terminated, which also fires
        // "exit".
        const timer = setTimeout(() => void ending.terminate(), EXIT_TIMEOUT_MS)
        await exited
        clearTimeout(timer)
      }
      // What is left are sessions whose closing message did not arrive before the exit.
      for (const id of [...sessions.keys()])
        complete(id, {status: "cancelled", resultCount: 0, limitHit: false, elapsedMs: 0})
    },
  }
}

export type SearchService = ReturnType<typeof createSearchService>
