/*
 * Checks that a reader waits for a program that writes in steps, even when the file's times are an
 * hour off the local clock.
 */
import {mkdtemp, open, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it} from "vitest"
import {ChunkedText} from "../../packages/core"
import {afterUse} from "../../testing/clean-up"
import {readFinishedText} from "./text-file"

it.each([
  ["", 0],
  [", on a drive whose clock is behind", -3600],
  [", on a drive whose clock is ahead", 3600],
])("reads a file that another program fills step by step only when it has finished%s", async (_, seconds) => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-text-file-"))
  afterUse(() => rm(folder, {recursive: true, force: true}))
  const path = join(folder, "a.md")
  const file = await open(path, "w")
  // Each write stamps the file with the local time, so the shifted time has to be set again after
  // it.
  const setTime = () => {
    const time = Date.now() / 1000 + seconds
    return file.utimes(time, time)
  }
  await setTime()
  const reading = readFinishedText(path, ChunkedText.of("old"))
  for (let line = 0; line < 2000; line++) {
    await file.write("line\n")
    await setTime()
  }
  await file.close()
  // 2000 lines of 5 characters; fewer would mean that a half-written text was accepted.
  expect((await reading).length).toBe(10_000)
})
