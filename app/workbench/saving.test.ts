/*
 * Checks that typed text reaches the disk and that changes by other programs are neither missed
 * nor overwritten unasked. Each test starts a workbench on real files, types into it and changes
 * the same files from outside. Autosave is turned off, or its interval made very long, where a
 * timed save would hide what is being tested.
 */
import {mkdir, rename, rm, rmdir, writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {read} from "../../packages/core/channels/documents"
import {startWorkbench} from "../../testing/workbench"

declare const desktopBridge: {invoke(channel: string, path: string): Promise<string>}
const withoutAutosave = {"editor.preferences": {autoSave: false}}

it("follows changes made by other programs, and asks where both sides have changed", async () => {
  const workbench = await startWorkbench({files: {"a.md": "first"}, settings: withoutAutosave})
  const {page} = workbench
  await workbench.open("a.md")
  // Nothing is unsaved in the editor yet, so the new text is taken over without a question.
  await writeFile(workbench.path("a.md"), "second")
  await workbench.text.getByText("second").waitFor()

  await workbench.goToEnd()
  // Now the editor has unsaved words, and the next write from outside makes a conflict.
  await page.keyboard.type(" mine")
  await writeFile(workbench.path("a.md"), "theirs")
  const comparison = page.getByRole("dialog", {name: "Conflict comparison"})
  await page.getByRole("button", {name: "Compare versions"}).click()
  await comparison.getByText("theirs").waitFor()
  // Closing the comparison settles nothing: saving brings it up again instead of overwriting the
  // file.
  await comparison.getByRole("button", {name: "Close"}).click()
  await page.keyboard.press("Control+s")
  await comparison.getByRole("button", {name: "Overwrite disk"}).click()
  await workbench.holds("a.md", "second mine")
  await comparison.waitFor({state: "detached"})

  await rename(workbench.path("a.md"), workbench.path("away.txt"))
  await page.getByRole("alert").getByText("Document missing:").waitFor()
  // Once the file is back under its name, the text returns without any action by the user.
  await rename(workbench.path("away.txt"), workbench.path("a.md"))
  await workbench.text.getByText("second mine").waitFor()
  await rm(workbench.path("a.md"))
  await page.getByRole("alert").getByText("Document missing:").waitFor()
  // The file is gone for good this time, but the text is still held, and saving it creates the
  // file again.
  await page.getByRole("button", {name: "Show the text"}).click()
  await workbench.text.getByText("second mine").waitFor()
  await page.keyboard.press("Control+s")
  await workbench.holds("a.md", "second mine")
})

it("lets the user write on while a note can't be saved, and saves it as soon as it can", async () => {
  const workbench = await startWorkbench({files: {"a.md": "a"}})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" typed")
  await rm(workbench.path("a.md"))
  // A folder under the note's name makes each attempt to save fail until it is removed.
  await mkdir(workbench.path("a.md")) // no text can take its place
  await page.getByRole("alert").getByText("Not saved yet").waitFor()
  await page.keyboard.type(" on")
  await workbench.text.getByText("a typed on").waitFor()
  await rmdir(workbench.path("a.md"))
  await writeFile(workbench.path("a.md"), "a")
  // No key is pressed after the obstacle is gone, so the save has to be tried again by itself.
  await workbench.holds("a.md", "a typed on")
  await page.getByRole("alert").waitFor({state: "detached"})
})

it("saves what was typed last when its note, its tab, the window or the application is left", async () => {
  // With so long an interval, a save within the test can only come from leaving something.
  const patient = {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}}
  const workbench = await startWorkbench({files: {"a.md": "a", "b.md": "b", "c.md": "c"}, settings: patient})
  const type = async (name: string) => {
    await workbench.open(name)
    await workbench.goToEnd()
    await workbench.page.keyboard.type(" typed")
  }
  await type("a.md")
  // Opening b.md leaves a.md, and that alone has to save it.
  await type("b.md")
  await workbench.holds("a.md", "a typed")
  await workbench.page.click(".tab.active .tab-close")
  await workbench.page.waitForSelector('.tab[data-tab-path$="/b.md"]', {state: "detached"})
  await workbench.holds("b.md", "b typed")
  await type("c.md")
  // The event stands for leaving the window, whose focus really stays, so that the typing can go
  // on below.
  await workbench.page.evaluate(() => window.dispatchEvent(new Event("blur")))
  await workbench.holds("c.md", "c typed")
  await workbench.page.keyboard.type(" on")
  await workbench.quit()
  // Read once, without waiting: the last words have to be on disk by the time quitting is done.
  expect(await workbench.read("c.md")).toBe("c typed on")
})

it("saves by itself what was typed before the browser died", async () => {
  const workbench = await startWorkbench({
    files: {"a.md": "a"},
    settings: {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}},
  })
  const {page, application} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" typed")
  // Asks the host process for its text of the note, which may be ahead of the file on disk.
  const textAtHost = () =>
    page.evaluate(([channel, path]) => desktopBridge.invoke(channel, path), [
      read.name,
      workbench.path("a.md"),
    ] as const)
  // The crash has to wait until the host has the typed words, as nothing could save them from a
  // dead browser.
  await application.until(async () => (await textAtHost()) === "a typed")
  const browser = await page.context().browser()!.newBrowserCDPSession()
  // The crash cuts the connection, so the command may fail instead of being answered.
  await browser.send("Browser.crash").catch(() => {})
  await workbench.holds("a.md", "a typed")
})

it("lets the user finish the sentence, and compares two versions when they ask for it", async () => {
  const workbench = await startWorkbench({files: {"a.md": "mine"}, settings: withoutAutosave})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" and")
  await writeFile(workbench.path("a.md"), "theirs")
  const sentence = " a whole sentence that goes on for a while"
  // At 20 ms a key the sentence takes most of a second, long enough for the conflict to be noticed
  // midway. A dialog that opened by itself would catch the remaining keys.
  await page.keyboard.type(sentence, {delay: 20})
  await page.getByRole("button", {name: "Compare versions"}).click()
  const comparison = page.getByRole("dialog", {name: "Conflict comparison"})
  await comparison.getByText("theirs").waitFor()
  await comparison.getByRole("button", {name: "Overwrite disk"}).click()
  // The whole sentence is there, so no key was lost to the conflict.
  await workbench.holds("a.md", `mine and${sentence}`)
})
