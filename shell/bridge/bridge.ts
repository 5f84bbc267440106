import {randomBytes} from "node:crypto"
import type {AddressInfo} from "node:net"
import {type WebSocket, WebSocketServer} from "ws"
import {Emitter} from "../events"
import type {Bridge, ShellWindow} from "../types"
import {decode, encode, packError} from "./codec"
import {hostMessage, pageMessage} from "./messages"

type Handler = (sender: ShellWindow, ...args: unknown[]) => unknown

/** How long a page that left may take to hand over its last messages. */
const farewell = 1000

interface Line {
  window: ShellWindow
  secret: string
  socket?: WebSocket
  /** Messages for a page that has not connected yet. */
  waiting: (string | Uint8Array)[]
}

/**
 * The host's end of `desktopBridge`: a WebSocket on the loopback interface. Each window has a secret of its
 * own that only the script in its application pages knows, so a connection proves which window speaks.
 */
export class PageBridge implements Bridge {
  /** A page has connected; what is sent to it now is the first thing that it hears. */
  readonly connected = new Emitter<[window: ShellWindow]>()
  readonly #handlers = new Map<string, Handler>()
  readonly #listeners = new Map<string, Set<Handler>>()
  readonly #lines = new Map<number, Line>()
  #server?: WebSocketServer

  /** @param onPageLeft hears when a page's document is gone, before the next document's first message */
  constructor(private readonly onPageLeft: (window: ShellWindow) => void) {}

  async start() {
    const server = new WebSocketServer({
      host: "127.0.0.1",
      port: 0,
      maxPayload: 2 ** 30,
      verifyClient: ({req}: {req: {url?: string; headers: {origin?: string}}}) =>
        req.headers.origin === "file://" && this.#lineOf(req.url) !== undefined,
    })
    this.#server = server
    server.on("connection", (socket, {url}) => this.#connect(this.#lineOf(url)!, socket))
    await new Promise<void>((resolve, reject) => server.once("listening", resolve).once("error", reject))
  }

  /** Hears no page any more. Their lines stay up as long as they live: a broken one would be an error to them. */
  deafen() {
    this.#server?.close()
    for (const {socket} of this.#lines.values()) socket?.pause()
  }

  stop() {
    for (const {socket} of this.#lines.values()) socket?.terminate()
  }

  address(window: ShellWindow) {
    return `ws://127.0.0.1:${(this.#server!.address() as AddressInfo).port}/${this.#lineTo(window).secret}`
  }

  #lineTo(window: ShellWindow) {
    let line = this.#lines.get(window.id)
    if (!line) {
      line = {window, secret: randomBytes(32).toString("base64url"), waiting: []}
      this.#lines.set(window.id, line)
      window.onClosed(() => this.#lines.delete(window.id))
    }
    return line
  }

  handle(channel: string, handler: Handler) {
    if (this.#handlers.has(channel)) throw new Error(`The channel "${channel}" has a handler already`)
    this.#handlers.set(channel, handler)
    return () => void this.#handlers.delete(channel)
  }

  on(channel: string, listener: Handler) {
    const listeners = this.#listeners.get(channel) ?? new Set()
    const entry: Handler = (...args) => listener(...args)
    this.#listeners.set(channel, listeners.add(entry))
    return () => void listeners.delete(entry)
  }

  send(window: ShellWindow, channel: string, ...args: unknown[]) {
    if (window.isDestroyed || window.content === "html") return
    this.#post(this.#lineTo(window), encode([hostMessage.notice, channel, ...args]))
  }

  #post(line: Line, frame: string | Uint8Array) {
    if (line.socket) line.socket.send(frame)
    else line.waiting.push(frame)
  }

  #lineOf(url = "") {
    for (const line of this.#lines.values()) if (url === `/${line.secret}`) return line
    return undefined
  }

  async #connect(line: Line, socket: WebSocket) {
    // Two frames of one window never speak at once: the document before this one has left.
    const before = line.socket
    socket.on("message", (data: Buffer, isBinary: boolean) =>
      this.#receive(line, socket, decode(isBinary ? data : data.toString())),
    )
    socket.on("error", error => console.error(error))
    socket.on("close", () => {
      if (line.socket !== socket) return
      line.socket = undefined
      if (!line.window.isDestroyed) this.onPageLeft(line.window)
    })
    if (before && before.readyState !== before.CLOSED) {
      socket.pause()
      const timer = setTimeout(() => before.terminate(), farewell)
      await new Promise(resolve => before.once("close", resolve))
      clearTimeout(timer)
      socket.resume()
    }
    line.socket = socket
    this.connected.emit(line.window)
    for (const frame of line.waiting.splice(0)) socket.send(frame)
  }

  #receive({window}: Line, socket: WebSocket, message: unknown[]) {
    if (message[0] === pageMessage.notice) {
      const [, channel, ...args] = message
      for (const listener of [...(this.#listeners.get(channel as string) ?? [])]) {
        try {
          listener(window, ...args)
        } catch (error) {
          console.error(error)
        }
      }
      return
    }
    const [, id, channel, ...args] = message
    const answer = (kind: number, value: unknown) => socket.send(encode([kind, id, value]))
    const fail = (error: unknown) => answer(hostMessage.failure, packError(error))
    const handler = this.#handlers.get(channel as string)
    if (!handler) return fail(Object.assign(new Error(`Nothing answers "${channel}"`), {code: "NO_HANDLER"}))
    // One promise step between a handler's end and its answer: what is sent later arrives later.
    new Promise(resolve => resolve(handler(window, ...args)))
      .then(value => answer(hostMessage.answer, value))
      .catch(fail)
  }
}
