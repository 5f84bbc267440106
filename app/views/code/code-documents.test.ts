/*
 * Checks that code files keep their text, place and undo history while editors come and go, and
 * that an HTML file shows without acting. The first test calls the bookkeeping directly; the
 * others drive a workbench through its page. They open a file, act with mouse and keys, and then
 * poll the page or the disk, since saving and closing editors happen in the background.
 */
import {writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import type {CodeEditorSnapshot} from "../../../editor/code/editor"
import {expectReports} from "../../../testing/page-reports"
import {shareWorkbench} from "../../../testing/shared-workbench"
import {startWorkbench, type Workbench} from "../../../testing/workbench"
import type {TextLocation} from "../../services"
import {CODE_STATE_CACHE_CHARACTERS, CodeEditorStateCache} from "./code-editor-state-cache"
import {keepFiles} from "./kept-files"

/**
 * Matches the end of the path, so the folder of the workbench need not be known. The slash keeps
 * "a.js" from also matching "ba.js".
 */
const host = (name: string) => `.code-document-host[data-qz-document-path$="/${name}"]`

async function open({page}: Workbench, name: string) {
  await page.click(`.file-tree-row[data-file-path$="/${name}"]`)
  // Several hosts can be in the page at once, so this waits for the named one to be loaded and
  // open to input.
  await page.locator(`${host(name)}:not([inert])[aria-busy="false"] .cm-content`).waitFor()
}

const begin = shareWorkbench()

it("keeps the files used last, and the states of those that were closed last", () => {
  const file = (path: string) => ({path}) as Parameters<typeof keepFiles>[1] & {path: string}
  const kept = ["a", "b", "c"].map(file)
  // "b" is no longer open and goes; "a" is active and moves to the end.
  expect(keepFiles(kept, file("a"), ["a", "c"]).map(({path}) => path)).toEqual(["c", "a"])

  const cache = new CodeEditorStateCache()
  const snapshot = {} as CodeEditorSnapshot
  // Seven states for six places: saving "7" pushes out "1".
  for (const path of "1234567") cache.save(path, {text: path, snapshot})
  expect(cache.take("1", "1")).toBeUndefined()
  expect(cache.take("2", "2")).toBe(snapshot)
  expect(cache.take("2", "2")).toBeUndefined()
  // A state for another text is not given, and is dropped all the same.
  expect(cache.take("3", "changed")).toBeUndefined()
  const half = "x".repeat(CODE_STATE_CACHE_CHARACTERS / 2)
  // "4" to "7" are still there with one character each. With "9" the sum is four over the limit,
  // so these four go, and the two halves fill it exactly.
  for (const path of "89") cache.save(path, {text: half, snapshot})
  expect(["7", "8", "9"].map(path => cache.take(path, path === "7" ? "7" : half))).toEqual([
    undefined,
    snapshot,
    snapshot,
  ])
})

it("saves every file, and shows each again as it was left", async () => {
  const names = Array.from({length: 12}, (_, number) => `${String.fromCharCode(97 + number)}.js`)
  // The text ends with a line feed, so Control+End leads to an empty last line, which undo has to
  // bring back.
  const text = "let a = 1\n".repeat(300)
  const workbench = await begin(Object.fromEntries(names.map(name => [name, text])))
  const {page, application} = workbench
  const scrollTop = (name: string) =>
    page.locator(`${host(name)} .cm-scroller`).evaluate(({scrollTop}) => Math.round(scrollTop))
  const places = new Map<string, number>()
  for (const name of names) {
    await open(workbench, name)
    await page.click(`${host(name)} .cm-line >> nth=3`)
    await page.keyboard.press("Control+End")
    // As one step of the history, however slow the machine is.
    await page.keyboard.insertText(`// ${name}`)
    places.set(name, await scrollTop(name))
  }
  // Twelve were opened, but only eight editors may stay. The files of the closed ones must be
  // saved too, which the next line checks.
  await application.until(async () => (await page.locator(".code-document-host").count()) === 8)
  for (const name of names) await application.until(async () => (await workbench.read(name)).endsWith(name))
  // The first and the last one opened, from both ends of the order in which editors make room.
  for (const name of ["a.js", "l.js"]) {
    await open(workbench, name)
    await application.until(async () => (await scrollTop(name)) === places.get(name))
    const editor = page.locator(host(name))
    expect(await editor.locator(".cm-activeLine").innerText()).toBe(`// ${name}`)
    // The keys go to whatever has the focus, which may still be the file tree after opening.
    await editor.locator(".cm-activeLine").click()
    await page.keyboard.press("Control+z")
    expect((await editor.locator(".cm-activeLine").innerText()).trim()).toBe("")
  }
})

it("comes back to its place in a log that is too long to be kept", async () => {
  // A line has 30 characters, so dividing by 29 gives a text just over the limit: 144,631 lines
  // with 4,338,930 characters. The cache then keeps only the place, not the state.
  const log = "2026-01-03 10:00 INFO started\n".repeat(CODE_STATE_CACHE_CHARACTERS / 29)
  const workbench = await begin({"a.log": log, "b.js": "let b"})
  const {page, application} = workbench
  await open(workbench, "a.log")
  await page.click(`${host("a.log")} .cm-line >> nth=3`)
  await page.keyboard.press("Control+End")
  await page.keyboard.type("read so far")
  const place = () => page.locator(`${host("a.log")} .cm-activeLine`).boundingBox()
  const left = await place()
  await application.until(async () => (await workbench.read("a.log")).endsWith("read so far"))
  await open(workbench, "b.js")
  // Once "b.js" is active, the log counts among the other editors and is too long by itself.
  // Without this wait, the old editor might simply show again, and nothing would be restored.
  await page.locator(host("a.log")).waitFor({state: "detached"})
  await open(workbench, "a.log")
  await page.locator(`${host("a.log")} .cm-activeLine`, {hasText: "read so far"}).waitFor()
  // A precision of -1 allows a difference of less than 5 pixels.
  expect((await place())!.y).toBeCloseTo(left!.y, -1)
})

it("shows nothing behind the line numbers, however far the text is scrolled", async () => {
  const workbench = await begin({"a.txt": `${"m".repeat(999)}\n`.repeat(3)})
  await open(workbench, "a.txt")
  const editor = workbench.page.locator(host("a.txt"))
  const numbers = await editor.locator(".cm-gutters").screenshot()
  await editor.locator(".cm-scroller").evaluate(scroller => scroller.scrollBy(200, 0))
  // The pictures are compared byte by byte: any letter shining through the gutter would make them
  // differ.
  expect((await editor.locator(".cm-gutters").screenshot()).equals(numbers)).toBe(true)
})

it("colours a file by its name, also after a new one", async () => {
  const workbench = await begin({"a.txt": "let a = 1"})
  const {page} = workbench
  await open(workbench, "a.txt")
  // Only a coloured word has a span of its own; in plain text "let" is just a part of its line.
  const words = (name: string) => page.locator(`${host(name)} .cm-line span`).getByText("let", {exact: true})
  expect(await words("a.txt").count()).toBe(0)
  await page.locator('.file-tree-row[data-file-path$="/a.txt"]').click()
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("a.js")
  await page.keyboard.press("Enter")
  await words("a.js").waitFor()
})

it("keeps the text that it could not save, and offers ways out", async () => {
  // Without automatic saving, the typed text stays unsaved until Control+s, so the file can change
  // on disk before that.
  const workbench = await startWorkbench({
    files: {"a.js": "one"},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page, application} = workbench
  await open(workbench, "a.js")
  await page.click(`${host("a.js")} .cm-line`)
  await page.keyboard.type("// ")
  // Typed right before something else changes: nothing of it is lost.
  await writeFile(workbench.path("a.js"), "elsewhere")
  await page.keyboard.press("Control+s")
  await page.locator(".comparison .cm-merge-a", {hasText: "elsewhere"}).waitFor()
  // Closing the comparison decides nothing: the typed text stays, and the banner offers what can
  // be done with it.
  await page.keyboard.press("Escape")
  const banner = page.locator(".editor-banner")
  const shown = page.locator(`${host("a.js")} .cm-content`)
  expect(await shown.innerText()).toContain("// ")
  expect(await banner.locator("button").allInnerTexts()).toEqual([
    "Compare versions",
    "Save unsaved copy",
    "Discard document changes",
  ])
  await page.getByRole("button", {name: "Save unsaved copy"}).click()
  await application.answerDialog("Save")
  // The copy may not exist yet, and reading it then fails; the empty text lets the polling go on.
  await application.until(async () => (await workbench.read("a-unsaved.js").catch(() => "")).includes("// "))
  await page.getByRole("button", {name: "Discard document changes"}).click()
  await application.answerDialog("Discard changes")
  await application.until(async () => (await shown.innerText()) === "elsewhere")
  await banner.waitFor({state: "detached"})
})

it("shows a page without running it or following its links", async () => {
  expectReports(/^Blocked opening 'https:\/\/example\.org\/'/)
  // One case each of what has to be disarmed: a script, a link that leads away, a link hidden in a
  // template, and an animation that would turn a harmless link into one that leads away.
  const html = `<h1>Hi</h1><script>document.write("ran")</script><a href="https://example.org/">away</a>
<p><template shadowrootmode="open"><a href="https://example.org/">shadow</a></template></p>
<svg width="9" height="9"><a href="#b"><set attributeName="href" to="https://example.org/" /></a></svg>`
  const workbench = await begin({"a.html": html})
  const {page} = workbench
  await page.click(`.file-tree-row[data-file-path$="/a.html"]`)
  const frame = page.frameLocator(".html-document-preview")
  await frame.getByText("away").click()
  // The second click finds the link only if the first one has not led the frame away.
  await frame.getByText("away").click()
  expect(await frame.locator("body").innerText()).toMatch(/^Hi\s+away\s*$/)
  expect(await frame.locator("set").count()).toBe(0)
  // What a search has found stands in the source.
  await page.evaluate(async path => {
    const slots = globalThis as unknown as Record<symbol, Set<(location: TextLocation) => Promise<boolean>>>
    // Offsets 4 to 6 are the "Hi" behind "<h1>".
    const location = {path, start: 4, end: 6, normalizedStart: 4, normalizedEnd: 6}
    // The navigators are reached through a global symbol, as the page offers no import. Each is
    // asked in turn.
    for (const navigate of slots[Symbol.for("folivant.text-navigation.v1")]!) await navigate(location)
  }, workbench.path("a.html"))
  await page.locator(".qz-document-search-match").getByText("Hi").waitFor()
  // The cursor stands behind the match, so the heading becomes "Hi there", and the preview has to
  // draw the edited text.
  await page.keyboard.insertText(" there")
  await page.getByRole("button", {name: "HTML preview"}).click()
  await frame.getByText("Hi there").waitFor()
})
