/*
 * Runs the fold storage against real files in a test host, with the database channels answered by
 * stubs. Each open loads a new WorkspaceFolds from disk, so what a later one knows must have been
 * written by an earlier one. The order counts: nothing is on disk until a fold is set and saved.
 */
import {readFile, rename, writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {
  hasMigration,
  loadBlockFolds,
  replaceBlockFolds,
  saveBlockFolds,
} from "../../../../packages/core/channels/user-state"
import {startPageHost} from "../../../../testing/page-host"
import {WorkspaceFolds} from "./workspace-folds"

it("remembers folds under a file's new name, and writes nothing for notes without any", async () => {
  const host = startPageHost()
  Object.assign(globalThis, {desktopBridge: host.openPage()})
  host.answer(loadBlockFolds, () => ({}))
  host.answer(hasMigration, () => true)
  for (const channel of [saveBlockFolds, replaceBlockFolds]) host.answer(channel, () => {})
  const open = async (name: string, id: string) => {
    const folds = await new WorkspaceFolds(host.path("")).load()
    const file = await folds.resolveFileId(host.path(name), id)
    return {folds, folding: folds.foldingFor(file, host.path(name))}
  }
  // Writes at once instead of waiting for the timers of both files.
  const save = ({folds}: {folds: WorkspaceFolds}) => Promise.all([folds.registry.save(), folds.folds.save()])
  for (const name of ["a.md", "b.md"]) await writeFile(host.path(name), name)

  const before = await open("a.md", "1")
  await save(before)
  await expect(readFile(host.path(".folivant/file-registry.json"))).rejects.toThrow("ENOENT")

  before.folding.setCollapsed("heading", true)
  await save(before)
  // Drops the pending database write; the two files are already saved.
  before.folds.dispose()
  await rename(host.path("a.md"), host.path("c.md"))
  // The session id differs from the first one and the path is new, so the file is found by its
  // device and inode, its recorded path being gone.
  expect((await open("c.md", "2")).folding.isCollapsed("heading")).toBe(true)
  expect((await open("b.md", "3")).folding.isCollapsed("heading")).toBe(false)
})
