/*
 * Answers the windows' requests for link graphs, outline states, block folds and migration marks
 * from one SQLite database. A handler tests its arguments first, then awaits the shared database
 * and passes them on, so a request that fails the test rejects with a TypeError and doesn't open
 * the database. The first request that gets further opens it, and later ones use the same
 * instance.
 */
import {join} from "node:path"
import * as graph from "../../packages/core/channels/graph"
import type {Host} from "../host"
import {GraphDatabase} from "./graph-database"

/**
 * typeof gives "object" for null and for arrays too, so both are ruled out by hand. An empty
 * object passes.
 */
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

const isText = (value: unknown): value is string => typeof value === "string" && value !== ""

function check(condition: boolean, message: string): asserts condition {
  if (!condition) throw new TypeError(message)
}

/**
 * Blank text such as "  " fails, as does text longer than 32,768 UTF-16 units. The root is passed
 * on as it came, not trimmed.
 */
const isRoot = (root: unknown) => typeof root === "string" && root.trim() !== "" && root.length <= 32_768

const checkRoot = (root: unknown) => check(isRoot(root), "Invalid workspace root")

/**
 * Tests the outer shape: the entries of nodes and edges go on to the database unexamined, and
 * empty arrays pass.
 */
const checkIndex = (index: unknown) =>
  check(
    isObject(index) &&
      index.schemaVersion === 1 &&
      isRoot(index.workspace) &&
      typeof index.generatedAt === "string" &&
      Array.isArray(index.nodes) &&
      Array.isArray(index.edges),
    "Invalid graph index",
  )

/** Keeps link graphs and the state of outlines and folds for the windows. */
export function registerGraphIpc({ipc, shell}: Pick<Host, "ipc" | "shell">) {
  const filePath = join(shell.app.folders.userData, "graph", "folivant-graph.sqlite3")
  let opening: Promise<GraphDatabase> | undefined
  const graphDatabase = () => {
    // The promise is stored before anything is awaited, so two requests that arrive together share
    // one opening. When opening fails, those waiting get the error, and clearing the variable lets
    // the next request try again instead of meeting the old failure forever.
    opening ??= GraphDatabase.open(filePath).catch(error => {
      opening = undefined
      throw error
    })
    return opening
  }

  ipc.handle(graph.loadGraph, async (_, root) => {
    checkRoot(root)
    return (await graphDatabase()).load(root)
  })
  ipc.handle(graph.saveGraph, async (_, index) => {
    checkIndex(index)
    return (await graphDatabase()).save(index)
  })
  ipc.handle(graph.graphDatabasePath, async () => (await graphDatabase()).filePath)

  ipc.handle(graph.loadOutline, async (_, root) => {
    checkRoot(root)
    return (await graphDatabase()).loadOutline(root)
  })
  ipc.handle(graph.saveOutline, async (_, root, path, keys) => {
    checkRoot(root)
    check(isText(path) && Array.isArray(keys), "Invalid outline state")
    return (await graphDatabase()).saveOutline(root, path, keys)
  })
  ipc.handle(graph.saveOutlineMany, async (_, root, states) => {
    checkRoot(root)
    check(isObject(states), "Invalid outline state map")
    return (await graphDatabase()).saveOutlineMany(root, states)
  })

  ipc.handle(graph.loadBlockFolds, async (_, root) => {
    checkRoot(root)
    return (await graphDatabase()).loadBlockFolds(root)
  })
  ipc.handle(graph.saveBlockFolds, async (_, root, path, folds) => {
    checkRoot(root)
    check(isText(path) && isObject(folds), "Invalid block fold state")
    return (await graphDatabase()).saveBlockFolds(root, path, folds)
  })
  ipc.handle(graph.saveBlockFoldsMany, async (_, root, folds) => {
    checkRoot(root)
    check(isObject(folds), "Invalid block fold state map")
    return (await graphDatabase()).saveBlockFoldsMany(root, folds)
  })
  ipc.handle(graph.replaceBlockFolds, async (_, root, folds) => {
    checkRoot(root)
    check(isObject(folds), "Invalid block fold state map")
    return (await graphDatabase()).replaceBlockFolds(root, folds)
  })
  ipc.handle(graph.removeBlockFolds, async (_, root, path) => {
    check(isText(path), "Invalid block fold path")
    checkRoot(root)
    return (await graphDatabase()).removeBlockFolds(root, path)
  })

  // A key that is no string doesn't reject here, as it does when marking a migration: it is looked
  // up as empty text.
  ipc.handle(graph.hasMigration, async (_, root, key) => {
    checkRoot(root)
    return (await graphDatabase()).hasMigration(root, typeof key === "string" ? key : "")
  })
  ipc.handle(graph.markMigration, async (_, root, key, sourceVersion) => {
    checkRoot(root)
    check(isText(key), "Invalid migration key")
    // A missing version doesn't fail the request but is recorded as "legacy".
    const version = typeof sourceVersion === "string" ? sourceVersion : "legacy"
    return (await graphDatabase()).markMigration(root, key, version)
  })
}
