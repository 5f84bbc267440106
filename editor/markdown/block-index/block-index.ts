import type {ChangeSet, Text, Transaction} from "@codemirror/state"
import {toError} from "../../../packages/core"
import type {SyntaxOptions} from "../syntax-options"
import {computeMarkdownIndex} from "./compute"
import type {IndexReply, IndexRequest, TextPart} from "./messages"
import {unpackIndex} from "./packing"
import {emptyIndex, type MarkdownIndex} from "./records"

const pause = 80
const partLength = 400_000
/** Milliseconds after which the worker of an editor that nobody sees gives back its memory. */
const keepingTime = 30_000

const post = (worker: Worker, message: IndexRequest | TextPart) => worker.postMessage(message)

interface Request {
  doc: Text
  /** The options' JSON text. */
  key: string
  options: SyntaxOptions
}

interface Indexed extends Request {
  result: MarkdownIndex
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
  /** The last background result. */
  private cache?: Indexed
  private readonly small = new WeakMap<Text, Indexed>()
  private inFlight?: Request & {id: number}
  private worker?: Worker
  private timer?: ReturnType<typeof setTimeout>
  private keepingTimer?: ReturnType<typeof setTimeout>
  private sequence = 0
  private destroyed = false
  private failed = false
  /** The document that the worker holds, and what has changed from it to the latest one. */
  private workerDocument?: Text
  /** The worker's last answer, current or not: the next one says only what differs from it. */
  private workerIndex?: MarkdownIndex
  private latestDocument?: Text
  private pendingChanges?: ChangeSet
  private lastOptions?: {options: SyntaxOptions; key: string}

  /**
   * @param onChange called when a background result has arrived, and once after a failure
   * @param onError gets the failure
   * @param isSeen whether the text may change at any moment
   */
  constructor(
    private readonly onChange: () => void,
    private readonly onError: (error: Error) => void = error => console.error(error),
    private readonly isSeen: () => boolean = () => true,
  ) {}

  /** The last result, if it is that of the last requested text and options. */
  get current(): MarkdownIndex | undefined {
    return this.request && this.known(this.request)
  }

  /** The index of a document as far as it is there or made at once; never begins work in the background. */
  find(doc: Text, options: SyntaxOptions): MarkdownIndex | undefined {
    const request = {doc, options, key: this.keyOf(options)}
    const known = this.known(request)
    if (known || doc.length > MarkdownBlockIndex.backgroundThreshold)
      return known ?? (this.failed ? emptyIndex : undefined)
    const result = computeMarkdownIndex(doc.toString(), options)
    this.small.set(doc, {...request, result})
    return result
  }

  /** The index of a document, or nothing while it is computed in the background: `onChange` then tells when it is there. */
  get(doc: Text, options: SyntaxOptions): MarkdownIndex | undefined {
    this.latestDocument ??= doc
    const request = {doc, options, key: this.keyOf(options)}
    const changed = !isSame(request, this.request)
    this.request = request
    const found = this.find(doc, options)
    if (found) return found
    if (typeof Worker === "undefined") {
      this.fail(new Error("Web Workers are unavailable; displaying editable Markdown"))
      return emptyIndex
    }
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

  private keyOf(options: SyntaxOptions) {
    if (this.lastOptions?.options !== options) this.lastOptions = {options, key: JSON.stringify(options)}
    return this.lastOptions.key
  }

  private known(request: Request): MarkdownIndex | undefined {
    return [this.cache, this.small.get(request.doc)].find(indexed => isSame(indexed, request))?.result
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

  private async send() {
    const {request} = this
    if (this.destroyed || this.inFlight || !request) return
    const {doc, options} = request
    if (this.latestDocument !== doc) this.forgetWorkerDocument(doc)
    try {
      const worker = (this.worker ??= this.startWorker())
      const id = ++this.sequence
      const changes = this.pendingChanges
      const known = this.workerDocument
      this.inFlight = {...request, id}
      this.workerDocument = doc
      this.pendingChanges = undefined
      if (changes && changes.length === known?.length) post(worker, {id, changes: changes.toJSON(), options})
      else {
        const from = await this.postParts(worker, doc)
        if (this.worker === worker) post(worker, {id, text: doc.sliceString(from), options})
      }
    } catch (error) {
      this.fail(toError(error))
    }
  }

  /** Posts all but the end of a long text, and lets the page go on between the parts. */
  private async postParts(worker: Worker, doc: Text): Promise<number> {
    let from = 0
    for (; doc.length - from > partLength && this.worker === worker; from += partLength) {
      post(worker, {part: doc.sliceString(from, from + partLength)})
      await new Promise(resolve => setTimeout(resolve))
    }
    return from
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
    if (result) this.workerIndex = unpackIndex(result, this.workerIndex)
    if (this.workerIndex && result && isSame(answered, this.request)) {
      this.cache = {...answered, result: this.workerIndex}
      // Taking over a large index and drawing by it are two tasks, so that a key can come between them.
      setTimeout(() => this.notify())
    } else if (error !== undefined) this.fail(new Error(error))
    else if (!this.current) this.schedule()
    this.keepWhileSeen()
  }

  private keepWhileSeen() {
    clearTimeout(this.keepingTimer)
    if (!this.worker) return
    this.keepingTimer = setTimeout(() => {
      if (this.inFlight || this.isSeen()) return this.keepWhileSeen()
      this.stopWorker()
      if (this.latestDocument) this.forgetWorkerDocument(this.latestDocument)
    }, keepingTime)
  }

  private fail(error: Error) {
    this.failed = true
    this.stopWorker()
    this.onError(error)
    queueMicrotask(() => this.notify())
  }

  private notify() {
    if (!this.destroyed) this.onChange()
  }

  private stopWorker() {
    clearTimeout(this.keepingTimer)
    this.worker?.terminate()
    this.worker = this.inFlight = this.workerIndex = undefined
  }
}
