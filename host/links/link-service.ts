import {Worker} from "node:worker_threads"
import type {DocumentState} from "../../packages/core"
import type {LinkChange} from "../../packages/core/channels/links"
import type {LinkQuestions, MessageFromWorker, MessageToWorker} from "./messages"

/** Changes on disk come in bursts: they are told together. */
const GATHERING_MS = 20
/** Milliseconds for which the links of a folder are kept that no window shows: it may be opened again at once. */
const KEEPING_MS = 10_000
/** Milliseconds of no typing after which the links of an unsaved note are read. */
const TYPING_PAUSE_MS = 300

interface LinkServiceOptions {
  workerPath: string
  /** Notes that hold another text than their file. */
  unsavedNotes(): Pick<DocumentState, "path" | "content">[]
  onChange(change: LinkChange): void
}

interface Question {
  resolve(answer: unknown): void
  reject(error: Error): void
}

/** Asks the worker that reads links, and tells it what becomes of the files. It starts with the first question. */
export class LinkService {
  private worker?: Worker
  private lastId = 0
  private readonly questions = new Map<number, Question>()
  private changed = new Set<string>()
  private changeTimer?: NodeJS.Timeout
  private typingTimer?: NodeJS.Timeout
  private readonly leftFolders = new Map<string, NodeJS.Timeout>()
  /** The drafts that the worker has. */
  private drafts = new Map<string, string>()

  constructor(private readonly options: LinkServiceOptions) {}

  ask<Name extends keyof LinkQuestions>(question: Name, ...args: Parameters<LinkQuestions[Name]>) {
    const worker = this.start()
    const id = ++this.lastId
    return new Promise<Awaited<ReturnType<LinkQuestions[Name]>>>((resolve, reject) => {
      this.questions.set(id, {resolve: resolve as Question["resolve"], reject})
      worker.postMessage({id, question, args} as MessageToWorker)
    })
  }

  private start(): Worker {
    if (this.worker) return this.worker
    const worker = new Worker(this.options.workerPath)
    worker.unref()
    worker.on("message", (message: MessageFromWorker) => this.receive(message))
    const end = (reason: string) => {
      if (this.worker !== worker) return
      this.worker = undefined
      for (const {reject} of this.questions.values()) reject(new Error(reason))
      this.questions.clear()
    }
    worker.on("error", error => end(error.message))
    worker.on("exit", code => end(`The reader of links has ended (${code})`))
    this.worker = worker
    this.drafts.clear()
    this.sendDrafts()
    return worker
  }

  private receive(message: MessageFromWorker) {
    if ("change" in message) return this.options.onChange(message.change)
    const question = this.questions.get(message.id)
    this.questions.delete(message.id)
    if ("error" in message) question?.reject(new Error(message.error))
    else question?.resolve(message.answer)
  }

  private tell(message: MessageToWorker) {
    this.worker?.postMessage(message)
  }

  /** Something happened to a file or folder. */
  fileChanged(path: string) {
    if (!this.worker) return
    this.changed.add(path)
    this.changeTimer ??= setTimeout(() => {
      this.changeTimer = undefined
      this.tell({changed: [...this.changed]})
      this.changed.clear()
    }, GATHERING_MS)
  }

  /** Changes in a folder may have been missed. */
  folderChanged(root: string) {
    clearTimeout(this.leftFolders.get(root))
    this.tell({changed: undefined, root})
  }

  /** No window shows a folder any more. */
  folderLeft(root: string) {
    clearTimeout(this.leftFolders.get(root))
    const forget = () => {
      this.leftFolders.delete(root)
      this.tell({changed: undefined, root, isOver: true})
    }
    this.leftFolders.set(root, setTimeout(forget, KEEPING_MS).unref())
  }

  /** Some document was edited, saved or closed. */
  documentsChanged() {
    if (!this.worker) return
    clearTimeout(this.typingTimer)
    this.typingTimer = setTimeout(() => this.sendDrafts(), TYPING_PAUSE_MS)
  }

  private sendDrafts() {
    const before = this.drafts
    this.drafts = new Map(this.options.unsavedNotes().map(({path, content}) => [path, content]))
    const drafts: Record<string, string | null> = {}
    for (const [path, text] of this.drafts) if (before.get(path) !== text) drafts[path] = text
    for (const path of before.keys()) if (!this.drafts.has(path)) drafts[path] = null
    if (Object.keys(drafts).length) this.tell({drafts})
  }
}
