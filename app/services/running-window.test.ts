/*
 * Drives one running application through its development page, over a real folder on disk that the
 * test, the page and other programs write to. The tests share the application, the window and the
 * folder, and they build on each other in order: the restart test opens new/inner/x.md, which the
 * folder test leaves behind, and expects a tab for a.md from the setup. Whatever depends on late
 * answers or file events is polled through eventually.
 */
import {mkdir, mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {afterAll, beforeAll, expect, it} from "vitest"
import type {WindowTools} from "../../dev/window/main"
import {type FilePath, toFilePath} from "../../packages/core"
import {type RunningApplication, startApplication} from "../../testing/application"
import {eventually} from "../../testing/eventually"
import {otherProgram} from "../../testing/other-program"

const page = "dev/window/index.html"

/** What another program does in the notes folder. */
const other = (script: string) => otherProgram(notes, script)

/**
 * Filled by the setup. A restart replaces `application` and `window`, so the helpers below read
 * them anew at each call.
 */
let home: string
let notes: FilePath
let application: RunningApplication
let window: Page

/**
 * The home folder stays the same from call to call, so a second start finds what the first run
 * saved. No test may touch the page before its ready mark is there.
 */
async function start(...args: string[]) {
  application = await startApplication({args, home, environment: {FOLIVANT_APP_PAGE: page}})
  window = await application.page(page)
  await window.waitForSelector("body[data-ready]")
}

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-home-"))
  notes = toFilePath(join(home, "notes"))
  await mkdir(notes)
  await writeFile(join(notes, "a.md"), "Start\n")
  // The file is named only for this first start; after the restart its tab has to come from the
  // saved state.
  await start(join(notes, "a.md"))
})

afterAll(async () => {
  // There is no application when its start failed, and the folder must go even then.
  await application?.stop()
  await rm(home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
})

const onDisk = () => readFile(join(notes, "a.md"), "utf8")
const editor = () => window.locator("#text")
const status = () => window.locator("#status").textContent()
const press = (name: string) => window.getByRole("button", {name}).click()

/** The development page's global object. */
type DevelopmentPage = {folivant: WindowTools}
/**
 * The inner function runs inside the page: it sees the page's globals, but no variables of this
 * test.
 */
const paths = () => window.evaluate(() => (globalThis as unknown as DevelopmentPage).folivant.paths())

it("keeps every key while answers come late, get lost or are refused", async () => {
  await window.selectOption("#fate", "change at random")
  await editor().press("Control+End")
  // Numbered words make a lost, doubled or swapped key show up in the comparison.
  const typed = Array.from({length: 40}, (_, n) => `word${n} `).join("")
  // These are 270 keys, 5 ms apart, so typing takes more than a second; a timeout of 0 means no
  // limit.
  await editor().pressSequentially(typed, {delay: 5, timeout: 0})
  await window.selectOption("#fate", "arrive")
  // Save is pressed anew in each round, so a press that came too early is made up for by the next
  // one.
  await eventually(async () => {
    await press("Save")
    expect(await onDisk()).toBe(`Start\n${typed}`)
  })
})

it("shows a conflict with a change from outside, and lets the user choose", async () => {
  await editor().fill("mine")
  await writeFile(join(notes, "a.md"), "outside")
  await eventually(async () => expect(await status()).toContain("conflict"))
  await press("Save")
  // A plain save leaves the other program's text alone while the conflict stands; only the
  // explicit choice below replaces it.
  expect(await onDisk()).toBe("outside")
  await press("Overwrite the disk")
  await eventually(async () => expect(await onDisk()).toBe("mine"))

  await editor().fill("mine again")
  await writeFile(join(notes, "a.md"), "outside again")
  await eventually(async () => expect(await status()).toContain("conflict"))
  await press("Take the disk's text")
  await eventually(async () => expect(await editor().inputValue()).toBe("outside again"))
})

it("follows what shell commands do to the folder", async () => {
  // Compares whole paths and counts the matches: for two names, one match or three fail the round.
  const holds =
    (...names: string[]) =>
    async () =>
      expect((await paths()).filter(path => names.some(name => path === `${notes}/${name}`))).toHaveLength(
        names.length,
      )
  // Counts by prefix, so "old" covers the folder and all below it, and 0 means that the whole
  // branch is gone.
  const count = async (part: string) =>
    (await paths()).filter(path => path.startsWith(`${notes}/${part}`)).length

  await other(
    `fs.mkdirSync("old/inner", {recursive: true})
    for (const name of ["old/inner/x.md", "y.md"]) fs.writeFileSync(name, "text")`,
  )
  await eventually(holds("old/inner/x.md", "y.md"))
  await other(`fs.renameSync("old", "new"); fs.rmSync("y.md")`)
  await eventually(holds("new/inner/x.md"))
  await eventually(async () => expect([await count("old"), await count("y.md")]).toEqual([0, 0]))

  // The files are first made beside the notes folder, so that they reach it as one burst of 2000
  // through the copy.
  await other(
    `fs.mkdirSync("../many")
    for (let n = 0; n < 2000; n++) fs.writeFileSync("../many/" + n + ".md", "text")
    fs.cpSync("../many", "copy", {recursive: true})`,
  )
  await eventually(async () => expect(await count("copy/")).toBe(2000))
  // No path may be listed twice after the burst.
  expect(new Set(await paths()).size).toBe((await paths()).length)
  await other(`fs.rmSync("copy", {recursive: true})`)
  await eventually(async () => expect(await count("copy")).toBe(0))
})

it("comes back after a restart as it was left", async () => {
  await window.evaluate(async () => {
    const {tree, layout, preferences, language, app} = (globalThis as unknown as DevelopmentPage).folivant
    await tree.updateOpenedFiles(tree.treeManager!.findNode(`${tree.workDir}/new/inner/x.md` as FilePath)!)
    layout.updateLayout({initialLeftPx: 222})
    preferences.setMinimapWidth(200)
    language.setLocale("zh-CN")
    await app.saveSetting()
  })
  await application.stop(30_000)
  await start()
  const found = await window.evaluate(() => {
    const {tree, layout, preferences, t} = (globalThis as unknown as DevelopmentPage).folivant
    return {
      folder: tree.workDir,
      tabs: tree.opendFiles.map(tab => tab.name),
      active: tree.activeFile?.name,
      left: layout.mergedLayout.initialLeftPx,
      minimap: preferences.minimapWidth,
      save: t("ui.save"),
      language: document.documentElement.lang,
    }
  })
  // The tab of a.md comes first because it was opened at the setup; x.md was opened last and is
  // active. The translated label shows that the language is in use again, not just stored.
  expect(found).toEqual({
    folder: notes,
    tabs: ["a.md", "x.md"],
    active: "x.md",
    left: 222,
    minimap: 200,
    save: "保存",
    language: "zh-CN",
  })
})
