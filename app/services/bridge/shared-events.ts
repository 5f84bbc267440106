import type {EventChannel} from "../../../packages/core"
import type {PageBridge} from "./page-bridge"
import {pageSlot} from "./page-slot"

type Listener = (event: unknown, ...payload: unknown[]) => void

interface SharedChannel {
  listeners: Set<Listener>
  handle: string
}

const registry = pageSlot(
  "folivant.desktop.shared-events.v1",
  () => new Map<PageBridge, Map<string, SharedChannel>>(),
)

function deliver(shared: SharedChannel, event: unknown, payload: unknown[]) {
  for (const listener of [...shared.listeners]) {
    if (!shared.listeners.has(listener)) continue
    try {
      listener(event, ...payload)
    } catch (error) {
      // Raised again outside: one failing listener must not keep the message from the others.
      setTimeout(() => {
        throw error
      })
    }
  }
}

/** Subscribes to a host message through one bridge listener for all subscribers of the page. */
export function subscribeSharedChannel<Args extends unknown[]>(
  bridge: PageBridge,
  channel: EventChannel<Args>,
  listener: (event: unknown, ...payload: NoInfer<Args>) => void,
): () => void {
  const {name} = channel
  const channels = registry.get(bridge) ?? new Map<string, SharedChannel>()
  registry.set(bridge, channels)
  let shared = channels.get(name)
  if (!shared) {
    const created: SharedChannel = {listeners: new Set(), handle: ""}
    created.handle = bridge.on(name, (event: unknown, ...payload: never[]) =>
      deliver(created, event, payload),
    )
    channels.set(name, created)
    shared = created
  }
  const own = shared
  // A function of its own, so that one listener may subscribe twice.
  const entry: Listener = (event, ...payload) => listener(event, ...(payload as Args))
  own.listeners.add(entry)
  return () => {
    if (!own.listeners.delete(entry) || own.listeners.size) return
    bridge.off(name, own.handle)
    channels.delete(name)
    if (!channels.size) registry.delete(bridge)
  }
}

/** Delivers a message to the page's own subscribers, as if the host had sent it. */
export function emitSharedEvent<Args extends unknown[]>(
  bridge: PageBridge,
  channel: EventChannel<Args>,
  ...payload: Args
) {
  const shared = registry.get(bridge)?.get(channel.name)
  if (shared) deliver(shared, undefined, payload)
}
