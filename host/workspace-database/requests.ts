/*
 * Answers the windows' requests for link graphs, outlines, folds and migration marks from one
 * SQLite file in the user data folder. Each handler that takes arguments checks them first and
 * then waits for the database, which is opened by the first request that gets so far and shared by
 * the later ones. A refused argument or a failed opening rejects that request.
 */
import {join} from "node:path"
import {isRecord} from "../../packages/core"
import * as graph from "../../packages/core/channels/graph"
import * as userState from "../../packages/core/channels/user-state"
import type {Ipc} from "../ipc"
import {WorkspaceDatabase} from "./workspace-database"

const isText = (value: unknown): value is string => typeof value === "string" && value !== ""

/**
 * As an assertion it also narrows types: after `check(isText(path) && ...)` the compiler takes
 * `path` for a string.
 */
function check(condition: boolean, message: string): asserts condition {
  if (!condition) throw new TypeError(message)
}

/**
 * Blank roots are refused, but a root is not trimmed: "/notes" and "/notes " both pass and stay
 * different workspaces.
 */
const isRoot = (root: unknown) => typeof root === "string" && root.trim() !== "" && root.length <= 32_768

const checkRoot = (root: unknown) => check(isRoot(root), "Invalid workspace root")

/**
 * Looks at the outer shape only. A link to a file that is no node is refused later, by the foreign
 * keys while saving.
 */
const checkIndex = (index: unknown) =>
  check(
    isRecord(index) &&
      index.schemaVersion === 1 &&
      isRoot(index.workspace) &&
      typeof index.generatedAt === "string" &&
      Array.isArray(index.nodes) &&
      Array.isArray(index.edges),
    "Invalid graph index",
  )

/** Keeps link graphs and the state of outlines and folds for the windows. */
export function registerWorkspaceDatabaseIpc({ipc, userData}: {ipc: Ipc; userData: string}) {
  const filePath = join(userData, "graph", "folivant-graph.sqlite3")
  let opening: Promise<WorkspaceDatabase> | undefined
  const openDatabase = () => {
    // The promise is kept, not the database, so requests that arrive during the opening wait for
    // the same one instead of opening the file twice.
    opening ??= WorkspaceDatabase.open(filePath).catch(error => {
      // A failed opening is forgotten, so the next request tries again; those already waiting get
      // the error.
      opening = undefined
      throw error
    })
    return opening
  }

  ipc.serve(graph, {
    async loadGraph(_, root) {
      checkRoot(root)
      return (await openDatabase()).load(root)
    },
    async saveGraph(_, index) {
      checkIndex(index)
      return (await openDatabase()).save(index)
    },
    // The path may name a file that isn't there yet: opening makes the folder, and the first
    // operation writes the file.
    graphDatabasePath: async () => (await openDatabase()).filePath,
  })

  ipc.serve(userState, {
    async loadOutline(_, root) {
      checkRoot(root)
      return (await openDatabase()).loadOutline(root)
    },
    async saveOutline(_, root, path, keys) {
      checkRoot(root)
      check(isText(path) && Array.isArray(keys), "Invalid outline state")
      return (await openDatabase()).saveOutline(root, path, keys)
    },
    async saveOutlineMany(_, root, states) {
      checkRoot(root)
      check(isRecord(states), "Invalid outline state map")
      return (await openDatabase()).saveOutlineMany(root, states)
    },

    async loadBlockFolds(_, root) {
      checkRoot(root)
      return (await openDatabase()).loadBlockFolds(root)
    },
    async saveBlockFolds(_, root, path, folds) {
      checkRoot(root)
      check(isText(path) && isRecord(folds), "Invalid block fold state")
      return (await openDatabase()).saveBlockFolds(root, path, folds)
    },
    async saveBlockFoldsMany(_, root, folds) {
      checkRoot(root)
      check(isRecord(folds), "Invalid block fold state map")
      return (await openDatabase()).saveBlockFoldsMany(root, folds)
    },
    // Unlike `saveBlockFoldsMany`, this also drops the entries of files that `folds` doesn't name.
    async replaceBlockFolds(_, root, folds) {
      checkRoot(root)
      check(isRecord(folds), "Invalid block fold state map")
      return (await openDatabase()).replaceBlockFolds(root, folds)
    },
    async removeBlockFolds(_, root, path) {
      check(isText(path), "Invalid block fold path")
      checkRoot(root)
      return (await openDatabase()).removeBlockFolds(root, path)
    },

    async hasMigration(_, root, key) {
      checkRoot(root)
      // A key that is no string raises no error here, unlike in `markMigration`.
      return (await openDatabase()).hasMigration(root, typeof key === "string" ? key : "")
    },
    async markMigration(_, root, key, sourceVersion) {
      checkRoot(root)
      check(isText(key), "Invalid migration key")
      const version = typeof sourceVersion === "string" ? sourceVersion : "legacy"
      return (await openDatabase()).markMigration(root, key, version)
    },
  })
}
