/*
 * Runs the real application on a temporary home folder and works its pages as a user would,
 * through text boxes, buttons and dialogs. The tests compare what the windows show with the file
 * on disk, the log and the copies beside the file, across saving, conflicts, crashes and a killed
 * host. `beforeEach` sets the shared `path`, `application` and `first`, which the helpers and
 * tests rely on.
 */
import {mkdir, mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {afterEach, beforeEach, expect, it} from "vitest"
import type {DesktopBridge} from "../../shell"
import {type RunningApplication, startApplication} from "../../testing/application"
import {eventually} from "../../testing/eventually"

const address = "dev/documents/index.html"

declare const desktopBridge: DesktopBridge

let application: RunningApplication
let path: string
let first: Page

const onDisk = () => readFile(path, "utf8")
const writing = (page: Page) => page.getByRole("textbox")
const status = (page: Page) => page.locator("#status")
const press = (page: Page, name: string) => page.getByRole("button", {name, exact: true}).click()
/**
 * Compares the whole status, not a part of it: "unsaved, present" contains "saved, present", so a
 * looser check would pass before the save is done.
 */
const has = (page: Page, words: string) =>
  eventually(async () => expect(await status(page).textContent()).toBe(words))

/** All pages of the application, ready for their users. */
async function openPages(count: number) {
  const pages = await application.until(() => {
    const found = application.pages().filter(page => page.url().includes(address))
    // Gives false until the number fits, which keeps `until` waiting: with one page open and two
    // wanted there is no result yet.
    return found.length === count && found
  })
  for (const page of pages) await page.waitForSelector("body[data-ready]")
  return pages
}

/**
 * Replaces `application` and `first`, so a test can call it again with the same home to see what
 * outlives a restart.
 */
const start = async (home: string) => {
  application = await startApplication({
    args: [path],
    home,
    environment: {FOLIVANT_APP_PAGE: address, LANG: "en_GB.UTF-8"},
  })
  ;[first] = (await openPages(1)) as [Page]
}

beforeEach(async () => {
  const home = await mkdtemp(join(tmpdir(), "folivant-home-"))
  path = join(home, "a.md")
  await writeFile(path, "text")
  const configuration = join(home, "settings/Folivant-dev/appConfig")
  await mkdir(configuration, {recursive: true})
  // With automatic saving the host would write abandoned text by itself, and there would be
  // nothing unsaved to decide about. The setting must be on disk before the application starts.
  const saveByHand = {"editor.preferences": {autoSave: false}}
  await writeFile(join(configuration, "settings.json"), JSON.stringify(saveByHand))
  await start(home)
})
afterEach(async () => {
  await application.stop()
  // The application is stopped first because it works in this folder; the retries cover files that
  // stay busy for a moment afterwards.
  await rm(application.home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
})

it("keeps two windows, the file and the user in step until everything is saved", async () => {
  await press(first, "New window")
  const second = (await openPages(2)).find(page => page !== first)!

  await writing(first).fill("from the first")
  await press(first, "Save")
  await has(first, "saved, present")
  expect(await onDisk()).toBe("from the first")
  await eventually(async () => expect(await writing(second).inputValue()).toBe("from the first"))

  // This edit builds on "from the first". The first window then saves another text, so saving here
  // meets a disk that has moved on and must end in a conflict, with the file untouched until the
  // user chooses to overwrite it.
  await writing(second).fill("from the second")
  await has(second, "unsaved, present")
  await writing(first).fill("from the first again")
  await press(first, "Save")
  await has(first, "saved, present")
  await press(second, "Save")
  await eventually(async () => expect(await status(second).textContent()).toContain("conflict"))
  expect(await onDisk()).toBe("from the first again")
  await press(second, "Overwrite the disk")
  await has(second, "saved, present")

  // Something for the log to keep to itself.
  await second.evaluate(
    path => desktopBridge.invoke("documents/open", `${path}/secret.md`).catch(() => {}),
    path,
  )

  await writing(second).fill("not saved yet")
  // With `runBeforeUnload` the call doesn't wait for the page to close, so the test can go on to
  // answer the dialog. After "Cancel" the window must accept typing again, which the next edit
  // proves.
  await second.close({runBeforeUnload: true})
  await application.answerDialog("Cancel")
  await writing(second).fill("typed after all")
  await has(second, "unsaved, present")

  // Listens before asking the application to end, so that a quick exit isn't missed.
  const ended = new Promise(resolve => application.process.once("exit", resolve))
  application.askToEnd()
  await application.answerDialog("Save")
  await ended
  expect(await onDisk()).toBe("typed after all")

  const log = await readFile(join(application.userData, "logs/folivant.log"), "utf8")
  const events = log
    .trim()
    .split("\n")
    .map(line => JSON.parse(line).event)
  expect(events[0]).toBe("app.start")
  // A reading of the process's figures may still be under way, or a look at the saved file.
  const isLate = (event: string) => /^performance\.process$|^documents\.external\./.test(event)
  // Skips late events at the end of the log: if a `documents.external.` entry follows "app.quit",
  // the latter still counts as last.
  expect(events.findLast(event => !isLate(event))).toBe("app.quit")
  expect(events).toContain("ipc.documents.open.failed")
  // The failed open above was given a path inside the home folder, so this shows that the failure
  // was logged without it.
  expect(log).not.toContain(application.home)
})

it("brings windows back with their text after a page or the whole browser has died", async () => {
  await writing(first).fill("not saved yet")
  await has(first, "unsaved, present")
  // The navigation kills the page and can't complete, so its rejection is expected. Waiting for
  // the unsaved status beforehand makes sure the edit has been registered before the page dies.
  await first.goto("chrome://crash").catch(() => {})
  const recovery = await application.pageAfterCrash("data:")
  await recovery.getByRole("link", {name: "Reload application"}).click()
  await application.pageAfterCrash(address)
  // `first` still refers to the crashed page, so the reloaded one has to be fetched anew.
  const [reloaded] = (await openPages(1)) as [Page]
  expect(await writing(reloaded).inputValue()).toBe("not saved yet")

  const browser = await application.context.browser()!.newBrowserCDPSession()
  // Ends the browser while the host process lives on; the command may fail because its own
  // connection breaks.
  await browser.send("Browser.crash").catch(() => {})
  await application.pageAfterCrash(address)
  const [restarted] = (await openPages(1)) as [Page]
  expect(await writing(restarted).inputValue()).toBe("not saved yet")
  await press(restarted, "Save")
  await has(restarted, "saved, present")
  expect(await onDisk()).toBe("not saved yet")
})

it("gives unsaved text back after the host was ended by force, but no text that was given up", async () => {
  // Finds hidden copies beside the document, with names such as ".a.md.1.tmp". One must exist
  // before the kill, since SIGKILL leaves the host no chance to write anything more.
  const copies = async () => (await readdir(application.home)).filter(name => /^\.a\.md\..*\.tmp$/.test(name))
  await writing(first).fill("not saved yet")
  await eventually(async () => expect(await copies()).toHaveLength(1))
  const ended = new Promise(resolve => application.process.once("exit", resolve))
  application.process.kill("SIGKILL")
  await ended
  expect(await onDisk()).toBe("text")

  await start(application.home)
  expect(await writing(first).inputValue()).toBe("not saved yet")
  await has(first, "unsaved, present")
  const quit = new Promise(resolve => application.process.once("exit", resolve))
  application.askToEnd()
  await application.answerDialog("Discard changes")
  await quit
  // Text the user gave up must leave no copy behind that a later start could bring back.
  expect(await copies()).toEqual([])
})
