import type {GraphEdge, GraphIndex, GraphNode} from "../../../packages/core/channels/graph"

interface GraphPart {
  nodes: GraphNode[]
  edges: GraphEdge[]
}

/** Tells whether two graphs have the same files and links; when a file was only saved, they have. */
export const structureOf = ({nodes, edges}: GraphPart) =>
  [...nodes.map(({path}) => path), ...edges.map(({source, target}) => `${source}\0${target}`)].join("\n")

/**
 * The whole graph, or a file with what is linked to it.
 * @param focus undefined for the whole graph; empty for nothing
 */
export function partInView({nodes, edges}: GraphIndex, focus?: string): GraphPart {
  if (focus === undefined) return {nodes, edges}
  const near = edges.filter(({source, target}) => focus && (source === focus || target === focus))
  const paths = new Set([focus, ...near.flatMap(({source, target}) => [source, target])])
  return {nodes: nodes.filter(({path}) => paths.has(path)), edges: near}
}

/** Answers whether a file fits the filter text; an empty one fits all. */
export function nodeFilter(text: string) {
  const wanted = text.trim().toLocaleLowerCase()
  return ({title, path}: GraphNode) =>
    !wanted || [title, path].some(name => name.toLocaleLowerCase().includes(wanted))
}

/** What fits the filter, with the files that it is linked to. */
export function filteredPart({nodes, edges}: GraphPart, filter: string): GraphPart {
  if (!filter.trim()) return {nodes, edges}
  const shown = new Set(nodes.filter(nodeFilter(filter)).map(({path}) => path))
  for (const {source, target} of edges) {
    if (shown.has(source)) shown.add(target)
    if (shown.has(target)) shown.add(source)
  }
  return {
    nodes: nodes.filter(({path}) => shown.has(path)),
    edges: edges.filter(({source, target}) => shown.has(source) && shown.has(target)),
  }
}
