import type {SyntaxOptions} from "../../../editor/markdown"
import {type ChangeBatch, toError} from "../../../packages/core"
import type {Analysis, AnalysisRequest, AnalysisResult} from "./analyser"

/** Longer texts, in UTF-16 code units, are analysed by a worker. */
export const BACKGROUND_THRESHOLD = 256 * 1024

const spawnAnalysisWorker = ({name}: WorkerOptions = {}) =>
  new Worker(new URL("../../../workers/document-analysis.worker.ts", import.meta.url), {type: "module", name})

const stringOf = (text: string | (() => string)) => (typeof text === "string" ? text : text())

/** Finds the headings and the miniature of long texts in the background. */
export class DocumentAnalysisClient {
  private worker?: Worker
  private version = 0
  /** Changes only make sense to a worker that has got this version, a whole text, without failing since. */
  private textVersion = 0
  private path = ""
  /** Of now; making a string of it may be dear. */
  private text?: string | (() => string)
  private syntax?: SyntaxOptions
  private result?: Analysis

  constructor(
    private readonly ready: (path: string, result: Analysis) => void,
    private readonly failed: (error: Error) => void = error =>
      console.error("Document analysis failed", error),
  ) {}

  /**
   * Tells the document's text of now.
   * @param syntax that of Markdown
   * @param batches what has changed since the last call
   */
  update(
    path: string,
    text: string | (() => string),
    syntax: SyntaxOptions | undefined,
    batches?: ChangeBatch[],
  ) {
    if (path === this.path && text === this.text && typeof text === "string") {
      if (this.result) this.ready(path, this.result)
      return
    }
    const isKnown = path === this.path && this.text !== undefined
    this.path = path
    this.text = text
    this.syntax = syntax
    this.result = undefined
    this.send(isKnown && batches ? {batches} : {text: stringOf(text)})
  }

  private send(content: {text: string} | {batches: ChangeBatch[]}) {
    try {
      this.worker ??= this.start()
      const request: AnalysisRequest = {version: ++this.version, syntax: this.syntax, ...content}
      if ("text" in content) this.textVersion = this.version
      this.worker.postMessage(request)
    } catch (error) {
      this.failed(toError(error))
    }
  }

  private start() {
    const worker = spawnAnalysisWorker()
    worker.onmessage = ({data}: MessageEvent<AnalysisResult>) => this.receive(data)
    worker.onerror = ({message}) => this.failed(new Error(message))
    return worker
  }

  private receive(reply: AnalysisResult) {
    if ("error" in reply) {
      if (reply.version < this.textVersion) return
      this.failed(new Error(reply.error))
      // The worker takes no further changes until it has a whole text again.
      if (reply.version > this.textVersion && this.text !== undefined) this.send({text: stringOf(this.text)})
    } else if (reply.version === this.version) {
      this.result = reply
      this.ready(this.path, reply)
    }
  }

  /** Ends the worker; a later update starts a new one. */
  destroy() {
    this.worker?.terminate()
    this.worker = this.text = this.result = undefined
    this.path = ""
    this.version++
  }
}
