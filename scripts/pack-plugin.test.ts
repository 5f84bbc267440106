/*
 * Writes small plugin sources into a new folder, packs them with packPlugin and looks at the files
 * that come out or at the error. Source and package lie in one folder that is made before each
 * test and removed after it, so no test meets what another has left.
 */
import {cp, mkdir, mkdtemp, readdir, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import {packPlugin} from "./pack-plugin.mjs"

/** Somewhere outside of the project. */
let home: string
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-packer-"))
})
afterEach(() => rm(home, {recursive: true}))

async function pack(manifest: object, files: Record<string, string>) {
  const source = join(home, "source")
  await mkdir(join(source, "files"), {recursive: true})
  // JSON.stringify drops undefined values, so {...named, name: undefined} gives a manifest without
  // any name.
  for (const [name, text] of Object.entries({"manifest.json": JSON.stringify(manifest), ...files}))
    await writeFile(join(source, name), text)
  return packPlugin(source, join(home, "package"))
}

const named = {id: "own", name: "Own", supportedExtensions: []}

it("packs what lies in any folder", async () => {
  // The relative path counts from the working folder, so the tests have to run in the project's
  // root.
  await cp("testing/sample-plugin", join(home, "sample-plugin"), {recursive: true})
  await packPlugin(join(home, "sample-plugin"), join(home, "package"))
  expect(await readdir(join(home, "package"))).toContain("plugin.js")
})

it("needs no script for a theme", async () => {
  const theme = {id: "own", mode: "dark", apiVersion: 1, stylesheet: "style.css", previewImage: "own.png"}
  await pack({...named, kind: "theme", theme}, {"files/style.css": "", "files/own.png": ""})
  expect(await readdir(join(home, "package"))).toContain("style.css")
})

it.each<[string, object, Record<string, string>]>([
  ["There is no plugin.ts", named, {}],
  ["plugin.ts has to export runtime", named, {"plugin.ts": "export const sidebar = {}"}],
  [
    "plugin.ts has to export settings",
    {...named, settingsEntry: "plugin.js"},
    {"plugin.ts": "export const runtime = {}"},
  ],
  ["Could not resolve './missing'", named, {"plugin.ts": 'import "./missing"'}],
  ['"name" has to be a text', {...named, name: undefined}, {"plugin.ts": "export const runtime = {}"}],
])("says what is wrong: %s", async (message, manifest, files) => {
  // A text given to toThrow need only be contained in the message, so more may stand around it.
  await expect(pack(manifest, files)).rejects.toThrow(message)
})
