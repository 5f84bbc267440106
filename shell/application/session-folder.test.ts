/*
 * Checks which folder openSessionFolder picks, against real folders on disk. Each test works in a
 * temporary folder of its own, and the runtime folder is redirected into it, so one removal clears
 * both. The cases go from a usable data folder, through one that can't be made, to one that is
 * read-only, and end with a fallback that can't be written either.
 */
import {chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync} from "node:fs"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {openSessionFolder} from "./session-folder"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "session-"))
  vi.stubEnv("XDG_RUNTIME_DIR", join(folder, "runtime"))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, {recursive: true, force: true})
})

it("is that of the user's data, which is made for it", () => {
  const data = join(folder, "settings", "data")
  expect(openSessionFolder(data)).toBe(data)
  expect(statSync(data).isDirectory()).toBe(true)
})

it("is another one where the user's data can have no folder", () => {
  const settings = join(folder, "settings")
  // A file as the parent makes creating the folder fail for root as well, so this case needs no
  // condition.
  writeFileSync(settings, "a file where a folder should be")
  expect(openSessionFolder(join(settings, "data")).startsWith(join(folder, "runtime"))).toBe(true)
})

/** Root may write anywhere. */
const isBarred = process.platform !== "win32" && process.getuid?.() !== 0
it.runIf(isBarred)("is another one, the same for every start, where the user's data may only be read", () => {
  const data = join(folder, "data")
  mkdirSync(data, 0o555)
  const session = openSessionFolder(data)
  expect(session.startsWith(join(folder, "runtime"))).toBe(true)
  // The lock left here shows that a fallback already in use is accepted again.
  writeFileSync(join(session, "lock"), "")
  expect(openSessionFolder(data)).toBe(session)
  expect(statSync(session).mode & 0o777).toBe(0o700)
  chmodSync(session, 0o500)
  expect(() => openSessionFolder(data)).toThrow("No permission to write")
  // Removing the lock inside needs write permission on its folder, so the cleanup depends on this.
  chmodSync(session, 0o700)
})
