/** The stored link graph of a workspace. */
import {request} from "../channel"

export interface GraphNode {
  /** Relative to the workspace, with "/" separators. */
  path: string
  name: string
  title: string
  extension: string
  /** In bytes. */
  size: number
  modifiedAt: string
  outgoing: string[]
  incoming: string[]
}

export interface GraphEdge {
  source: string
  target: string
}

export interface GraphIndex {
  schemaVersion: 1
  workspace: string
  generatedAt: string
  nodes: GraphNode[]
  edges: GraphEdge[]
}

export const loadGraph = request<[root: string], GraphIndex | null>("graph/load")
export const saveGraph = request<[index: GraphIndex], void>("graph/save")
export const graphDatabasePath = request<[], string>("graph/databasePath")
