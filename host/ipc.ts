import {
  type ArgumentsOf,
  codedError,
  type EventChannel,
  type NoticeChannel,
  type RequestChannel,
  type ResultOf,
} from "../packages/core"
import type {Bridge, ShellWindow, Windows} from "../shell"

type Request = RequestChannel<unknown[], unknown>
type Notice = NoticeChannel<unknown[]>

/**
 * What a service does with every message that its list lets windows send. Each function gets the window that
 * sent the message, then the message's arguments; what it throws reaches the window with its message.
 */
type Answers<Channels> = {
  [Name in keyof Channels as Channels[Name] extends Request | Notice
    ? Name
    : never]: Channels[Name] extends Request
    ? (
        window: ShellWindow,
        ...args: ArgumentsOf<Channels[Name]>
      ) => ResultOf<Channels[Name]> | Promise<ResultOf<Channels[Name]>>
    : Channels[Name] extends Notice
      ? (window: ShellWindow, ...args: ArgumentsOf<Channels[Name]>) => void
      : never
}

/** The messages between the host's services and its windows, checked against the channels' types. */
export interface Ipc {
  /** Answers the windows. A message of the list that has no answer, or an answer without one, doesn't compile. */
  serve<Channels extends object>(channels: Channels, answers: Answers<Channels>): void
  send<Args extends unknown[]>(window: ShellWindow, channel: EventChannel<Args>, ...args: Args): void
  /** From now on the window is answered only on channels whose names begin so. */
  confine(window: ShellWindow, prefix: string): void
  /** Sends to every window. */
  broadcast<Args extends unknown[]>(channel: EventChannel<Args>, ...args: Args): void
}

/** Runs around each request; it must pass on the answer or the failure. */
export type RequestObserver = (
  channel: string,
  sender: ShellWindow,
  answer: () => Promise<unknown>,
) => Promise<unknown>

/**
 * Arguments arrive as the windows send them: the types hold for our own pages, but whoever touches files or
 * starts programs with an argument still tests it.
 */
export function createIpc(bridge: Bridge, windows: Windows, observe: RequestObserver): Ipc {
  const send: Ipc["send"] = (window, channel, ...args) => {
    if (!window.isDestroyed) bridge.send(window, channel.name, ...args)
  }
  const confined = new WeakMap<ShellWindow, string>()
  const isAllowed = (window: ShellWindow, name: string) => name.startsWith(confined.get(window) ?? "")
  return {
    confine: (window, prefix) => void confined.set(window, prefix),
    serve(channels, answers) {
      for (const [member, answer] of Object.entries<(window: ShellWindow, ...args: unknown[]) => unknown>(
        answers,
      )) {
        const {name, kind} = (channels as Record<string, Request | Notice>)[member]!
        if (kind === "notice")
          bridge.on(name, (sender, ...args) => isAllowed(sender, name) && answer(sender, ...args))
        else
          bridge.handle(name, (sender, ...args) => {
            if (!isAllowed(sender, name)) throw codedError("NO_HANDLER", `No answer to ${name}`)
            return observe(name, sender, async () => answer(sender, ...args))
          })
      }
    },
    send,
    broadcast(channel, ...args) {
      for (const window of windows.all()) send(window, channel, ...args)
    },
  }
}
