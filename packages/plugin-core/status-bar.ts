/*
 * Keeps status items in one map shared across the page and tells subscribers that something
 * changed, but not what, so they read the whole list again. Items lie under plugin and id, and a
 * handle acts only while its own copy is the stored one.
 */
import {sharedSlot} from "./registry"

export interface StatusBarItem {
  pluginId: string
  id: string
  text?: string
  tooltip?: string
  /** Higher ones come first. */
  priority?: number
  /** Default: left. */
  alignment?: string
  onClick?(): void
}

const registry = sharedSlot("status-bar", () => ({
  items: new Map<string, StatusBarItem>(),
  listeners: new Set<() => void>(),
}))

const notify = () => {
  // Goes through a copy of the set, so a listener can subscribe or unsubscribe meanwhile without
  // changing this round.
  for (const listener of [...registry.listeners]) listener()
}

/** Shows an item, in place of one with the same plugin and id. A replaced item's handle does nothing more. */
export function createStatusBarItem(item: StatusBarItem) {
  if (!item.pluginId || !item.id) throw new Error("Status items require a pluginId and id")
  const key = `${item.pluginId}:${item.id}`
  // The copy gives each call an identity of its own, even when the same object is passed twice.
  const stored = {...item}
  registry.items.set(key, stored)
  notify()
  const isCurrent = () => registry.items.get(key) === stored
  return {
    update(patch: Partial<StatusBarItem>) {
      if (!isCurrent()) return
      Object.assign(stored, patch)
      notify()
    },
    dispose() {
      if (!isCurrent()) return
      registry.items.delete(key)
      notify()
    },
  }
}

export const getStatusBarItems = (): StatusBarItem[] => [...registry.items.values()]

export function subscribeStatusBarItems(listener: () => void): () => void {
  registry.listeners.add(listener)
  return () => {
    registry.listeners.delete(listener)
  }
}

export function clearPluginStatusBarItems(pluginId: string) {
  for (const [key, item] of registry.items) if (item.pluginId === pluginId) registry.items.delete(key)
  notify()
}
