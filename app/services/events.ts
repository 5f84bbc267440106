/** The events of a bus: the payload of each by its name. */
type Events = Record<string, unknown>

type Listener<Payload> = (payload: Payload) => unknown

interface Entry {
  listener: Listener<never>
  once: boolean
}

/** `emit` tells of all failures of its listeners in one error. */
class EventBusError extends Error {
  constructor(
    event: string,
    readonly causes: unknown[],
  ) {
    super(`EventBus.emit("${event}") had ${causes.length} handler error(s).`)
  }
}

/** Passes events between parts of the window that don't know each other. */
export class EventBus<Payloads extends Events = Events> {
  private readonly entries = new Map<keyof Payloads, Set<Entry>>()

  on<Name extends keyof Payloads>(event: Name, listener: Listener<Payloads[Name]>): () => void {
    return this.add(event, listener, false)
  }

  once<Name extends keyof Payloads>(event: Name, listener: Listener<Payloads[Name]>): () => void {
    return this.add(event, listener, true)
  }

  private add<Name extends keyof Payloads>(event: Name, listener: Listener<Payloads[Name]>, once: boolean) {
    const entries = this.entries.get(event) ?? new Set()
    this.entries.set(event, entries)
    entries.add({listener, once})
    return () => this.off(event, listener)
  }

  /** Removes a listener of an event (the earliest, if it was added twice), all of an event, or all. */
  off<Name extends keyof Payloads>(event?: Name, listener?: Listener<Payloads[Name]>) {
    if (event === undefined) return this.entries.clear()
    if (!listener) return void this.entries.delete(event)
    const entry = [...(this.entries.get(event) ?? [])].find(entry => entry.listener === listener)
    if (entry) this.remove(event, entry)
  }

  private remove(event: keyof Payloads, entry: Entry) {
    const entries = this.entries.get(event)
    entries?.delete(entry)
    if (!entries?.size) this.entries.delete(event)
  }

  /** The listeners to call now; those that hear the event once are removed. */
  private take<Name extends keyof Payloads>(event: Name): Listener<Payloads[Name]>[] {
    const entries = [...(this.entries.get(event) ?? [])]
    for (const entry of entries) if (entry.once) this.remove(event, entry)
    return entries.map(entry => entry.listener as Listener<Payloads[Name]>)
  }

  /** Calls every listener, then waits for those that answer later. */
  async emit<Name extends keyof Payloads>(event: Name, payload: Payloads[Name]): Promise<void> {
    const results = this.take(event).map(listener => {
      try {
        return listener(payload)
      } catch (error) {
        return Promise.reject(error)
      }
    })
    const settled = await Promise.allSettled(results)
    const causes = settled.flatMap(result => (result.status === "rejected" ? [result.reason] : []))
    if (causes.length) throw new EventBusError(String(event), causes)
  }

  /** Calls every listener and ignores what it answers or throws. */
  emitSync<Name extends keyof Payloads>(event: Name, payload: Payloads[Name]) {
    for (const listener of this.take(event)) {
      try {
        listener(payload)
      } catch {}
    }
  }

  count(event: keyof Payloads): number {
    return this.entries.get(event)?.size ?? 0
  }
}

export type AppEvents = {
  /** Another document is shown, or the same one in another editing mode. */
  "editing-file/change": {path: string}
  /** A plugin has drawn the picture of one of its files, which notes may show. */
  "diagram-preview/written": {path: string}
  /** The user picked a heading; `occurrence` counts earlier headings with the same label. */
  "markdown-outline-jump": {path: string; id: number}
}

/** The window's event bus. */
export const appEvents = new EventBus<AppEvents>()
