import {baseName, extensionOf} from "../../../packages/core"
import type {GraphIndex, GraphNode} from "../../../packages/core/channels/graph"
import {type Signature, stateOf} from "./read-tree"

const {compare} = new Intl.Collator()

function nodeOf(path: string, signature: Signature): GraphNode {
  const {mtimeMs, size} = stateOf(signature)
  const name = baseName(path, "linux")
  // A dot in front hides a file, it doesn't begin an ending.
  const extension = extensionOf(name.slice(1))
  return {
    path,
    name,
    title: extension ? name.slice(0, -extension.length - 1) : name,
    extension,
    size,
    modifiedAt: new Date(mtimeMs).toISOString(),
    outgoing: [],
    incoming: [],
  }
}

/**
 * The files of a workspace as nodes, and an edge from each to every other one that it links to.
 * @param targetsOf the files that one links to, possibly several times or to itself
 */
export function linkGraph(
  workspace: string,
  files: ReadonlyMap<string, Signature>,
  targetsOf: (path: string) => string[],
): GraphIndex {
  const nodes = [...files].map(([path, signature]) => nodeOf(path, signature))
  nodes.sort((a, b) => compare(a.path, b.path))
  const byPath = new Map(nodes.map(node => [node.path, node]))
  const edges = nodes.flatMap(node => {
    const targets = [...new Set(targetsOf(node.path))].filter(path => path !== node.path && byPath.has(path))
    node.outgoing = targets.sort()
    // Nodes come in order, and so do their edges.
    for (const target of targets) byPath.get(target)!.incoming.push(node.path)
    return targets.toSorted(compare).map(target => ({source: node.path, target}))
  })
  for (const {incoming} of nodes) incoming.sort()
  return {schemaVersion: 1, workspace, generatedAt: new Date().toISOString(), nodes, edges}
}
