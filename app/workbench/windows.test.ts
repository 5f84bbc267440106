/*
 * Tests what goes beyond a single window: a file reached by two paths, and windows coming back
 * after a restart. The first test opens a note through a link and again by its real path, then
 * carries one draft through a cancelled close, a rename and a save. The others open two windows on
 * folders of one file each, and tell the windows apart by that file.
 */
import {mkdir, readdir, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {describe, expect, it} from "vitest"
import {spawnApplication} from "../../testing/application"
import {startWorkbench, type Workbench} from "../../testing/workbench"

it("knows a note by every path that leads to it", async () => {
  // Without autosave the draft stays unsaved, so closing its tab has to ask.
  const workbench = await startWorkbench({
    isLinked: true,
    files: {"a.md": "alpha"},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page, home} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" one")
  // The desktop opens the same file by its real path.
  const second = await spawnApplication({home, args: [join(home, "notes/a.md"), join(home, "notes/b.md")]})
  // The second process is expected to end by itself, leaving its files to the first one.
  await workbench.application.until(() => second.process.exitCode !== null)
  // The unsaved " one" is in this tab; a second tab for the real path would hold another text of
  // the same file.
  expect(await page.locator(".tab").count()).toBe(1)
  await workbench.goToEnd()
  await page.keyboard.type(" two")

  await page.click(".tab.active .tab-close")
  const question = page.getByRole("dialog", {name: "Unsaved changes"})
  await question.getByText("linked-notes/a.md").waitFor()
  await question.getByRole("button", {name: "Cancel"}).click()

  await page.click('.file-tree-row[data-file-path$="/a.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  await workbench.application.answerDialog("Save")
  await page.waitForSelector('.tab.active[data-tab-path$="/linked-notes/b.md"]')
  await workbench.goToEnd()
  await page.keyboard.type(" three")
  await page.keyboard.press("Control+s")
  // All three pieces typed before and after the rename must be there.
  await workbench.holds("b.md", "alpha one two three")
  expect(await readdir(workbench.notes)).toEqual([".folivant", "b.md"])
})

describe("of two windows, each on its own folder", () => {
  // `innerText` fails on more than one match, so this also demands a single row in each window.
  const fileOf = (page: Page) => page.locator(".file-tree-row").innerText()
  // Sorted, because the order of the windows is not what is tested.
  const files = async ({windows}: Workbench) => (await Promise.all(windows().map(fileOf))).sort()

  async function startTwo() {
    const workbench = await startWorkbench({files: {"a.md": "a"}})
    const other = join(workbench.home, "other")
    await mkdir(other)
    await writeFile(join(other, "b.md"), "b")
    return {workbench, second: await workbench.openWindow(other)}
  }

  it("brings both back that were open at the end", async () => {
    const {workbench} = await startTwo()
    await workbench.quit()
    await workbench.start()
    await workbench.application.until(() => workbench.windows().length === 2)
    expect(await files(workbench)).toEqual(["a.md", "b.md"])
  })

  it("brings back the one that was closed last", async () => {
    const {workbench, second} = await startTwo()
    // The window with a.md closes last, so it is the one to come back.
    for (const page of [second, workbench.page]) {
      // Listening starts before the closing, or the event could be missed; `close` with
      // `runBeforeUnload` doesn't wait for the page to go.
      const closed = page.waitForEvent("close")
      await page.close({runBeforeUnload: true})
      await closed
    }
    await workbench.application.until(() => workbench.application.process.exitCode !== null)
    await workbench.start()
    expect(await files(workbench)).toEqual(["a.md"])
  })
})
