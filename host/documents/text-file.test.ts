import {mkdtemp, open, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it} from "vitest"
import {ChunkedText} from "../../packages/core"
import {afterUse} from "../../testing/clean-up"
import {readFinishedText} from "./text-file"

it("reads a file that another program fills step by step only when it has finished", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-text-file-"))
  afterUse(() => rm(folder, {recursive: true, force: true}))
  const path = join(folder, "a.md")
  const file = await open(path, "w")
  const reading = readFinishedText(path, ChunkedText.of("old"))
  for (let line = 0; line < 2000; line++) await file.write("line\n")
  await file.close()
  expect((await reading).length).toBe(10_000)
})
