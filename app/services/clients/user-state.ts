import * as graph from "../../../packages/core/channels/graph"
import * as userState from "../../../packages/core/channels/user-state"
import {ask, getBridge, requester} from "../bridge"

export const graphIndexApi = {
  load: requester(graph.loadGraph),
  save: requester(graph.saveGraph),
  databasePath: requester(graph.graphDatabasePath),
}

/** What the user left open or folded. Every operation takes the workspace folder first. */
export const userStateApi = {
  loadOutline: requester(userState.loadOutline),
  saveOutline: requester(userState.saveOutline),
  saveOutlineMany: requester(userState.saveOutlineMany),
  loadBlockFolds: requester(userState.loadBlockFolds),
  saveBlockFolds: requester(userState.saveBlockFolds),
  saveBlockFoldsMany: requester(userState.saveBlockFoldsMany),
  replaceBlockFolds: requester(userState.replaceBlockFolds),
  removeBlockFolds: requester(userState.removeBlockFolds),
  hasMigration: requester(userState.hasMigration),
  markMigration: async (root: string, key: string, kind = "legacy") =>
    ask(getBridge(), userState.markMigration, root, key, kind),
}
