/*
 * Checks the association through the statuses it answers and the entry file that it writes below a
 * temporary home. The platform is handed to the constructor, so the Linux, macOS and unsupported
 * branches can run on another system. Each test gets a fresh home and stubbed variables, which
 * keeps the real user's programs folder out of it.
 */
import {mkdtemp, readFile, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {applicationsFolder, desktopEntryText} from "./desktop-entry"
import {FileAssociations} from "./file-associations"

let home: string
const app = (isPackaged = true) => ({isPackaged, programPath: "/opt/Folivant/folivant", folders: {home}})

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-association-"))
  // Blank counts as unset: applicationsFolder trims the value and falls back to .local/share below
  // the home.
  vi.stubEnv("XDG_DATA_HOME", "  ")
  vi.stubEnv("APPIMAGE", "")
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, {recursive: true})
})

const isWindows = process.platform === "win32"

it.skipIf(isWindows)("appears and disappears on Linux", async () => {
  const associations = new FileAssociations(app(), "linux")
  const status = (enabled: boolean) => ({supported: true, enabled, configurable: true, extensions: [".md"]})
  // A list without .md changes nothing, so the status is still false although true was asked for.
  expect(await associations.setFileAssociation([".markdown"], true)).toEqual(status(false))
  expect(await associations.setFileAssociation([".md"], true)).toEqual(status(true))
  const entry = await readFile(join(home, ".local/share/applications/folivant.desktop"), "utf8")
  expect(entry).toContain('\nExec="/opt/Folivant/folivant" %F\n')
  expect(await associations.setFileAssociation([".md"], false)).toEqual(status(false))
  // Removing an entry that is already gone is no error.
  expect(await associations.setFileAssociation([".md"], false)).toEqual(status(false))
})

it("is only told where it cannot be changed", async () => {
  const set = (isPackaged: boolean, platform: NodeJS.Platform) =>
    new FileAssociations(app(isPackaged), platform).setFileAssociation([".md"], true)
  const fixed = {configurable: false, extensions: [".md"]}
  // Without a package the constructor returns before it makes an association, so there is nothing
  // to enable.
  expect(await set(false, "linux")).toMatchObject({...fixed, supported: false, enabled: false})
  expect(await set(true, "darwin")).toMatchObject({...fixed, supported: true, enabled: true})
  expect(await set(true, "freebsd")).toMatchObject({...fixed, supported: false, enabled: false})
})

it.skipIf(isWindows)("names the program so that a desktop reads back the same path", () => {
  // Percent signs are doubled first, then backslash, quote, backtick and dollar each get a
  // backslash: 100% becomes 100%% and $x becomes \$x.
  expect(desktopEntryText(['/a b/100%/$x"`\\y'])).toContain('Exec="/a b/100%%/\\$x\\"\\`\\\\y" %F\n')
  expect(applicationsFolder("/home/me", {XDG_DATA_HOME: " /data "})).toBe("/data/applications")
})
