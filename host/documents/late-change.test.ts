import {mkdtemp, readFile, rename, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it, vi} from "vitest"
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

it("never replaces what another program writes in the last moment", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-write-"))
  const [path, theirs] = [join(folder, "a.md"), join(folder, "theirs")]
  await writeFile(path, "old")
  atLast = async () => {
    await writeFile(theirs, "theirs")
    await rename(theirs, path)
  }
  await expect(writeExistingDocument(path, "mine", "old")).rejects.toMatchObject({code: "ECONFLICT"})
  expect(await readFile(path, "utf8")).toBe("theirs")
})
