import type {ArgumentsOf, NoticeChannel, RequestChannel, ResultOf} from "../packages/core"
import type {Bridge, ShellWindow, Windows} from "../shell"

/** The messages between the host's services and its windows, checked against the channels' types. */
export interface Ipc {
  /** Answers a request of the windows. What the handler throws reaches the window with its message. */
  handle<Channel extends RequestChannel<unknown[], unknown>>(
    channel: Channel,
    handler: (
      sender: ShellWindow,
      ...args: ArgumentsOf<Channel>
    ) => ResultOf<Channel> | Promise<ResultOf<Channel>>,
  ): void
  /** Hears a one-way message of the windows. */
  on<Channel extends NoticeChannel<unknown[]>>(
    channel: Channel,
    listener: (sender: ShellWindow, ...args: ArgumentsOf<Channel>) => void,
  ): void
  send<Args extends unknown[]>(window: ShellWindow, channel: NoticeChannel<Args>, ...args: Args): void
  /** Sends to every window. */
  broadcast<Args extends unknown[]>(channel: NoticeChannel<Args>, ...args: Args): void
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
  return {
    handle({name}, handler) {
      bridge.handle(name, (sender, ...args) =>
        observe(name, sender, async () => handler(sender, ...(args as never))),
      )
    },
    on({name}, listener) {
      bridge.on(name, (sender, ...args) => listener(sender, ...(args as never)))
    },
    send,
    broadcast(channel, ...args) {
      for (const window of windows.all()) send(window, channel, ...args)
    },
  }
}
