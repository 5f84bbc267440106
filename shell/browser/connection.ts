/*
 * Carries commands to the browser and brings back answers and events, with every session sharing
 * one pair of pipes. `Session.send` passes to `Connection.send`, which numbers the request and
 * keeps its promise in `#pending`. On the way back `#read` cuts the bytes into texts, and
 * `#receive` settles the promise with that number or hands an event to the session it names.
 */
import type {Readable, Writable} from "node:stream"
import type {ProtocolMapping} from "devtools-protocol/types/protocol-mapping"
import {Emitter} from "../events"

export type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
export type Parameters<Method extends keyof Commands> = Commands[Method]["paramsType"]
type EventData<Name extends keyof Events> = Events[Name] extends [infer Data] ? Data : undefined

interface Answer {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** One target's part of the connection, or with no id the browser's own. */
export class Session {
  readonly #listeners = new Map<string, Emitter<[unknown]>>()

  constructor(
    private readonly connection: Connection,
    readonly id?: string,
  ) {}

  send<Method extends keyof Commands>(
    method: Method,
    ...parameters: Parameters<Method>
  ): Promise<Commands[Method]["returnType"]> {
    return this.connection.send(method, parameters[0] ?? {}, this.id) as Promise<
      Commands[Method]["returnType"]
    >
  }

  /**
   * The emitter is made with the first listener; until then `receive` drops events of that name,
   * so listen before sending what causes them.
   */
  on<Name extends keyof Events>(name: Name, listener: (data: EventData<Name>) => void): () => void {
    let emitter = this.#listeners.get(name)
    if (!emitter) this.#listeners.set(name, (emitter = new Emitter()))
    return emitter.event(data => listener(data as EventData<Name>))
  }

  /** A target that the browser has attached to because of this one. */
  attached(id: string): Session {
    return this.connection.session(id)
  }

  receive(name: string, data: unknown) {
    this.#listeners.get(name)?.emit(data)
  }
}

/** The browser's debugging protocol over a pair of pipes: JSON texts, each ended by a zero byte. */
export class Connection {
  readonly browser = new Session(this)
  readonly #sessions = new Map<string, Session>()
  /**
   * The session id is kept so that a target's requests can be failed when it detaches.
   */
  readonly #pending = new Map<number, Answer & {sessionId?: string}>()
  #lastId = 0
  #parts: Buffer[] = []
  /** The browser is gone. */
  isClosed = false

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on("data", (chunk: Buffer) => this.#read(chunk))
    for (const stream of [input, output]) stream.on("error", () => this.close())
    input.on("close", () => this.close())
  }

  /**
   * One object per id until the target detaches: `#receive` finds sessions in this map, and events
   * for an id that isn't in it are dropped.
   */
  session(id: string): Session {
    let session = this.#sessions.get(id)
    if (!session) this.#sessions.set(id, (session = new Session(this, id)))
    return session
  }

  send(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new Error("The browser is gone"))
      // Numbers are shared by all sessions, so an answer is matched by its number alone.
      const id = ++this.#lastId
      this.#pending.set(id, {resolve, reject, sessionId})
      // `JSON.stringify` leaves out an undefined `sessionId`, and the command then goes to the
      // browser itself.
      this.output.write(`${JSON.stringify({id, method, params, sessionId})}\0`)
    })
  }

  /** Every request that still waits fails. */
  close() {
    this.isClosed = true
    this.#rejectPending(() => true, "The browser is gone")
    this.#sessions.clear()
  }

  #rejectPending(concerns: (sessionId?: string) => boolean, reason: string) {
    for (const [id, {reject, sessionId}] of this.#pending) {
      if (!concerns(sessionId)) continue
      this.#pending.delete(id)
      reject(new Error(reason))
    }
  }

  /**
   * A chunk may end anywhere. Given `{"id":1` and then `}\0{"id"`, the first waits in `#parts`,
   * the second completes it, and `{"id"` waits in turn. Bytes are joined before decoding, so a
   * character split between chunks stays whole.
   */
  #read(chunk: Buffer) {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...this.#parts, chunk.subarray(start, end)]).toString()
      this.#parts = []
      start = end + 1
      this.#receive(JSON.parse(text))
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start))
  }

  #receive(message: {
    id?: number
    method?: string
    params?: {sessionId?: string}
    sessionId?: string
    result?: unknown
    error?: {message: string}
  }) {
    if (message.id !== undefined) {
      const answer = this.#pending.get(message.id)
      this.#pending.delete(message.id)
      if (message.error) answer?.reject(new Error(message.error.message))
      else answer?.resolve(message.result)
      return
    }
    const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser
    // The session that had attached the target hears of the detachment first; `params.sessionId`
    // then names the one that closed.
    session?.receive(message.method!, message.params)
    if (message.method !== "Target.detachedFromTarget") return
    const closed = message.params!.sessionId!
    this.#sessions.delete(closed)
    // No answer can come from a detached target, so its requests would otherwise wait forever.
    this.#rejectPending(sessionId => sessionId === closed, "The page is gone")
  }
}
