import {mkdir, mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it, onTestFinished, vi} from "vitest"
import {createFileApi} from "./fs/file-api"
import {readTree} from "./links/reader/read-tree"

/** Lists every entry as a link, as Windows does in the folder of a cloud drive. */
vi.mock("node:fs/promises", async importOriginal => {
  const fs = await importOriginal<typeof import("node:fs/promises")>()
  const asLink = {isFile: () => false, isDirectory: () => false, isSymbolicLink: () => true}
  const readdir = async (path: string, options?: {withFileTypes: true}) => {
    if (!options?.withFileTypes) return fs.readdir(path)
    return (await fs.readdir(path, options)).map(({name}) => ({name, ...asLink}))
  }
  return {...fs, readdir}
})

it("knows files and folders of a cloud drive for what they are", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-cloud-"))
  onTestFinished(() => rm(folder, {recursive: true}))
  await mkdir(join(folder, "sub"))
  await writeFile(join(folder, "sub", "note.md"), "")
  expect([...(await readTree(folder)).keys()]).toEqual(["sub/note.md"])
  const {readDir} = createFileApi({} as Parameters<typeof createFileApi>[0])
  const notes = {name: "sub", isFile: false, isDirectory: true, isSymbolicLink: false}
  expect(await readDir(folder)).toEqual([notes])
})
