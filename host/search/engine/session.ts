/*
 * Carries one search inside the worker, from the folder check to the closing summary. The folder
 * is resolved and announced first, then unsaved texts arrive in pieces, and the message "run"
 * starts the search over both. Results go out through a ResultStream, and one abort signal, fired
 * by that stream's callback or by the ending, is handed to whatever does the searching. Endings
 * pass through complete(), whose flag lets the first caller win and turns later calls into no-ops.
 */
import {realpath, stat} from "node:fs/promises"
import {failure} from "../../../packages/core"
import type {SearchKind, SearchRequest, SearchSummary} from "../../../packages/core/channels/search"
import type {MessageFromWorker, MessageToWorker} from "../../../packages/search"
import {searchFiles} from "./file-search"
import {ResultStream} from "./result-stream"
import {runRipgrep} from "./ripgrep"
import type {SearchTask} from "./search-task"
import {searchText, type UnsavedDocument} from "./text-search"

interface SessionOptions {
  id: string
  kind: SearchKind
  query: SearchRequest
  /** Path of the search program. */
  program: string
  send(message: MessageFromWorker): void
  /** Runs once, after "complete" was sent. */
  onEnd(): void
}

/** One search in the worker, from "begin" to its one "complete". */
export class SearchSession {
  private readonly results: ResultStream
  private readonly stopping = new AbortController()
  private readonly unsaved: UnsavedDocument[] = []
  /**
   * Pieces of the one snapshot being received; a new snapshot empties it.
   */
  private chunks: string[] = []
  private root = ""
  private startedAt = performance.now()
  private hasEnded = false

  constructor(private readonly options: SessionOptions) {
    const {id, query, send} = options
    this.results = new ResultStream(
      (sequence, event) => send({type: "event", id, sequence, event}),
      () => this.stopping.abort(),
      query.maxResults,
    )
  }

  async begin() {
    const {id, query, send} = this.options
    try {
      this.root = await realpath(query.root)
      if (!(await stat(this.root)).isDirectory()) throw failure("notAFolder", query.root)
      // A cancellation may have come during the two awaits, and nothing may follow the "complete"
      // it sent.
      if (!this.hasEnded) send({type: "ready", id, root: this.root})
    } catch (error) {
      if (this.hasEnded) return
      // The missing root tells the waiting side that there is nothing to search, before the
      // failure itself arrives.
      send({type: "ready", id})
      this.complete("failed", (error as Error).message)
    }
  }

  handle(message: MessageToWorker) {
    switch (message.type) {
      case "snapshot-begin":
        this.unsaved.push({...message.snapshot, text: ""})
        this.chunks = []
        break
      case "snapshot-chunk":
        this.chunks.push(message.content)
        this.options.send({type: "snapshot-ack", id: message.id})
        break
      case "snapshot-end":
        // The text belongs to the snapshot begun last, so snapshots must arrive one after the
        // other, not interleaved.
        this.unsaved.at(-1)!.text = this.chunks.join("")
        this.chunks = []
        break
      case "snapshot-skipped":
        this.unsaved.push(message.snapshot)
        break
      case "run":
        void this.run()
        break
      case "ack":
        this.results.acknowledge(message.sequence)
        break
      case "cancel":
        this.cancel()
    }
  }

  cancel() {
    this.complete("cancelled")
  }

  private async run() {
    const {kind, query, program, send} = this.options
    const {results, root, stopping} = this
    const {signal} = stopping
    // Restarted here so that the elapsed time leaves out the transfer of unsaved texts.
    this.startedAt = performance.now()
    const task: SearchTask = {
      query,
      root,
      results,
      signal,
      ripgrep: (options, onPiece) =>
        runRipgrep(
          {
            program,
            folder: root,
            signal,
            onStart: pid => send({type: "process-start", pid}),
            onEnd: pid => send({type: "process-end", pid}),
            ...options,
          },
          onPiece,
        ),
    }
    try {
      await (kind === "text" ? searchText(task, this.unsaved) : searchFiles(task))
      await results.drained()
      // An abort by the stream's own callback leaves hasEnded unset, so a search stopped that way
      // can still end as "completed"; after cancel() this call changes nothing.
      this.complete("completed")
    } catch (error) {
      this.complete("failed", (error as Error).message)
    }
  }

  private complete(status: SearchSummary["status"], message?: string) {
    if (this.hasEnded) return
    this.hasEnded = true
    this.stopping.abort()
    const {id, send, onEnd} = this.options
    const elapsedMs = Math.round(performance.now() - this.startedAt)
    const {sent: resultCount, limitHit} = this.results
    const summary: SearchSummary = {status, resultCount, limitHit, elapsedMs}
    send({type: "complete", id, summary: message === undefined ? summary : {...summary, message}})
    onEnd()
  }
}
