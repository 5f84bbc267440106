/*
 * Checks on real files that open documents follow what happens on disk: writes, replacements,
 * deletions, moved folders and changed links. A last test counts the system's watches, to show
 * that documents in one folder share one and that closing them gives it back. Two window numbers
 * stand for two windows that hold documents at once.
 */
import {mkdir, mkdtemp, readdir, readFile, rename, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import {eventually} from "../../testing/eventually"
import {DocumentService} from "./service"
import {WriteCoordinator} from "./write-coordinator"

const [one, two] = [1, 2]

let folder: string
let service: DocumentService

const at = (...names: string[]) => join(folder, ...names)

/** Waits until the documents with these ids hold the text, or have the state. */
const settled = (expected: {content?: string; resourceState?: string}, ...ids: string[]) =>
  eventually(() => {
    // Only the properties named in `expected` are compared.
    for (const {documentId, content, resourceState} of service.list())
      if (ids.includes(documentId)) expect({content, resourceState}).toMatchObject(expected)
  })

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-followed-"))
  await mkdir(at("outer", "notes"), {recursive: true})
  await writeFile(at("outer", "notes", "a.md"), "old")
  service = new DocumentService(new WriteCoordinator())
  // Comes before any document is opened, as watches are set up when the sessions report a change.
  service.followFiles()
})
afterEach(() => rm(folder, {recursive: true, force: true}))

it("follows a file that is written, replaced, deleted and made again", async () => {
  const path = at("outer", "notes", "a.md")
  const {documentId} = await service.open(path, one)
  const other = await service.open(path, two)
  const both = [documentId, other.documentId]
  await writeFile(path, "written")
  await settled({content: "written"}, ...both)
  // The renamed file is another one at the same path, unlike the write before, which kept the
  // file.
  await writeFile(at("new.md"), "replaced")
  await rename(at("new.md"), path)
  await settled({content: "replaced"}, ...both)
  await rm(path)
  // A missing document keeps its last text.
  await settled({content: "replaced", resourceState: "missing"}, ...both)
  await writeFile(path, "made again")
  await settled({content: "made again", resourceState: "present"}, ...both)
})

it("follows a file whose folders are moved, replaced or linked elsewhere", async () => {
  // The type matters on Windows only, where a junction needs no special rights.
  await symlink(at("outer"), at("link"), "junction")
  const direct = await service.open(at("outer", "notes", "a.md"), one)
  const linked = await service.open(at("link", "notes", "a.md"), two)
  const both = [direct.documentId, linked.documentId]

  // The watch lies on the inner folder and hears nothing when the one around it moves, so the
  // regular look at the files has to find this.
  await rename(at("outer"), at("aside"))
  await settled({content: "old", resourceState: "missing"}, ...both)
  await mkdir(at("outer", "notes"), {recursive: true})
  await writeFile(at("outer", "notes", "a.md"), "another")
  await settled({content: "another", resourceState: "present"}, ...both)
  // Now the folder newly made at the path must be followed, not the one that was moved aside.
  await writeFile(at("outer", "notes", "a.md"), "and on")
  await settled({content: "and on"}, ...both)

  await rm(at("link"))
  // The folder set aside still holds "old", so only the document opened through the link changes.
  await symlink(at("aside"), at("link"), "junction")
  await settled({content: "old"}, linked.documentId)
  await settled({content: "and on"}, direct.documentId)
})

/** What this process watches, as Linux counts it. */
async function countWatches() {
  const files = await readdir("/proc/self/fdinfo")
  // A descriptor may be closed between the listing and the reading, such as the one used for the
  // listing.
  const texts = await Promise.all(
    files.map(file => readFile(`/proc/self/fdinfo/${file}`, "utf8").catch(() => "")),
  )
  // One more than the number of watches, which cancels out because only differences are compared.
  return texts.join("").split("inotify wd:").length
}

it.runIf(process.platform === "linux")(
  "needs one watch for each folder, and none for closed documents",
  async () => {
    const before = await countWatches()
    const ids: string[] = []
    for (let index = 0; index < 20; index++) {
      await writeFile(at("outer", `${index}.md`), "")
      ids.push((await service.open(at("outer", `${index}.md`), one)).documentId)
    }
    const inner = await service.open(at("outer", "notes", "a.md"), two)
    // The 20 files in "outer" share one watch, and "notes" needs the second.
    expect(await countWatches()).toBe(before + 2)
    for (const id of ids) await service.release(id, one)
    // Only the folder of the document in window two is still watched.
    expect(await countWatches()).toBe(before + 1)
    // Drops the window's last document without a `release` of its own.
    service.disconnect(two)
    expect(inner.content).toBe("old")
    expect(await countWatches()).toBe(before)
  },
)
