/*
 * Drives sample plugins in a whole workbench through its page, checking the files on disk and what
 * the user sees. The first test takes a drawing through saving, switching tabs, a conflict and
 * discarding; the second lets a plugin fail at several moments and checks that the window still
 * works.
 */
import {readFile, writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {expectReports} from "../../../testing/page-reports"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

let workbench: Workbench

const openFile = (name: string) => workbench.page.click(`.file-tree-row[data-file-path$="/${name}"]`)

it("saves what a plugin edits, and keeps what can't be saved", async () => {
  expectReports(/^Plugin document error Error: Document changed on disk/)
  workbench = await startWorkbench({
    plugins: ["testing/sample-plugin"],
    files: {"a.md": "note", "b.sketch": '{"strokes":[]}'},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page, application} = workbench
  const strokes = page.locator(".sketch-editor path")
  async function draw() {
    // While a view is inert its editor is passed over, so the stroke lands in the one that takes
    // input.
    const {x, y} = (await page.locator(":not([inert]) > .sketch-editor").boundingBox())!
    await page.mouse.move(x + 20, y + 20)
    await page.mouse.down()
    await page.mouse.move(x + 90, y + 60, {steps: 3})
    await page.mouse.up()
  }

  await openFile("b.sketch")
  await draw()
  await page.keyboard.press("Control+s")
  // The file starts with `"strokes":[]`; "[[" appears only once a stroke is stored as an array
  // inside that list.
  await application.until(async () => (await workbench.read("b.sketch")).includes("[["))
  // A missing preview reads as an empty text, which counts as not yet, so the wait goes on.
  await application.until(() =>
    readFile(workbench.path(".folivant/previews/b.sketch.svg"), "utf8").catch(() => ""),
  )

  // Autosave is off, so this second stroke exists only as an unsaved edit when the tab changes.
  await draw()
  await openFile("a.md")
  await strokes.first().waitFor({state: "detached"})
  await openFile("b.sketch")
  // The index starts at zero: this waits for the second stroke, the unsaved one.
  await strokes.nth(1).waitFor()

  // Another text on disk makes the next save a conflict.
  await writeFile(workbench.path("b.sketch"), '{"strokes":[]}')
  await page.keyboard.press("Control+s")
  await page.locator(".comparison").waitFor()
  await page.keyboard.press("Escape")
  // Closing the comparison decides nothing; both strokes are still there.
  expect(await strokes.count()).toBe(2)
  await page.getByRole("button", {name: "Discard document changes"}).click()
  await application.answerDialog("Discard changes")
  // Discarding brings back the disk's version, which has no strokes.
  await strokes.first().waitFor({state: "detached"})
})

it("keeps to itself what goes wrong in a plugin", async () => {
  expectReports(/^\[plugin error\] broken-plugin/, /It fails in a timer/, /It fails when it is gone/)
  workbench = await startWorkbench({
    plugins: ["testing/broken-plugin"],
    files: {"a.md": "note", "b.broken": ""},
  })
  const {page} = workbench
  await openFile("b.broken")
  await page.getByText("It fails at the start").waitFor()
  await page.getByRole("button", {name: "Retry"}).click()
  const button = page.getByRole("button", {name: "Press me"})
  await button.click()
  await page.getByText("It fails at a click", {exact: true}).waitFor()
  expect(await button.isVisible()).toBe(true)

  // The wait is set up before the click, since the message could otherwise pass before anyone
  // listens.
  await Promise.all([
    page.waitForEvent("console", message => message.text().includes("when it is gone")),
    page.locator(".tab", {hasText: "b.broken"}).click({button: "middle"}),
  ])
  await workbench.open("a.md")
  await workbench.goToEnd()
  // Typing in an ordinary note shows that the rest of the window outlived the plugin.
  await page.keyboard.type(" goes on")
  expect((await workbench.text.innerText()).trim()).toBe("note goes on")
  expect(await page.getByText("A part of the window has failed").count()).toBe(0)
  expect(await page.locator("#fatal-error-overlay").count()).toBe(0)
})
