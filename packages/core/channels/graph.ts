/** The stored link graph of a workspace, and what the user left open or folded in its files. */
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

/** Expanded outline entries by file path. */
export type OutlineStates = Record<string, {expandedKeys: string[]}>
/** Folded blocks of one file; the window defines what stands in it. */
export type BlockFolds = Record<string, unknown>

export const graphChannels = {
  load: request<[root: string], GraphIndex | null>("graph/load"),
  save: request<[index: GraphIndex], void>("graph/save"),
  databasePath: request<[], string>("graph/database-path"),
}

export const userStateChannels = {
  loadOutline: request<[root: string], OutlineStates>("user-state/load-outline"),
  saveOutline: request<[root: string, path: string, expandedKeys: string[]], void>("user-state/save-outline"),
  saveOutlineMany: request<[root: string, states: OutlineStates], void>("user-state/save-outline-many"),
  loadBlockFolds: request<[root: string], Record<string, BlockFolds>>("user-state/load-block-folds"),
  /** Folds without members remove the file's entry. */
  saveBlockFolds: request<[root: string, path: string, folds: BlockFolds], void>(
    "user-state/save-block-folds",
  ),
  /** Entries without members are skipped. */
  saveBlockFoldsMany: request<[root: string, folds: Record<string, BlockFolds>], void>(
    "user-state/save-block-folds-many",
  ),
  replaceBlockFolds: request<[root: string, folds: Record<string, BlockFolds>], void>(
    "user-state/replace-block-folds",
  ),
  removeBlockFolds: request<[root: string, path: string], void>("user-state/remove-block-folds"),
  hasMigration: request<[root: string, key: string], boolean>("user-state/has-migration"),
  markMigration: request<[root: string, key: string, sourceVersion?: string], void>(
    "user-state/mark-migration",
  ),
}
