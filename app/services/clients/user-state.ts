import * as graph from "../../../packages/core/channels/graph"
import {ask, getBridge, requester} from "../bridge"

export const graphIndexApi = {
  load: requester(graph.loadGraph),
  save: requester(graph.saveGraph),
  databasePath: requester(graph.graphDatabasePath),
}

/** What the user left open or folded. Every operation takes the workspace folder first. */
export const userStateApi = {
  loadOutline: requester(graph.loadOutline),
  saveOutline: requester(graph.saveOutline),
  saveOutlineMany: requester(graph.saveOutlineMany),
  loadBlockFolds: requester(graph.loadBlockFolds),
  saveBlockFolds: requester(graph.saveBlockFolds),
  saveBlockFoldsMany: requester(graph.saveBlockFoldsMany),
  replaceBlockFolds: requester(graph.replaceBlockFolds),
  removeBlockFolds: requester(graph.removeBlockFolds),
  hasMigration: requester(graph.hasMigration),
  markMigration: async (root: string, key: string, kind = "legacy") =>
    ask(getBridge(), graph.markMigration, root, key, kind),
}
