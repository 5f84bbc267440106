/*
 * Checks that a path typed in other letters comes back in those of the disk, using a real folder
 * tree with an umlaut and a link.
 */
import {mkdir, mkdtemp, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import {inDiskLetters} from "./file-path"

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-letters-"))
  await mkdir(join(folder, "Über Uns/Notes"), {recursive: true})
  await writeFile(join(folder, "Über Uns/Notes/Plan.md"), "")
  // The type matters on Windows alone, where a junction needs no special rights.
  await symlink(join(folder, "Über Uns"), join(folder, "Link"), "junction")
})
afterEach(() => rm(folder, {recursive: true}))

// The second case keeps Link rather than its target; in the third, the parts that don't exist stay
// as typed.
it.each([
  ["über uns/NOTES/plan.md", "Über Uns/Notes/Plan.md"],
  ["link/notes/plan.MD", "Link/Notes/Plan.md"],
  ["über uns/new/Draft.md", "Über Uns/new/Draft.md"],
])("knows %s as %s", async (typed, path) =>
  expect(await inDiskLetters(join(folder, typed))).toBe(join(folder, path)),
)
