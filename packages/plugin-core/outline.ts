import {outlineKey} from "../core"
import {sharedSlot} from "./registry"

export interface OutlineNode {
  id: string | number
  label: string
  /** The heading's number, possibly empty. */
  prefix?: string
  children: OutlineNode[]
}

export interface OutlineSnapshot {
  filePath: string
  nodes: OutlineNode[]
}

type Listener = (snapshot: OutlineSnapshot) => void
type Navigator = (target: OutlineNode["id"]) => void

const registry = sharedSlot("outline-registry", () => ({
  listeners: new Set<Listener>(),
  snapshots: new Map<string, OutlineSnapshot>(),
  navigators: new Map<string, Navigator>(),
}))

export function publishPluginOutline({filePath, nodes}: OutlineSnapshot) {
  const snapshot = {filePath: outlineKey(filePath), nodes}
  registry.snapshots.set(snapshot.filePath, snapshot)
  for (const listener of [...registry.listeners]) listener(snapshot)
}

export function subscribePluginOutline(listener: Listener): () => void {
  registry.listeners.add(listener)
  return () => {
    registry.listeners.delete(listener)
  }
}

export const getPluginOutline = (path: string): OutlineSnapshot | null =>
  registry.snapshots.get(outlineKey(path)) ?? null

export function registerPluginOutlineNavigator(path: string, navigate: Navigator): () => void {
  const key = outlineKey(path)
  registry.navigators.set(key, navigate)
  return () => {
    if (registry.navigators.get(key) === navigate) registry.navigators.delete(key)
  }
}

/** Goes to an outline entry, if something shows the file. */
export function navigatePluginOutline(path: string, target: OutlineNode["id"]) {
  registry.navigators.get(outlineKey(path))?.(target)
}
