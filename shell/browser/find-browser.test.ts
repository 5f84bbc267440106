/*
 * Builds small scripts in a temporary folder that stands in for the whole `PATH`, then checks
 * which one `findBrowser` picks and what `snapFolder` says of it.
 */
import {mkdtemp, rm, symlink, writeFile} from "node:fs/promises"
import {homedir, tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {findBrowser, snapFolder} from "./find-browser.mjs"

let folder: string
const at = (name: string) => join(folder, name)
const program = (name: string, text = "") => writeFile(at(name), `#!/bin/sh\n${text}`, {mode: 0o755})

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "programs-"))
  vi.stubEnv("PATH", folder)
  vi.stubEnv("FOLIVANT_BROWSER", "")
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, {recursive: true})
})

it.runIf(process.platform === "linux")(
  "takes a browser from a snap last, and knows where it may write",
  async () => {
    // Both ways in which Ubuntu has its Chromium.
    await program("snap")
    // `isSnap` resolves this link to a file named "snap"; the script below is recognised by the
    // path in its text.
    await symlink("snap", at("chromium"))
    await program("chromium-browser", 'exec /snap/bin/chromium "$@"')
    // With nothing but snaps, the first in the order of names wins.
    expect(findBrowser()).toBe(at("chromium"))
    for (const name of ["chromium", "chromium-browser"])
      expect(snapFolder(at(name))).toBe(join(homedir(), "snap/chromium/common"))
    await program("google-chrome")
    // Later in that order, yet chosen because it isn't a snap.
    expect(findBrowser()).toBe(at("google-chrome"))
    expect(snapFolder(at("google-chrome"))).toBeUndefined()
  },
)
