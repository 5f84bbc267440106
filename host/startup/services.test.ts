/*
 * Runs the whole application and asks the host for its services through the bridge of a real page.
 * The tests share one application, page and folder and build on each other: the first writes the
 * notes that later ones open, and the last ends the application and starts it again. They
 * therefore have to run in this order.
 */
import {mkdir, readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {type RequestChannel, toFilePath} from "../../packages/core"
import * as dialogs from "../../packages/core/channels/dialogs"
import * as documents from "../../packages/core/channels/documents"
import * as exports from "../../packages/core/channels/export"
import * as files from "../../packages/core/channels/files"
import * as privacy from "../../packages/core/channels/privacy"
import * as region from "../../packages/core/channels/region"
import * as search from "../../packages/core/channels/search"
import * as userState from "../../packages/core/channels/user-state"
import type {DesktopBridge} from "../../shell"
import {type RunningApplication, startApplication} from "../../testing/application"
import {eventually} from "../../testing/eventually"
import {otherProgram} from "../../testing/other-program"

declare const desktopBridge: DesktopBridge

let application: RunningApplication
let page: Page
let folder: string

/** Asks the host from the page, as the windows do. */
const ask = <Args extends unknown[], Result>({name}: RequestChannel<Args, Result>, ...args: Args) =>
  page.evaluate(([channel, given]) => desktopBridge.invoke(channel, ...given), [
    name,
    args,
  ] as const) as Promise<Result>

/** Collects what the host sends on a channel. */
async function hear<Message>(channel: {name: string}): Promise<() => Promise<Message[]>> {
  // The array stays in the page, where the listener goes on filling it. Each call of the returned
  // function copies what has come so far.
  const heard = await page.evaluateHandle(name => {
    const messages: unknown[] = []
    desktopBridge.on(name, (_event, message) => messages.push(message))
    return messages
  }, channel.name)
  return () => heard.jsonValue() as Promise<Message[]>
}

/**
 * Also replaces the shared application and page after a restart. Given the former home, the new
 * run finds the state that was saved there.
 */
const open = async (home?: string) => {
  application = await startApplication({home})
  page = await application.page("app/index.html")
}

beforeAll(async () => {
  await open()
  folder = join(application.home, "笔记")
  await mkdir(folder)
}, 120_000)

it("reports files that another program copies", async () => {
  // Listens before the watching starts, so that no event is missed.
  const events = await hear<files.WatchEvent>(files.watchEvents.addFile)
  await ask(files.watchDir, folder)
  await otherProgram(folder, `for (const name of ["1.md", "2.md", "3.md"]) fs.writeFileSync(name, "note\\n")`)
  await eventually(async () => expect(await events()).toHaveLength(3))
  // Sorted, so that the test doesn't depend on the order in which the folder is read.
  expect((await ask(files.readDir, folder)).map(({name}) => name).sort()).toEqual(["1.md", "2.md", "3.md"])
})

// On the drive 1.md holds just "note". "idea" is only in the edit, so a hit must come from the
// open document.
it("finds what is typed but not saved", async () => {
  const messages = await hear<search.SearchMessage>(search.searchEvent)
  const state = await ask(documents.open, join(folder, "1.md"))
  // The edit has to name the state that it builds on, so these values go back as they came.
  const {documentId, revision: baseRevision, pathEpoch, leaseEpoch} = state
  const edit = {documentId, operationId: "1", baseRevision, pathEpoch, leaseEpoch, content: "a new idea"}
  await ask(documents.edit, edit)
  await ask(search.startSearch, "search-1", "text", {root: folder, pattern: "idea"})
  await eventually(async () => expect(await messages()).toHaveLength(1))
  const [{event, sequence}] = (await messages()) as [search.SearchMessage]
  expect(event).toMatchObject({matches: [{relativePath: "1.md", source: "document", documentId}]})
  // The results are acknowledged by their number before the end of the search is awaited as the
  // second message.
  await ask(search.acknowledgeSearch, "search-1", sequence)
  await eventually(async () => expect((await messages())[1]?.event.type).toBe("complete"))
  // The later tests use the same application, so the unsaved text is dropped, without a question
  // to the user.
  await ask(documents.discard, documentId, {skipConfirm: true})
})

it("prints a page with Chinese text, a picture and a table", async () => {
  // The second picture can't be loaded from its address, and the page must be printed all the
  // same.
  const html = `<meta charset="utf-8"><h1>计划</h1><img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=">
    <img src="http://localhost:9/never.png"><table><tr><td>笔记</table>`
  const path = join(folder, "计划.pdf")
  expect(await ask(exports.exportPdfToPath, html, path)).toEqual({success: true, path})
  // Latin-1 turns each byte into one character, so the binary file can be searched as text.
  const pdf = await readFile(path, "latin1")
  expect(pdf).toMatch(/^%PDF/)
  // A4 in points: 210 mm are about 595.3 and 297 mm about 841.9.
  expect(pdf).toMatch(/\/MediaBox \[0 0 595\.\d+ 841\.\d+\]/)
  // This table leads from the glyphs back to characters, which copying and searching the Chinese
  // text needs.
  expect(pdf).toContain("/ToUnicode")
})

it("asks where to save", async () => {
  // Not awaited yet: the answer comes only once the dialog is answered.
  const answer = ask(exports.exportHtml, "<p>计划", join(folder, "计划.md"))
  await application.answerDialog(/^(Save|保存)$/)
  const filePath = join(folder, "计划.html")
  expect(await answer).toEqual({canceled: false, filePath})
  // The file begins with a byte order mark, which reading as UTF-8 leaves in the text.
  expect(await readFile(filePath, "utf8")).toBe("\uFEFF<p>计划")
})

it("saves in the folder that the typed path leads to, under any name that the system takes", async () => {
  const inner = join(folder, "d")
  // Outside Windows a backslash is a plain character of a name and must not be taken for a folder.
  const name = process.platform === "win32" ? "new.md" : "x\\new.md"
  await mkdir(inner)
  const answer = ask(dialogs.saveFile, join(folder, "1.md"))
  const dialog = await application.page("dialog.html")
  await dialog.fill("#file-name", `d/${name}`)
  await dialog.press("#file-name", "Enter")
  // The first Enter only leads into the folder "d" and leaves the name in the field. Waiting for
  // that keeps the second Enter, which saves, from coming too early.
  await eventually(async () => expect(await dialog.inputValue("#file-name")).toBe(name))
  dialog.press("#file-name", "Enter").catch(() => {}) // the dialog may be gone before it has told so
  expect(await answer).toBe(toFilePath(join(inner, name)))
})

it("keeps its state over a restart", async () => {
  // Shows that the fresh home holds no consent, so the acceptance found after the restart was
  // really kept.
  expect(await ask(privacy.getPolicy, "en", "license")).toMatchObject({accepted: false})
  await ask(privacy.acceptPolicy, {agreementsAccepted: true, usage: false})
  // The region stays while a request to a service runs; the first ones begin with the consent.
  await eventually(() => ask(region.setRegion, "china"))
  await ask(userState.saveBlockFolds, folder, "1.md", {heading: true})
  await writeFile(join(folder, "kept.md"), "")

  const {home} = application
  // Listens before the application is asked to end, since it could be gone before a later listener
  // is there.
  const ended = new Promise(resolve => application.process.once("exit", resolve))
  application.askToEnd()
  await ended
  await open(home)
  // The consent counts for the policy in another language too.
  expect(await ask(privacy.getPolicy, "zh-CN")).toMatchObject({accepted: true})
  expect(await ask(region.getRegion)).toBe("china")
  expect(await ask(userState.loadBlockFolds, folder)).toEqual({"1.md": {heading: true}})
}, 60_000)
