import type {ChangeSet, Text, Transaction} from "@codemirror/state"
import type {SyntaxOptions} from "../syntax-options"
import {computeMarkdownIndex} from "./compute"
import type {IndexReply, IndexRequest} from "./messages"
import {emptyIndex, type MarkdownIndex} from "./records"

const pause = 80

interface Request {
  doc: Text
  /** The options' JSON text. */
  key: string
  options: SyntaxOptions
}

const isSame = (a: Request | undefined, b: Request | undefined) => a?.doc === b?.doc && a?.key === b?.key

/**
 * The blocks of an editor's document. Small texts are indexed at once, larger ones by a worker, one request at a time.
 * When the worker fails, large texts get an empty index from then on: all of their Markdown shows as source.
 */
export class MarkdownBlockIndex {
  /** Longer texts are indexed in the background. In characters. */
  static readonly backgroundThreshold = 32 * 1024

  private request?: Request
  private cache?: Request & {result: MarkdownIndex}
  private inFlight?: Request & {id: number}
  private worker?: Worker
  private timer?: ReturnType<typeof setTimeout>
  private sequence = 0
  private destroyed = false
  private failed = false
  /** The document that the worker holds, and what has changed from it to the latest one. */
  private workerDocument?: Text
  private latestDocument?: Text
  private pendingChanges?: ChangeSet

  /**
   * @param onChange called when a background result has arrived, and once after a failure
   * @param onError gets the failure
   */
  constructor(
    private readonly onChange: () => void,
    private readonly onError: (error: Error) => void = error => console.error(error),
  ) {}

  /** The last result, if it is that of the last requested text and options. */
  get current(): MarkdownIndex | undefined {
    return isSame(this.cache, this.request) ? this.cache?.result : undefined
  }

  /** The index of a document, or nothing while it is computed in the background. */
  get(doc: Text, options: SyntaxOptions): MarkdownIndex | undefined {
    this.latestDocument ??= doc
    const request = {doc, options, key: this.keyOf(options)}
    const changed = !isSame(request, this.request)
    this.request = request
    if (isSame(this.cache, request)) return this.cache?.result
    if (doc.length <= MarkdownBlockIndex.backgroundThreshold)
      return this.store(request, computeMarkdownIndex(doc.toString(), options))
    if (typeof Worker === "undefined" && !this.failed)
      this.fail(new Error("Web Workers are unavailable; displaying editable Markdown"))
    if (this.failed) return this.store(request, emptyIndex)
    if (!this.inFlight && (changed || !this.timer)) this.schedule()
  }

  /** Follows an edit, so that the worker needs to hear only what has changed. */
  update({docChanged, startState, changes, newDoc}: Transaction) {
    if (!docChanged) return
    if (!this.workerDocument) this.latestDocument = newDoc
    else if (this.latestDocument === startState.doc) {
      this.pendingChanges = this.pendingChanges?.compose(changes) ?? changes
      this.latestDocument = newDoc
    } else this.forgetWorkerDocument(newDoc)
  }

  destroy() {
    this.destroyed = true
    clearTimeout(this.timer)
    this.stopWorker()
  }

  private lastOptions?: {options: SyntaxOptions; key: string}

  private keyOf(options: SyntaxOptions) {
    if (this.lastOptions?.options !== options) this.lastOptions = {options, key: JSON.stringify(options)}
    return this.lastOptions.key
  }

  private store(request: Request, result: MarkdownIndex) {
    this.cache = {...request, result}
    return result
  }

  private forgetWorkerDocument(latest: Text) {
    this.workerDocument = this.pendingChanges = undefined
    this.latestDocument = latest
  }

  private schedule() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      this.timer = undefined
      this.send()
    }, pause)
  }

  private send() {
    const {request} = this
    if (this.destroyed || this.inFlight || !request) return
    const {doc, options} = request
    if (this.latestDocument !== doc) this.forgetWorkerDocument(doc)
    try {
      this.worker ??= this.startWorker()
      const id = ++this.sequence
      const changes = this.pendingChanges
      const message: IndexRequest =
        changes && changes.length === this.workerDocument?.length
          ? {id, changes: changes.toJSON(), options}
          : {id, text: doc.toString(), options}
      this.inFlight = {...request, id}
      this.worker.postMessage(message)
      this.workerDocument = doc
      this.pendingChanges = undefined
    } catch (error) {
      this.fail(error instanceof Error ? error : new Error(String(error)))
    }
  }

  private startWorker(): Worker {
    const worker = new Worker(new URL("../../../workers/block-index.worker.ts", import.meta.url), {
      type: "module",
      name: "block-index",
    })
    worker.onmessage = ({data}: MessageEvent<IndexReply>) => this.receive(data)
    worker.onerror = event => {
      event.preventDefault()
      this.fail(new Error(event.message || "Markdown index worker failed"))
    }
    return worker
  }

  private receive({id, result, error}: IndexReply) {
    const answered = this.inFlight
    if (answered?.id !== id) return
    this.inFlight = undefined
    if (result && isSame(answered, this.request)) {
      this.store(answered, result)
      this.onChange()
    } else if (error !== undefined) this.fail(new Error(error))
    else if (!this.current) this.schedule()
  }

  private fail(error: Error) {
    this.failed = true
    this.stopWorker()
    this.onError(error)
    if (!this.destroyed)
      queueMicrotask(() => {
        if (!this.destroyed) this.onChange()
      })
  }

  private stopWorker() {
    this.worker?.terminate()
    this.worker = this.inFlight = undefined
  }
}
