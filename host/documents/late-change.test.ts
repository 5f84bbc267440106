import {mkdtemp, readFile, rename, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {beforeEach, expect, it, vi} from "vitest"
import {writeExistingDocument} from "./safe-write"

let atLast = async () => {}
vi.mock(import("../replace-file"), async original => {
  const real = await original()
  return {
    ...real,
    replaceFile: (path, temporary, write, options = {}) => {
      const confirm = async () => {
        await atLast()
        await options.confirm?.()
      }
      return real.replaceFile(path, temporary, write, {...options, confirm})
    },
  }
})

/** The file is away while its new text is read back. */
let isMoved = false
vi.mock(import("./text-file"), async original => {
  const real = await original()
  return {
    ...real,
    fileHolds: async (path, text) => {
      if (!isMoved) return real.fileHolds(path, text)
      await rename(path, `${path}.away`)
      return real.fileHolds(path, text).finally(() => rename(`${path}.away`, path))
    },
  }
})

let folder: string
let path: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-write-"))
  path = join(folder, "a.md")
  await writeFile(path, "old")
  atLast = async () => {}
  isMoved = false
})

it("never replaces what another program writes in the last moment", async () => {
  const theirs = join(folder, "theirs")
  atLast = async () => {
    await writeFile(theirs, "theirs")
    await rename(theirs, path)
  }
  await expect(writeExistingDocument(path, "mine", "old")).rejects.toMatchObject({code: "ECONFLICT"})
  expect(await readFile(path, "utf8")).toBe("theirs")
})

it("has done its work when another program moves the file away and back at once", async () => {
  isMoved = true
  await writeExistingDocument(path, "mine", "old")
  expect(await readFile(path, "utf8")).toBe("mine")
})
