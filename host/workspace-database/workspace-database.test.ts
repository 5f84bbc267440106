/*
 * Runs `WorkspaceDatabase` against a real file in a temporary folder, new for each test. Results
 * are checked in three ways: through the same object, through a second one opened on the same
 * file, and by reading the file's bytes with a separate `sql.js`. The last two show what was
 * really stored, as the database itself works in memory. The small builders `node` and `index`
 * keep the graphs short enough to write as pairs of letters.
 */
import {mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import initSqlJs from "sql.js"
import {afterEach, beforeEach, expect, it} from "vitest"
import type {GraphIndex} from "../../packages/core/channels/graph"
import {WorkspaceDatabase} from "./workspace-database"

let folder: string
let database: WorkspaceDatabase
/**
 * A function, because `folder` gets its value only before each test.
 */
const file = () => join(folder, "graph", "folivant-graph.sqlite3")

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-database-"))
  // Makes the folder "graph" but not yet the file, which appears with the first operation.
  database = await WorkspaceDatabase.open(file())
})
afterEach(() => rm(folder, {recursive: true}))

/**
 * `links` is spread last and so replaces the empty lists. Saving ignores both lists; loading
 * builds them from the edges.
 */
const node = (path: string, links: {outgoing?: string[]; incoming?: string[]} = {}) => {
  const times = {size: 3, modifiedAt: "2026-01-01T00:00:00.000Z"}
  return {path, name: path, title: path[0]!, extension: "md", ...times, outgoing: [], incoming: [], ...links}
}
/**
 * Each edge is two letters: "ab" is the link from a.md to b.md. The nodes must cover every letter,
 * or the save fails, which some tests want.
 */
const index = (edges: string[], nodes = [node("a.md"), node("b.md")]): GraphIndex => ({
  schemaVersion: 1,
  workspace: "/notes",
  generatedAt: "2026-01-02T00:00:00.000Z",
  nodes,
  edges: edges.map(edge => ({source: `${edge[0]}.md`, target: `${edge[1]}.md`})),
})

/** What any other program reads in the file. */
async function stored(statement: string) {
  // Reads the file anew at each call, so nothing held in memory by `database` can make a check
  // pass.
  const database = new (await initSqlJs()).Database(await readFile(file()))
  const [result] = database.exec(statement)
  database.close()
  return result?.values ?? []
}

it("gives back a saved index, with the links of each file", async () => {
  expect(await database.load("/notes")).toBeNull()
  // "ab" is there twice and must be stored once; "bb" links a file to itself and must show up in
  // both of its lists.
  await database.save(index(["ab", "ab", "ba", "bb"]))
  database = await WorkspaceDatabase.open(file())
  expect(await database.load("/notes")).toEqual(
    index(
      ["ab", "ba", "bb"],
      [
        node("a.md", {outgoing: ["b.md"], incoming: ["b.md"]}),
        node("b.md", {outgoing: ["a.md", "b.md"], incoming: ["a.md", "b.md"]}),
      ],
    ),
  )
  expect(await database.load("/notes ")).toBeNull()
  // Still one row: asking for the unknown "/notes " did not record it as a workspace.
  expect(await stored("SELECT count(*) FROM graph_workspaces")).toEqual([[1]])
})

it("keeps the old index when a link leads to no file, also after earlier saves", async () => {
  await database.save(index(["ab"]))
  // A save in between matters: each export to the file leaves the connection with foreign keys
  // off, and they must be on again for the next line to fail.
  await database.saveOutline("/notes", "a.md", [])
  await expect(database.save(index(["ac"]))).rejects.toThrow("FOREIGN KEY")
  expect((await database.load("/notes"))?.edges).toEqual([{source: "a.md", target: "b.md"}])
  await database.save(index([], [node("b.md")]))
  // With a.md its link to b.md had to go too; otherwise the foreign key would have stopped the
  // deletion.
  expect(await stored("SELECT path FROM graph_files")).toEqual([["b.md"]])
})

it("takes over what has changed in an index", async () => {
  const names = ["a.md", "b.md", "c.md"]
  await database.save(
    index(
      ["ab", "bc"],
      names.map(name => node(name)),
    ),
  )
  // One case of each kind: a.md changes its size, b.md stays, c.md goes and takes "bc" along, d.md
  // arrives with "da".
  const next = index(["ab", "da"], [{...node("a.md"), size: 4}, node("b.md"), node("d.md")])
  await database.save(next)
  const {nodes, edges} = (await database.load("/notes"))!
  expect(nodes.map(({path, size}) => [path, size])).toEqual([
    ["a.md", 4],
    ["b.md", 3],
    ["d.md", 3],
  ])
  // Loaded links are sorted by source and target, which happens to be the order in `next`.
  expect(edges).toEqual(next.edges)
  // A link to a file that was there before is one to no file.
  await expect(database.save(index(["ab"], [node("a.md")]))).rejects.toThrow("FOREIGN KEY")
})

it("writes the file only when something has changed", async () => {
  await database.saveBlockFolds("/notes", "a.md", {x: 1})
  // With the file gone, an unwanted write would show, as it would bring the file back.
  await rm(file())
  await database.load("/notes")
  await database.loadOutline("/notes")
  await database.hasMigration("/notes", "folds")
  // The same folds as those stored, since an entry without members counts for nothing.
  await database.replaceBlockFolds("/notes", {"a.md": {x: 1}, "b.md": {}})
  await expect(readFile(file())).rejects.toThrow("ENOENT")
  await database.saveOutline("/notes", "a.md", [])
  // The first real change writes the whole database, so the folds from before the deletion are in
  // the file again.
  expect(await stored("SELECT file_path FROM block_fold_states")).toEqual([["a.md"]])
})

it("answers an empty index for a workspace that only has state", async () => {
  await database.saveOutline("/notes", "a.md", ["1"])
  // Saving state records the workspace, so the answer is an empty index where an unseen root gives
  // null.
  expect(await database.load("/notes")).toMatchObject({nodes: [], edges: [], workspace: "/notes"})
})

it("remembers what is expanded", async () => {
  for (const keys of [["1"], ["1", "2"], ["3"]]) await database.saveOutline("/notes", "a.md", keys)
  await database.saveOutlineMany("/notes", {"b.md": {expandedKeys: []}})
  // Three saves of a.md give revision 3, one save of b.md gives 1.
  expect(await stored("SELECT file_path, revision FROM outline_states ORDER BY 1")).toEqual([
    ["a.md", 3],
    ["b.md", 1],
  ])
  expect(await (await WorkspaceDatabase.open(file())).loadOutline("/notes")).toEqual({
    "a.md": {expandedKeys: ["3"]},
    "b.md": {expandedKeys: []},
  })
  expect(await database.loadOutline("/other")).toEqual({})
})

it("remembers folds until they are empty", async () => {
  await database.saveBlockFolds("/notes", "a.md", {x: 1})
  await database.saveBlockFoldsMany("/notes", {"a.md": {}, "b.md": {y: 2}})
  // An empty entry given among many is skipped, so a.md keeps its folds; given alone, two lines
  // below, it removes them.
  expect(await database.loadBlockFolds("/notes")).toEqual({"a.md": {x: 1}, "b.md": {y: 2}})
  await database.saveBlockFolds("/notes", "a.md", {})
  expect(await database.loadBlockFolds("/notes")).toEqual({"b.md": {y: 2}})
  await database.replaceBlockFolds("/notes", {"c.md": {z: 3}, "d.md": {}})
  // b.md was not named in the replacement and is gone; d.md was empty and never stored.
  expect(await database.loadBlockFolds("/notes")).toEqual({"c.md": {z: 3}})
  await database.removeBlockFolds("/notes", "c.md")
  expect(await database.loadBlockFolds("/notes")).toEqual({})
})

it("records migrations", async () => {
  expect(await database.hasMigration("/notes", "folds")).toBe(false)
  await database.markMigration("/notes", "folds", "legacy")
  expect(await database.hasMigration("/notes", "folds")).toBe(true)
  expect(await database.hasMigration("/other", "folds")).toBe(false)
})

it("starts anew, and keeps the file, when it is no database", async () => {
  // The folder exists because `beforeEach` has opened a database there.
  await writeFile(file(), "not a database, but long enough to be taken for one".repeat(100))
  database = await WorkspaceDatabase.open(file())
  await database.save(index(["ab"]))
  expect(await stored("SELECT count(*) FROM graph_files")).toEqual([[2]])
  // The original bytes are in the copy, while the file itself now holds the new database.
  expect(await readFile(`${file()}.unreadable`, "utf8")).toContain("not a database")
})
