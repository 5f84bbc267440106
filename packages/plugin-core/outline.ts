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

/** Plugins needn't be checked by a compiler, and the window has no place to tell what is wrong with theirs. */
function assertNodes(nodes: readonly OutlineNode[]) {
  for (const {id, label, children} of nodes) {
    if (id === undefined || typeof label !== "string" || !Array.isArray(children))
      throw new Error("Each entry of an outline needs an id, a label and children")
    assertNodes(children)
  }
}

export function publishPluginOutline({filePath, nodes}: OutlineSnapshot) {
  assertNodes(nodes)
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

/** The file is closed: whoever shows it again publishes its outline anew. */
export const forgetPluginOutline = (path: string) => void registry.snapshots.delete(outlineKey(path))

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
