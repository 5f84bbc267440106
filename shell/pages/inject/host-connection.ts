/*
 * Connects a page to the host over one WebSocket that carries requests, answers and notices as
 * encoded arrays. Each invoke gets a number, and its promise waits in a map until a message with
 * that number settles it or the socket closes. Notices go to the listeners of their channel, or
 * are held in another map until the first listener comes. Frames posted before the socket opens
 * queue up and leave when it does.
 */
import {decode, encode, type packError, unpackError} from "../../bridge/codec"
import {hostMessage, pageMessage} from "../../bridge/messages"

type Listener = (...args: unknown[]) => void

export interface HostConnection {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Messages that came before the channel's first listener are kept for it. */
  on(channel: string, listener: Listener): () => void
}

/** The page's end of the bridge. Messages leave in the order of the calls, those made before it is open too. */
export function connectToHost(address: string): HostConnection {
  const socket = new WebSocket(address)
  socket.binaryType = "arraybuffer"
  const requests = new Map<number, {resolve(value: unknown): void; reject(error: Error): void}>()
  const listeners = new Map<string, Set<Listener>>()
  const early = new Map<string, unknown[][]>()
  let lastRequest = 0
  let waiting: (string | Uint8Array<ArrayBuffer>)[] | undefined = []

  const post = (message: unknown[]) => {
    const frame = encode(message)
    if (waiting) waiting.push(frame)
    // One that is gone has no use for notices.
    else if (socket.readyState === WebSocket.OPEN) socket.send(frame)
  }
  const call = (listener: Listener, args: unknown[]) => {
    try {
      listener(...args)
    } catch (error) {
      reportError(error)
    }
  }

  socket.onopen = () => {
    for (const frame of waiting!) socket.send(frame)
    waiting = undefined
  }
  socket.onclose = () => {
    for (const {reject} of requests.values()) reject(new Error("The host is gone"))
    requests.clear()
  }
  socket.onmessage = ({data}: MessageEvent<string | ArrayBuffer>) => {
    const [kind, target, ...rest] = decode(typeof data === "string" ? data : new Uint8Array(data))
    if (kind === hostMessage.notice) {
      const channel = target as string
      // The set stays once it is made, even when its last listener has gone, so from then on
      // notices that nobody hears are dropped and not kept.
      const heard = listeners.get(channel)
      if (heard) for (const listener of [...heard]) call(listener, rest)
      else early.set(channel, [...(early.get(channel) ?? []), rest])
      return
    }
    const request = requests.get(target as number)
    requests.delete(target as number)
    if (kind === hostMessage.answer) request?.resolve(rest[0])
    else request?.reject(unpackError(rest[0] as ReturnType<typeof packError>))
  }

  return {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        if (socket.readyState > WebSocket.OPEN) return reject(new Error("The host is gone"))
        const id = ++lastRequest
        // Posting comes before the entry: if encoding throws, the promise rejects and no entry
        // stays behind. The answer cannot overtake the entry, as messages arrive in a later task.
        post([pageMessage.request, id, channel, ...args])
        requests.set(id, {resolve, reject})
      }),
    send: (channel, ...args) => post([pageMessage.notice, channel, ...args]),
    on(channel, listener) {
      // A wrapper of its own for each call, so a function added twice is called twice and each
      // token removes just one of the two.
      const entry: Listener = (...args) => listener(...args)
      const heard = listeners.get(channel) ?? new Set()
      listeners.set(channel, heard.add(entry))
      const kept = early.get(channel) ?? []
      early.delete(channel)
      // After the caller has its token, and before anything newer.
      queueMicrotask(() => {
        for (const args of kept) if (heard.has(entry)) call(entry, args)
      })
      return () => void heard.delete(entry)
    },
  }
}
