/*
 * Runs whenReleased against steps that fail a set number of times, to tell retried failures from
 * those passed on.
 */
import {expect, it} from "vitest"
import {whenReleased} from "."

/** Fails a few times before it answers. */
const failing = (code: string, times: number) => async () => {
  if (times-- > 0) throw Object.assign(new Error(code), {code})
  return "done"
}

it("waits on Windows for whoever has the file, and passes on every other failure at once", async () => {
  // Two failures cost real pauses of 20 and 50 ms; the third attempt answers.
  for (const code of ["EBUSY", "EPERM", "EACCES", "ENOTEMPTY"])
    expect(await whenReleased(failing(code, 2), "windows")).toBe("done")
  // A second attempt would answer "done", so the rejection proves there was none.
  await expect(whenReleased(failing("ENOENT", 1), "windows")).rejects.toThrow("ENOENT")
  await expect(whenReleased(failing("EACCES", 1), "linux")).rejects.toThrow("EACCES")
})
