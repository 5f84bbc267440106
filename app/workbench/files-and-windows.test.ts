/*
 * Drives whole application windows through their tabs, file tree and dialogs, then checks the
 * outcome in the page and on disk. Every test gets a workbench of its own from `start`, so no
 * state passes between tests. Saves, renames and deletions finish in their own time, so the steps
 * wait for a visible sign or poll with `holds` before they judge a file. Several tests turn
 * autosave off or set its interval to 3600, so that a text found on disk comes from the step under
 * test and not from the timer.
 */
import {existsSync} from "node:fs"
import {mkdir, readdir, rename, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {describe, expect, it, onTestFinished} from "vitest"
import {read} from "../../packages/core/channels/documents"
import {spawnApplication} from "../../testing/application"
import {startWorkbench, type Workbench, type WorkbenchSettings} from "../../testing/workbench"

/**
 * Exists in the page only. Here it is a bare type, so a call outside a `page.evaluate` callback
 * would throw a ReferenceError.
 */
declare const desktopBridge: {invoke(channel: string, path: string): Promise<string>}

/**
 * Works only inside a running test, because `onTestFinished` ties the disposal to the current one.
 */
async function start(options: WorkbenchSettings) {
  const workbench = await startWorkbench(options)
  onTestFinished(() => workbench.dispose())
  return workbench
}

/**
 * Polls until the whole text matches. A file that cannot be read counts as empty, so a note that
 * is yet to be written just means another round, but waiting for "" would also succeed on a
 * missing file.
 */
const holds = (workbench: Workbench, name: string, text: string) =>
  workbench.application.until(async () => (await workbench.read(name).catch(() => "")) === text)

it("knows a note by every path that leads to it", async () => {
  const workbench = await start({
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
  // The tabs can be counted only once the second process has ended. One tab then proves that the
  // real path led to the tab opened through the link, and that `b.md`, which does not exist yet,
  // got none.
  await workbench.application.until(() => second.process.exitCode !== null)
  expect(await page.locator(".tab").count()).toBe(1)
  await workbench.goToEnd()
  await page.keyboard.type(" two")

  // With autosave off, closing has to ask. Cancel must keep both the tab and its unsaved text,
  // since the later steps go on typing in it.
  await page.click(".tab.active .tab-close")
  const question = page.getByRole("dialog", {name: "Unsaved changes"})
  await question.getByText(workbench.path("a.md")).waitFor()
  await question.getByRole("button", {name: "Cancel"}).click()

  await page.click('.file-tree-row[data-file-path$="/a.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  // The rename waits for this answer about the unsaved text. " three" is typed after the rename,
  // so the final "alpha one two three" shows that the tab now saves under the new name.
  const saving = await workbench.application.page("dialog.html")
  await saving.getByRole("button", {name: "Save", exact: true}).click()
  await page.waitForSelector('.tab.active[data-tab-path$="/linked-notes/b.md"]')
  await workbench.goToEnd()
  await page.keyboard.type(" three")
  await page.keyboard.press("Control+s")
  await holds(workbench, "b.md", "alpha one two three")
  // An exact listing, so that a save which brought `a.md` back under its old name would fail here.
  expect(await readdir(workbench.notes)).toEqual([".folivant", "b.md"])
})

describe("of two windows, each on its own folder", () => {
  // Waits for a row and throws if there are several, so each folder in these tests holds a single
  // file, which also tells the windows apart.
  const fileOf = (page: Page) => page.locator(".file-tree-row").innerText()
  const files = async ({windows}: Workbench) => (await Promise.all(windows().map(fileOf))).sort()

  async function startTwo() {
    const workbench = await start({files: {"a.md": "a"}})
    const other = join(workbench.home, "other")
    await mkdir(other)
    await writeFile(join(other, "b.md"), "b")
    return {workbench, second: await workbench.openWindow(other)}
  }

  it("brings both back that were open at the end", async () => {
    const {workbench} = await startTwo()
    await workbench.quit()
    await workbench.start()
    // `files` asks only the windows present at that moment, so it must not run before the second
    // one is back.
    await workbench.application.until(() => workbench.windows().length === 2)
    expect(await files(workbench)).toEqual(["a.md", "b.md"])
  })

  it("brings back the one that was closed last", async () => {
    const {workbench, second} = await startTwo()
    for (const page of [second, workbench.page]) {
      // Listen before closing: with `runBeforeUnload`, `close` returns without waiting for the
      // page to go. Awaiting the event in each round fixes the order, so the window with `a.md` is
      // surely the last.
      const closed = page.waitForEvent("close")
      await page.close({runBeforeUnload: true})
      await closed
    }
    await workbench.application.until(() => workbench.application.process.exitCode !== null)
    await workbench.start()
    expect(await files(workbench)).toEqual(["a.md"])
  })
})

it("deletes into the desktop's trash, and asks where there is none", async () => {
  const workbench = await start({files: {"a.md": "a", "Plans/[x].md": "plan", "Plans/old/y.md": "y"}})
  const {page, home, application} = workbench
  const trash = join(home, ".local/share/Trash")
  const remove = async (name: string) => {
    await page.click(`.file-tree-row[data-file-path$="/${name}"]`, {button: "right"})
    await page.getByRole("menuitem", {name: "Delete"}).click()
  }
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" and more")
  await remove("a.md")
  await page.getByText("a.md is in the trash", {exact: true}).waitFor()
  // The name is taken from the listing, so the test does not depend on what the trash calls the
  // file. Put back by hand, the note must show the words typed just before the deletion.
  const [note] = await readdir(join(trash, "files"))
  await rename(join(trash, "files", note!), workbench.path("a.md"))
  await workbench.open("a.md")
  await workbench.text.getByText("a and more", {exact: true}).waitFor()

  await rm(trash, {recursive: true})
  // A plain file where the trash folder belongs: no folder can be made beneath it, so moving to
  // the trash must fail and the question has to come.
  await writeFile(trash, "")
  // Cancel goes first, as the second round needs the folder still in place.
  for (const answer of ["Cancel", "Delete for good"]) {
    await remove("Plans")
    const question = await application.page("dialog.html")
    // The count covers nested files but not folders: `[x].md` and `old/y.md` make 2.
    await question.getByText(/Plans.* with 2 files/).waitFor()
    await question.getByRole("button", {name: answer}).click()
    // Without this wait, the next round could pick up the closing dialog instead of its own.
    await application.until(() => !application.pages().includes(question))
    if (answer === "Cancel") expect(await readdir(workbench.notes)).toContain("Plans")
  }
  await page.locator('.file-tree-row[data-file-path$="/Plans"]').waitFor({state: "detached"})
  expect(await readdir(workbench.notes)).not.toContain("Plans")
})

it("saves what was typed last when its note, its tab or the application is left", async () => {
  const patient = {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}}
  const workbench = await start({files: {"a.md": "a", "b.md": "b", "c.md": "c"}, settings: patient})
  const type = async (name: string) => {
    await workbench.open(name)
    await workbench.goToEnd()
    await workbench.page.keyboard.type(" typed")
  }
  await type("a.md")
  await type("b.md")
  // Opening `b.md` is what leaves `a.md`. Nothing in the page marks the end of that save, hence
  // the polling; after a closed tab or a quit the text must already be there, so those are read at
  // once.
  await holds(workbench, "a.md", "a typed")
  await workbench.page.click(".tab.active .tab-close")
  await workbench.page.waitForSelector('.tab[data-tab-path$="/b.md"]', {state: "detached"})
  expect(await workbench.read("b.md")).toBe("b typed")
  await type("c.md")
  await workbench.quit()
  expect(await workbench.read("c.md")).toBe("c typed")
})

it("speaks of a note that was moved elsewhere only while it has a tab", async () => {
  const workbench = await start({files: {"open.md": "o", "closed.md": "c"}})
  const {page, application} = workbench
  await workbench.open("open.md")
  await workbench.open("closed.md")
  await page.click(".tab.active .tab-close")
  await rename(workbench.path("closed.md"), workbench.path("closed-moved.md"))
  // Wait until the first move has reached the tree before making the second. A notice about
  // `closed.md` would then have had its chance to appear, which gives the count of 1 its meaning.
  await page.waitForSelector('.file-tree-row[data-file-path$="/closed-moved.md"]')
  await rename(workbench.path("open.md"), workbench.path("open-moved.md"))
  const notices = page.locator(".wb-toast.notice")
  await notices.filter({hasText: workbench.path("open.md")}).waitFor()
  expect(await notices.count()).toBe(1)

  await rename(workbench.path("open-moved.md"), workbench.path("open.md"))
  await page.locator(".editor-banner").waitFor({state: "detached"})
  await workbench.quit()
  expect(application.process.exitCode, "nothing is asked").toBe(0)
})

it("saves by itself what was typed before the browser died", async () => {
  const workbench = await start({
    files: {"a.md": "a"},
    settings: {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}},
  })
  const {page, application} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" typed")
  // Asks the host which text it has for the note. The callback runs in the page and cannot see
  // this module, so the channel's name and the path are passed in as strings.
  const textAtHost = () =>
    page.evaluate(([channel, path]) => desktopBridge.invoke(channel, path), [
      read.name,
      workbench.path("a.md"),
    ] as const)
  // The crash must wait for this: until the host has the typed text, it exists in the browser
  // alone and would be lost with it.
  await application.until(async () => (await textAtHost()) === "a typed")
  const browser = await page.context().browser()!.newBrowserCDPSession()
  // The crash cuts the connection that would carry the reply, so a rejection is expected here.
  await browser.send("Browser.crash").catch(() => {})
  await holds(workbench, "a.md", "a typed")
})

it("lets the user finish the sentence, and compares two versions when they ask for it", async () => {
  const workbench = await start({
    files: {"a.md": "mine"},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" and")
  await writeFile(workbench.path("a.md"), "theirs")
  const sentence = " a whole sentence that goes on for a while"
  // 42 characters at 20 ms each take over 0.8 seconds, so the change on disk arrives amid the
  // typing. Anything that took the focus would swallow letters, and the final comparison would
  // miss them.
  await page.keyboard.type(sentence, {delay: 20})
  await page.getByRole("button", {name: "Compare versions"}).click()
  const comparison = page.getByRole("dialog", {name: "Conflict comparison"})
  await comparison.getByText("theirs").waitFor()
  await comparison.getByRole("button", {name: "Overwrite disk"}).click()
  await holds(workbench, "a.md", `mine and${sentence}`)
})

it("says which notes folder is missing at the start, and finds it again", async () => {
  const workbench = await start({files: {"a.md": "a"}})
  await workbench.open("a.md")
  await workbench.quit()
  await rename(workbench.notes, `${workbench.notes}-away`)
  await workbench.start()
  const told = workbench.page.getByRole("alert").filter({hasText: workbench.notes})
  await told.waitFor()
  // Starting must not create an empty folder in place of the missing one.
  expect(existsSync(workbench.notes)).toBe(false)
  await rename(`${workbench.notes}-away`, workbench.notes)
  await told.getByRole("button", {name: "Look again"}).click()
  // The tab from before the quit returns, so the start without the folder has not forgotten it.
  await workbench.page.waitForSelector('.tab.active[data-tab-path$="/a.md"]')
})

it("makes and names files only where and when it was asked to", async () => {
  const workbench = await start({files: {"a.md": "a", "b.md": "b", "Old/c.md": "c"}})
  const {page} = workbench
  // A double click must still give one field: `fill` throws when its locator matches two.
  await page.getByRole("button", {name: "New File"}).dblclick()
  const field = page.getByRole("textbox", {name: "File Name"})
  // From the notes folder this would land in `home`, which is why that folder is listed below.
  await field.fill("../outside.md")
  await page.keyboard.press("Enter")
  await page.getByText("cannot be the name").first().waitFor()
  await page.keyboard.press("Escape")
  await field.waitFor({state: "detached"})
  expect(await readdir(workbench.home)).not.toContain("outside.md")

  // The folder of the last choice is gone.
  await page.click('.file-tree-row[data-file-path$="/Old"]')
  await rm(workbench.path("Old"), {recursive: true})
  await page.locator('.file-tree-row[data-file-path$="/Old"]').waitFor({state: "detached"})
  await page.getByRole("button", {name: "New File"}).click()
  // Waits for the field, so it also proves that a new file can be started although the chosen
  // folder is gone.
  await field.press("Escape")

  // The other window has a note of that name open.
  const other = await workbench.openWindow(workbench.notes)
  await other.click('.file-tree-row[data-file-path$="/a.md"]')
  await other.waitForSelector('.tab.active[data-tab-path$="/a.md"]')
  await page.click('.file-tree-row[data-file-path$="/b.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("a.md")
  await page.keyboard.press("Enter")
  await page.getByText("Destination already exists").first().waitFor()
  expect(await readdir(workbench.notes)).toEqual([".folivant", "a.md", "b.md"])
})

it("settles unsaved text of another window before it moves the file", async () => {
  const patient = {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}}
  const workbench = await start({files: {"a.md": "a"}, settings: patient})
  const {page} = workbench
  const other = await workbench.openWindow(workbench.notes)
  await other.click('.file-tree-row[data-file-path$="/a.md"]')
  await other.locator(".markdown-wysiwyg .cm-line >> text=a >> visible=true").first().click()
  await other.keyboard.press("End")
  await other.keyboard.type(" typed")
  // The rename comes from the first window while the typed text is still unsaved in the other.
  // Both must survive: `b.md` holds "a typed", and the other window's tab follows the new name.
  await page.click('.file-tree-row[data-file-path$="/a.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  await holds(workbench, "b.md", "a typed")
  await other.waitForSelector('.tab.active[data-tab-path$="/b.md"]')
})
