import type {Text} from "@codemirror/state"
import {errorMessage} from "../../../../packages/core"
import {findMatches, type Matches, type MatchQuery} from "./matches"

export interface MatchTask extends MatchQuery {
  id: number
  /** Left out where it is that of the task before. */
  text?: string
}

type MatchReply = {id: number} & ({hasBegun: true} | {matches: Matches} | {error: string})

/** The worker's side. */
export function createMatchAnswerer(reply: (reply: MatchReply) => void) {
  let text = ""
  return ({id, text: given = text, ...query}: MatchTask) => {
    text = given
    reply({id, hasBegun: true})
    try {
      reply({id, matches: findMatches(text, query)})
    } catch (error) {
      reply({id, error: errorMessage(error)})
    }
  }
}

/** Milliseconds that a regular expression may take: some never end. */
const LIMIT = 1000

interface Search {
  id: number
  isExpression: boolean
  resolve(matches: Matches | undefined): void
  reject(error: Error): void
  timer?: ReturnType<typeof setTimeout>
}

/** Finds matches beside the page, and gives up regular expressions that take too long. */
export class MatchFinder {
  private worker?: Worker
  /** What the worker has. */
  private text?: Text
  private search?: Search
  private lastId = 0

  constructor(private readonly tooSlow: () => string) {}

  /** Answers nothing when another search begins meanwhile; fails when the expression can't be used. */
  find(text: Text, query: MatchQuery): Promise<Matches | undefined> {
    this.giveUp()
    this.worker ??= this.start()
    const id = ++this.lastId
    const task: MatchTask = {id, text: text === this.text ? undefined : text.toString(), ...query}
    this.worker.postMessage(task)
    this.text = text
    return new Promise((resolve, reject) => {
      this.search = {id, isExpression: query.isExpression, resolve, reject}
    })
  }

  private start() {
    const worker = new Worker(new URL("../../../../workers/text-matches.worker.ts", import.meta.url), {
      type: "module",
    })
    worker.onmessage = ({data}: MessageEvent<MatchReply>) => this.receive(data)
    return worker
  }

  private receive(reply: MatchReply) {
    const {search} = this
    if (reply.id !== search?.id) return
    if ("hasBegun" in reply) {
      if (search.isExpression) search.timer = setTimeout(() => this.refuse(search), LIMIT)
      return
    }
    this.end(search)
    if ("error" in reply) search.reject(new Error(reply.error))
    else search.resolve(reply.matches)
  }

  private refuse(search: Search) {
    this.end(search)
    this.stopWorker()
    search.reject(new Error(this.tooSlow()))
  }

  private end({timer}: Search) {
    clearTimeout(timer)
    this.search = undefined
  }

  private giveUp() {
    const {search} = this
    if (!search) return
    // It may hold the worker for ever.
    if (search.isExpression) this.stopWorker()
    this.end(search)
    search.resolve(undefined)
  }

  private stopWorker() {
    this.worker?.terminate()
    this.worker = this.text = undefined
  }

  /** Frees what it needs; a later search starts anew. */
  stop() {
    this.giveUp()
    this.stopWorker()
  }
}
