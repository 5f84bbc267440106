/*
 * Works the tabs of the running application with mouse and keys: closing, switching, dragging, and
 * what stays behind afterwards. Most tests get their files through one shared workbench, where
 * automatic saving is off, so an edit remains unsaved until a test saves it. The last one starts
 * its own because it ends the application. Since the page reacts later than the input, the tests
 * wait for a tab, a text or a file before they compare.
 */
import {readdir, rename, rm} from "node:fs/promises"
import {join} from "node:path"
import {expect, it} from "vitest"
import {toFilePath} from "../../../packages/core"
import {shareWorkbench} from "../../../testing/shared-workbench"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

const tabNames = ({page}: Workbench) => page.locator(".tab-name").allInnerTexts()

/**
 * With automatic saving on, the edits could reach the disk before a tab closes, and there would be
 * no question to answer.
 */
const begin = shareWorkbench({settings: {"editor.preferences": {autoSave: false}}})

it("asks about unsaved text when its tab closes, and goes on after a cancel", async () => {
  const workbench = await begin({"a.md": "a", "b.md": "b"})
  const {page} = workbench
  const question = page.getByRole("dialog", {name: "Unsaved changes"})
  const answer = (name: string) => question.getByRole("button", {name, exact: true}).click()
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type("1")
  await page.click(".tab.active .tab-close")
  await answer("Cancel")
  await workbench.goToEnd()
  await page.keyboard.type("2")
  // Both digits must be there: the cancel kept the first one and left the editor usable for the
  // second.
  await workbench.text.getByText("a12").waitFor()
  // Another tab in front: the draft behind it is asked about all the same.
  await workbench.open("b.md")
  await page.click('.tab[data-tab-path$="/a.md"]', {button: "middle"})
  await answer("Save")
  await page.waitForSelector('.tab[data-tab-path$="/a.md"]', {state: "detached"})
  await workbench.holds("a.md", "a12")
  expect(await tabNames(workbench)).toEqual(["b.md"])
})

it("leads from file to file by keys, and into each one's text", async () => {
  const workbench = await begin({"a.md": "note", "b.txt": "plain"})
  const {page} = workbench
  await workbench.open("a.md")
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
  const texts = {plain: "b.txt", note: "a.md"}
  // Two rounds, beginning with b.txt, which the arrow key and Enter have just opened. With two
  // tabs either key leads to the other one, so going back from a.md and forward from b.txt tries
  // both directions.
  for (const [text, name] of [...Object.entries(texts), ...Object.entries(texts)]) {
    await page.locator(`.tab.active[data-tab-path$="/${name}"]`).waitFor()
    await page.locator(".cm-content:focus", {hasText: text}).waitFor()
    await page.keyboard.press(name === "a.md" ? "Control+Shift+Tab" : "Control+Tab")
  }
  await page.getByRole("button", {name: "Theme", exact: true}).click()
  await page.locator(".tab.extension.active").waitFor()
  await page.keyboard.press("Control+Tab")
  await page.locator(".cm-content:focus", {hasText: "note"}).waitFor()
  await page.keyboard.press("Control+Shift+Tab")
  // A tab without a note must take the keyboard as well, here into its input field.
  await page.locator(".editor-pane input:focus").waitFor()
})

it("pastes nothing where a click of the middle button closes a tab", async () => {
  const workbench = await begin({"a.md": "word", "b.md": "other"})
  const {page} = workbench
  await workbench.open("b.md")
  await workbench.open("a.md")
  // The double click selects the word, and on Linux a middle click pastes the selected text. Were
  // it pasted into the note that comes forward, "an" and "other" would not make exactly "another".
  await workbench.text.getByText("word").dblclick()
  await page.click(".tab.active", {button: "middle"})
  await workbench.text.getByText("other").waitFor()
  await page.keyboard.type("an")
  await workbench.text.getByText("another", {exact: true}).waitFor()
})

it("counts no note as unsaved for a closed one whose file was deleted in the same place", async () => {
  const workbench = await begin({"a.md": "a", "b.md": "b"})
  const {page, path} = workbench
  for (const name of ["a.md", "b.md"]) await workbench.open(name)
  const tab = page.locator('.tab[data-tab-path$="/a.md"]')
  await tab.click({button: "middle"})
  await tab.waitFor({state: "detached"})
  await rm(path("a.md"))
  // The deletion has to be noticed before a file of the same name is written, or the two changes
  // could pass for a single edit.
  await page.locator('.file-tree-row[data-file-path$="/a.md"]').waitFor({state: "detached"})
  await workbench.write({"a.md": "new"})
  await workbench.open("a.md")
  await workbench.text.getByText("new").waitFor()
  await page.locator(".tab-dot").waitFor({state: "detached"})
})

it("keeps nothing in the page of notes that were closed", async () => {
  // Front matter, list, code, formula, HTML, embed and table each bring elements of their own into
  // the page, so a leak in one of them can show in the count.
  const workbench = await begin({
    "a.md":
      "---\ntags: [a]\n---\n# Title\n\n- one\n- two\n\n```js\nlet a\n```\n\n$$\nx\n$$\n\n<div>b</div>\n\n![[b]]\n\n| a |\n| - |\n| b |",
    "b.md": "b",
  })
  const {page} = workbench
  const client = await page.context().newCDPSession(page)
  const openAndClose = async (times: number) => {
    for (let time = 0; time < times; time++) {
      await workbench.open("a.md")
      const tab = page.locator('.tab[data-tab-path$="/a.md"]')
      await tab.click({button: "middle"})
      await tab.waitFor({state: "detached"})
      await workbench.open("b.md")
    }
    // Nodes that merely await collection would blur the count, so garbage is collected first and
    // what remains is still held by something.
    await client.send("HeapProfiler.collectGarbage")
    return (await client.send("Memory.getDOMCounters")).nodes
  }
  // The first five rounds let caches fill up. The ten that follow may add fewer than 50 nodes,
  // under five a round on average, so keeping the elements of each closed note would go over the
  // limit.
  const before = await openAndClose(5)
  expect(await openAndClose(10)).toBeLessThan(before + 50)
  const outlines = await page.evaluate(() => {
    // The registry hangs on the global object under a shared symbol, so the page can be asked for
    // it without an import.
    const slots = globalThis as unknown as Record<symbol, {snapshots: Map<string, unknown>}>
    return [...slots[Symbol.for("@qzlo/plugin-core/outline-registry")]!.snapshots.keys()]
  })
  // Only the note that is still open may have an outline.
  expect(outlines).toEqual([expect.stringMatching(/b\.md$/)])
})

it("shows the note that was clicked last, with its own text", async () => {
  const names = Array.from({length: 8}, (_, index) => `${index}.md`)
  const workbench = await begin(Object.fromEntries(names.map(name => [name, `This is ${name}`])))
  const {page} = workbench
  for (const name of names) await workbench.open(name)
  const others = names.filter(name => name !== "5.md")
  // Fifteen clicks in quick succession, forwards, backwards and then 5.md, none of which waits for
  // its note to appear. A slower, earlier note must not replace the last one.
  for (const name of [...others, ...others.toReversed(), "5.md"])
    await page.click(`.tab[data-tab-path$="/${name}"]`, {noWaitAfter: true})
  await workbench.text.getByText("This is 5.md").waitFor()
  await workbench.goToEnd()
  await page.keyboard.type("!")
  await page.keyboard.press("Control+s")
  await workbench.application.until(async () => (await workbench.read("5.md")).endsWith("!"))
  // The mark may be in 5.md alone; in another file it would mean that text and path had come
  // apart.
  for (const name of names)
    expect(await workbench.read(name)).toBe(`This is ${name}${name === "5.md" ? "!" : ""}`)
})

it("switches the editing mode with keys that leave the text alone", async () => {
  const workbench = await begin({"a.md": "a"})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  // As on keyboards that need Shift for digits.
  await page.keyboard.press("Control+Shift+3")
  await page.locator(".markdown-source .cm-content:focus").waitFor()
  // The line is still "a", so the key combination has typed no character.
  expect(await page.locator(".markdown-source .cm-line").allInnerTexts()).toEqual(["a"])
  await page.keyboard.press("Control+Shift+1")
  await workbench.text.getByText("a", {exact: true}).waitFor()
})

it("moves tabs by dragging, and Escape calls it off", async () => {
  const workbench = await begin({"a.md": "a", "b.md": "b", "c.md": "c"})
  const {page} = workbench
  for (const name of ["a.md", "b.md", "c.md"]) await workbench.open(name)
  // Drags one tab onto another and lets the caller end it, by a key or by letting go. The preview
  // must appear before the end and vanish after it.
  const drag = async (from: string, to: string, end: () => Promise<void>) => {
    const boxes = [from, to].map(name => page.locator(`.tab[data-tab-path$="/${name}"]`).boundingBox())
    const [start, target] = await Promise.all(boxes)
    await page.mouse.move(start!.x + 20, start!.y + 10)
    await page.mouse.down()
    // Four pixels inside the left edge is the front half of the tab, so the drop means in front of
    // it. The steps in between make it a movement rather than a jump.
    await page.mouse.move(target!.x + 4, target!.y + 12, {steps: 5})
    await page.waitForSelector(".tab-preview")
    await end()
    await page.waitForSelector(".tab-preview", {state: "detached"})
  }
  await drag("c.md", "a.md", () => page.keyboard.press("Escape"))
  // The button was still down after Escape; letting go now must not drop the tab after all.
  await page.mouse.up()
  expect(await tabNames(workbench)).toEqual(["a.md", "b.md", "c.md"])
  await drag("c.md", "a.md", () => page.mouse.up())
  expect(await tabNames(workbench)).toEqual(["c.md", "a.md", "b.md"])
  // The new order must reach the disk too. While the record is missing or still has another path
  // in front, the result is falsy and the wait goes on.
  await workbench.application.until(async () => {
    const names = await readdir(join(workbench.notes, ".folivant"))
    const record = names.find(name => name.endsWith("open.windows.json"))
    return record && JSON.parse(await workbench.read(`.folivant/${record}`)).openedPaths[0]?.endsWith("/c.md")
  })
})

it("speaks of a note that was moved elsewhere only while it has a tab", async () => {
  const workbench = await startWorkbench({files: {"open.md": "o", "closed.md": "c"}})
  const {page, application} = workbench
  await workbench.open("open.md")
  await workbench.open("closed.md")
  await page.click(".tab.active .tab-close")
  await page.waitForSelector('.tab[data-tab-path$="/closed.md"]', {state: "detached"})
  await rename(workbench.path("closed.md"), workbench.path("closed-moved.md"))
  // Once the tree shows the new name, the first move has been noticed, so a notice about it would
  // belong to this move and not to the next.
  await page.waitForSelector('.file-tree-row[data-file-path$="/closed-moved.md"]')
  await rename(workbench.path("open.md"), workbench.path("open-moved.md"))
  const notices = page.locator(".wb-toast.notice")
  const moved = toFilePath(workbench.path("open.md"))
  await notices.filter({hasText: moved}).waitFor()
  // Exactly one notice, about the note with a tab; the closed one is passed over.
  expect(await notices.allInnerTexts()).toEqual([expect.stringContaining(moved)])

  // With the file back in its place the banner goes, and nothing is left that could hold up
  // quitting.
  await rename(workbench.path("open-moved.md"), workbench.path("open.md"))
  await page.locator(".editor-banner").waitFor({state: "detached"})
  await workbench.quit()
  expect(application.process.exitCode, "nothing is asked").toBe(0)
})
