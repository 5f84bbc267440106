import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {createDocuments, registerDocumentIpc} from "../host/documents"
import {registerFsIpc} from "../host/fs"
import {createIpc} from "../host/ipc"
import {type ArgumentsOf, type NoticeChannel, type RequestChannel, toFilePath} from "../packages/core"
import {decode, encode} from "../shell/bridge/codec"
import {createStandInShell, type StandInWindow} from "./stand-in-shell"

/** What becomes of a request: it takes a while, fails before the host sees it, or loses its answer. */
export type Interference = (channel: string, args: unknown[], ask: () => Promise<unknown>) => Promise<unknown>

/** What arrives of a message. */
const travel = (message: unknown[]) => decode(encode(message))

type Listener = (event: unknown, ...args: unknown[]) => void

/** The bridge of a page whose host runs in the same process. Messages are copied as on the way to a real page. */
export class PageBridge {
  interfere: Interference = (_channel, _args, ask) => ask()
  /** Milliseconds by which the host's next message comes late; messages may overtake one another. */
  lateness = () => 0
  /** Names of all requests so far. */
  readonly requests: string[] = []
  readonly listeners = new Map<string, Map<string, Listener>>()

  constructor(
    private readonly desktop: ReturnType<typeof createStandInShell>,
    readonly window: StandInWindow,
  ) {
    window.onMessage = (channel, ...args) => {
      const copies = travel(args)
      setTimeout(() => this.deliver(channel, ...copies), this.lateness())
    }
  }

  deliver(channel: string, ...args: unknown[]) {
    for (const listener of [...(this.listeners.get(channel)?.values() ?? [])]) listener({}, ...args)
  }

  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    this.requests.push(channel)
    const sent = travel(args)
    const ask = async () => {
      await sleep(0)
      return travel([await this.desktop.invoke(this.window, channel, ...sent)])[0]
    }
    return this.interfere(channel, sent, ask)
  }

  send(channel: string, ...args: unknown[]) {
    this.desktop.invoke(this.window, channel, ...travel(args)).catch(() => {})
  }

  on(channel: string, listener: Listener): string {
    const handle = crypto.randomUUID()
    if (!this.listeners.has(channel)) this.listeners.set(channel, new Map())
    this.listeners.get(channel)!.set(handle, listener)
    return handle
  }

  off(channel: string, handle: string) {
    this.listeners.get(channel)?.delete(handle)
  }

  getParam(name: string): string | null {
    return this.window.parameters[name] ?? null
  }

  getPathForFile(): string {
    throw new Error("There are no dropped files here")
  }

  countOf({name}: {name: string}): number {
    return this.requests.filter(request => request === name).length
  }
}

/** The host's documents and files, with the test as the page of one of its windows. */
export function startPageHost() {
  const desktop = createStandInShell()
  const {shell} = desktop
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  const documents = createDocuments({
    shell,
    ipc,
    bringUp: window => window.show(),
    beforeQuit: async () => {},
  })
  registerDocumentIpc({...documents, shell, ipc, onReady: () => {}})
  registerFsIpc({...documents, ipc, dialogs: shell.dialogs})

  const openPage = (parameters: Record<string, string> = {}) => {
    const window = desktop.createWindow()
    window.parameters = {"window-id": String(window.id), ...parameters}
    documents.protocol.guardWindowClose(window as never)
    return new PageBridge(desktop, window)
  }
  return {
    desktop,
    /** Plays a service that isn't here: answers one of its messages. */
    answer<Channel extends RequestChannel<unknown[], unknown> | NoticeChannel<unknown[]>>(
      {name}: Channel,
      run: (...args: ArgumentsOf<Channel>) => unknown,
    ) {
      shell.bridge.handle(name, (_sender, ...args) => run(...(args as ArgumentsOf<Channel>)))
    },
    ...documents,
    openPage,
    folder: desktop.userData,
    /** As the windows name it. */
    path: (name: string) => toFilePath(join(desktop.userData, name)),
  }
}
