/** What the user left open or folded in the files of a workspace. */
import {request} from "../channel"

/** Expanded outline entries by file path. */
export type OutlineStates = Record<string, {expandedKeys: string[]}>
/** Folded blocks of one file; the window defines what stands in it. */
export type BlockFolds = Record<string, unknown>

export const loadOutline = request<[root: string], OutlineStates>("state/loadOutline")
export const saveOutline = request<[root: string, path: string, expandedKeys: string[]], void>(
  "state/saveOutline",
)
export const saveOutlineMany = request<[root: string, states: OutlineStates], void>("state/saveOutlineMany")

export const loadBlockFolds = request<[root: string], Record<string, BlockFolds>>("state/loadBlockFolds")
/** Folds without members remove the file's entry. */
export const saveBlockFolds = request<[root: string, path: string, folds: BlockFolds], void>(
  "state/saveBlockFolds",
)
/** Entries without members are skipped. */
export const saveBlockFoldsMany = request<[root: string, folds: Record<string, BlockFolds>], void>(
  "state/saveBlockFoldsMany",
)
export const replaceBlockFolds = request<[root: string, folds: Record<string, BlockFolds>], void>(
  "state/replaceBlockFolds",
)
export const removeBlockFolds = request<[root: string, path: string], void>("state/removeBlockFolds")

export const hasMigration = request<[root: string, key: string], boolean>("state/hasMigration")
export const markMigration = request<[root: string, key: string, sourceVersion?: string], void>(
  "state/markMigration",
)
