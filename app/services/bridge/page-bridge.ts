import type {EventChannel, NoticeChannel, RequestChannel} from "../../../packages/core"

/** The only road from a page to the host. Every page finds it as `desktopBridge` before its first script. */
export interface PageBridge {
  /** Answered once; rejects with the host's own message. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Returns the handle that `off` takes. The listener's first argument is an event to be ignored. */
  on(channel: string, listener: (event: unknown, ...args: never[]) => void): string
  off(channel: string, handle: string): void
  getParam(name: string): string | null
  getPathForFile(file: File): string
  spellcheck: {
    isMisspelled(word: string): boolean
    addToWhitelist(word: string): Promise<unknown>
    replaceWhitelist(words: string[]): Promise<unknown>
  }
}

/** The global object of a page, as far as its bridge is concerned. */
export interface BridgePage {
  desktopBridge?: PageBridge
}

/** Clients ask for the bridge at every call, so that their modules load in a page without one. */
export type BridgeGetter = () => PageBridge

export function getBridge(page: BridgePage = globalThis as BridgePage): PageBridge {
  if (!page.desktopBridge) throw new Error("Desktop bridge is not available")
  return page.desktopBridge
}

/** Sends a request and answers the host's answer. */
export async function ask<Args extends unknown[], Result>(
  bridge: PageBridge,
  channel: RequestChannel<Args, Result>,
  ...args: Args
): Promise<Result> {
  return (await bridge.invoke(channel.name, ...args)) as Result
}

/** Sends a one-way message. */
export function tell<Args extends unknown[]>(
  bridge: PageBridge,
  channel: NoticeChannel<Args>,
  ...args: Args
) {
  bridge.send(channel.name, ...args)
}

/** Hears the host's one-way messages; returns the function that ends it. */
export function hear<Args extends unknown[]>(
  bridge: PageBridge,
  channel: EventChannel<Args>,
  listener: (...args: Args) => void,
): () => void {
  const handle = bridge.on(channel.name, (_event: unknown, ...args: never[]) =>
    listener(...(args as unknown as Args)),
  )
  return () => bridge.off(channel.name, handle)
}

/** Makes the client function of a request. */
export const requester =
  <Args extends unknown[], Result>(channel: RequestChannel<Args, Result>, bridge: BridgeGetter = getBridge) =>
  async (...args: Args): Promise<Result> =>
    ask(bridge(), channel, ...args)

/** Makes the client function of a one-way message. */
export const sender =
  <Args extends unknown[]>(channel: NoticeChannel<Args>) =>
  (...args: Args) =>
    tell(getBridge(), channel, ...args)

/** Makes the client function that subscribes to a message of the host. */
export const subscriber =
  <Args extends unknown[]>(channel: EventChannel<Args>) =>
  (listener: (...args: Args) => void) =>
    hear(getBridge(), channel, listener)
