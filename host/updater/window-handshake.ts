/*
 * Sends the windows one request under a fresh id and waits until all have answered, one reports an
 * error or 30 seconds pass. run holds the promise and enters its callbacks in a shared map; report
 * finds them there by id and settles the promise.
 */
import {randomUUID} from "node:crypto"
import * as updater from "../../packages/core/channels/updater"
import type {ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {failure} from "./texts"

const TIME_LIMIT = 30_000

/** Has the windows store what they keep beside their documents before an update is installed. */
export class WindowHandshake {
  private readonly pending = new Map<
    string,
    {waiting: Set<number>; resolve(): void; reject(error: Error): void}
  >()

  constructor(private readonly ipc: Ipc) {}

  async run(windows: ShellWindow[]) {
    if (!windows.length) return
    const id = randomUUID()
    let timer: NodeJS.Timeout | undefined
    try {
      await new Promise<void>((resolve, reject) => {
        timer = setTimeout(() => reject(failure("saveTimedOut")), TIME_LIMIT)
        // Entered before the first send, so that even the quickest answer finds its handshake.
        this.pending.set(id, {waiting: new Set(windows.map(window => window.id)), resolve, reject})
        for (const window of windows) this.ipc.send(window, updater.prepare, id)
      })
    } finally {
      clearTimeout(timer)
      this.pending.delete(id)
    }
  }

  /** A window's answer. */
  report(window: ShellWindow, id: string, error?: string) {
    const handshake = this.pending.get(id)
    // Late answers, unknown ids and a window's second answer end here.
    if (!handshake?.waiting.has(window.id)) return
    if (error) return handshake.reject(failure("saveFailed", String(error).slice(0, 500)))
    handshake.waiting.delete(window.id)
    if (!handshake.waiting.size) handshake.resolve()
  }
}
