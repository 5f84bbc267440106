/*
 * Tests the workbench from the outside: the real application is driven through its page, and
 * results are checked on the screen and in the files on disk. Most tests start their own workbench
 * with a few notes through `start`, which registers it to be disposed of afterwards. Since saving,
 * watching and rendering take their own time, the tests wait for a visible or stored result before
 * the next step that relies on it. Several restart the application on the same home folder to see
 * what is kept.
 */
import {readdir, rename, rm, symlink, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {afterEach, expect, it} from "vitest"
import {type RunningApplication, startApplication} from "../../testing/application"
import {startWorkbench, type Workbench, type WorkbenchSettings} from "../../testing/workbench"

/**
 * What the current test has started. Clearing it in `afterEach` rather than in the tests ends the
 * application after a failure too.
 */
let running: {dispose(): Promise<void>} | undefined
afterEach(async () => {
  await running?.dispose()
  running = undefined
})

async function start(options: WorkbenchSettings) {
  const workbench = await startWorkbench(options)
  running = workbench
  return workbench
}

const tabNames = ({page}: Workbench) => page.locator(".tab-name").allInnerTexts()
/**
 * With this a draft stays unsaved until the test saves it, which the questions about unsaved text
 * need.
 */
const withoutAutosave = {"editor.preferences": {autoSave: false}}

it("asks for agreement at the first start, opens the welcome note, and goes straight to work the next time", async () => {
  const application = await startApplication({environment: {LANG: "en_US.UTF-8"}})
  let latest: RunningApplication = application
  running = {
    dispose: async () => {
      // The later run goes first, as it uses the home folder of the earlier one. Before the
      // restart both names mean the same application.
      await latest.stop()
      await application.stop()
    },
  }
  const page = await application.page("app/index.html")
  const next = page.getByRole("button", {name: "Next"})
  const speak = async (language: string) => {
    await page.getByRole("combobox", {name: "Language"}).click()
    await page.getByRole("option", {name: language}).click()
  }
  await speak("中文")
  await page.getByText("初始笔记存放位置").waitFor()
  await speak("English")
  // Reading it is not agreeing to it.
  await page.getByRole("button", {name: "licence agreement"}).click()
  await page.getByRole("dialog", {name: "licence agreement"}).getByRole("button", {name: "Close"}).click()
  expect(await next.isDisabled()).toBe(true)
  await page.getByRole("checkbox").first().check()
  await next.click()
  await page.getByText("GitHub Dark").click()
  // The chosen theme turns the page dark at once, and is looked for again after the restart.
  await page.waitForSelector("html.dark")
  await page.getByRole("button", {name: "Start"}).click()
  await page.waitForSelector(".tab.active >> text=Welcome to Folivant.md")
  await page
    .getByRole("heading", {name: "Welcome to Folivant"})
    .or(page.locator(".cm-line >> text=Welcome to Folivant"))
    .first()
    .waitFor()

  // The home folder outlives this run for the next one.
  application.process.kill("SIGTERM")
  // The next run takes over the home folder, so this one has to be gone first.
  await new Promise(resolve => application.process.once("exit", resolve))
  latest = await startApplication({home: application.home})
  const again = await latest.page("app/index.html")
  await again.waitForSelector(".tab.active >> text=Welcome to Folivant.md")
  await again.waitForSelector("html.dark")
})

it("writes notes and brings everything back after a restart", async () => {
  // Three kinds of line endings in one file. The note is opened but not edited, so it must be the
  // same to the last byte at the end.
  const mixed = "one\r\ntwo\nthree\r"
  const workbench = await start({files: {"a.md": "# A\r\n\r\ntext\r\n", "b.md": mixed, "sub/c.md": "C"}})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type("typed ")
  await workbench.application.until(async () => (await workbench.read("a.md")).includes("typed"))
  // The end of the text is the end of its last line with words, hence "typed " before the final
  // line ending. The other endings must stay as they were.
  expect(await workbench.read("a.md")).toMatch(/^# A\r\n\r\ntexttyped \r\n$/)

  await page.hover(".explorer")
  await page.getByRole("button", {name: "New File"}).click()
  await page.keyboard.type("new")
  await page.keyboard.press("Enter")
  await page.waitForSelector(".tab.active >> text=new.md")
  await workbench.open("b.md")

  await page.click('.tab[data-tab-path$="/new.md"]', {button: "right"})
  await page.getByText("Pin", {exact: true}).click()
  await page.waitForSelector(".tab.pinned >> text=new.md")
  await page.click('.file-tree-row[data-file-path$="/sub"]')
  await workbench.open("c.md")
  await page.click('.file-tree-row[data-file-path$="/sub"]')
  // Renames the folder while a note in it is open; the tab has to follow to the new path.
  await page.keyboard.press("F2")
  await page.keyboard.type("moved")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.tab[data-tab-path$="/moved/c.md"]')
  const tabs = await tabNames(workbench)
  // Opened as a, new, b, c; pinning puts new.md in front and leaves the others in their order.
  expect(tabs).toEqual(["new.md", "a.md", "b.md", "c.md"])

  await workbench.quit()
  await workbench.start()
  // c.md was opened last, so it has to be in front again, under its new path.
  await workbench.page.waitForSelector('.tab.active[data-tab-path$="/moved/c.md"]')
  expect(await tabNames(workbench)).toEqual(tabs)
  expect(await workbench.page.locator(".tab.pinned .tab-name").allInnerTexts()).toEqual(["new.md"])
  expect(await workbench.read("b.md")).toBe(mixed)
  expect(await readdir(workbench.notes)).toEqual([".folivant", "a.md", "b.md", "moved", "new.md"])
})

it("follows changes made by other programs, and asks where both sides have changed", async () => {
  const workbench = await start({files: {"a.md": "first"}, settings: withoutAutosave})
  const {page, application} = workbench
  await workbench.open("a.md")
  // There is no draft yet, so the new text is taken over without a question.
  await writeFile(workbench.path("a.md"), "second")
  await workbench.text.getByText("second").waitFor()

  await workbench.goToEnd()
  await page.keyboard.type(" mine")
  // Now the draft and the disk have both moved on from "second", which makes a conflict.
  await writeFile(workbench.path("a.md"), "theirs")
  const comparison = page.getByRole("dialog", {name: "Conflict comparison"})
  await page.getByRole("button", {name: "Compare versions"}).click()
  await comparison.getByText("theirs").waitFor()
  await comparison.getByRole("button", {name: "Close"}).click()
  // Saving has to bring the comparison back instead of writing over "theirs".
  await page.keyboard.press("Control+s")
  await comparison.getByRole("button", {name: "Overwrite disk"}).click()
  // The whole text of the editor wins, the draft included, and nothing of "theirs" is mixed in.
  await application.until(async () => (await workbench.read("a.md")) === "second mine")
  await comparison.waitFor({state: "detached"})

  await rename(workbench.path("a.md"), workbench.path("away.txt"))
  await page.getByRole("alert").getByText("Document missing:").waitFor()
  // Coming back under its old name is enough to end the warning and show the text.
  await rename(workbench.path("away.txt"), workbench.path("a.md"))
  await workbench.text.getByText("second mine").waitFor()
  await rm(workbench.path("a.md"))
  await page.getByRole("alert").getByText("Document missing:").waitFor()
  await page.getByRole("button", {name: "Show the text"}).click()
  await workbench.text.getByText("second mine").waitFor()
  await page.keyboard.press("Control+s")
  // Reading fails while the file is missing; false keeps the wait going until saving has created
  // it again.
  await application.until(() => workbench.read("a.md").catch(() => false))
  expect(await workbench.read("a.md")).toBe("second mine")
})

it("asks about unsaved text when its tab closes, and goes on after a cancel", async () => {
  const workbench = await start({files: {"a.md": "a", "b.md": "b"}, settings: withoutAutosave})
  const {page} = workbench
  const question = page.getByRole("dialog", {name: "Unsaved changes"})
  // `exact` keeps "Save" from matching a longer name that contains it.
  const answer = (name: string) => question.getByRole("button", {name, exact: true}).click()
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type("1")
  await page.click(".tab.active .tab-close")
  await answer("Cancel")
  await workbench.goToEnd()
  // Typing on after the cancel shows that the draft and the editor are still in use: "a", "1" and
  // "2" make "a12".
  await page.keyboard.type("2")
  await workbench.text.getByText("a12").waitFor()
  // Another tab in front: the draft behind it is asked about all the same.
  await workbench.open("b.md")
  await page.click('.tab[data-tab-path$="/a.md"]', {button: "middle"})
  await answer("Save")
  // The tab goes after the answer has been carried out, so the file can be read from here on.
  await page.waitForSelector('.tab[data-tab-path$="/a.md"]', {state: "detached"})
  expect(await workbench.read("a.md")).toBe("a12")
  expect(await tabNames(workbench)).toEqual(["b.md"])
})

it("lets the user write on while a note can't be saved, and saves it as soon as it can", async () => {
  const workbench = await start({files: {"a.md": "a"}})
  const {page, application} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" typed")
  // The name has to be free before a link can be made there.
  await rm(workbench.path("a.md"))
  await symlink("a.md", workbench.path("a.md")) // leads to itself, so that nobody can write it
  await page.getByRole("alert").getByText("Not saved yet").waitFor()
  // The failed saving must not stop the editor from taking keys.
  await page.keyboard.type(" on")
  await workbench.text.getByText("a typed on").waitFor()
  await rm(workbench.path("a.md"))
  await writeFile(workbench.path("a.md"), "a")
  // No key is pressed after the file is back, so the application has to try again by itself, with
  // everything typed so far.
  await application.until(async () => (await workbench.read("a.md")) === "a typed on")
  await page.getByRole("alert").waitFor({state: "detached"})
})

it("keeps nothing in the page of notes that were closed", async () => {
  const workbench = await start({
    files: {"a.md": "# Title\n\n- one\n- two\n\n```js\nlet a\n```", "b.md": "b"},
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
    // Nodes that are just waiting to be collected would be counted too.
    await client.send("HeapProfiler.collectGarbage")
    return (await client.send("Memory.getDOMCounters")).nodes
  }
  const before = await openAndClose(5)
  // The first five rounds build what is made once and kept. Ten more may add fewer than 50 nodes,
  // so a leak of 5 nodes in each round already fails.
  expect(await openAndClose(10)).toBeLessThan(before + 50)
})

it("shows the note that was clicked last, with its own text", async () => {
  const names = Array.from({length: 8}, (_, index) => `${index}.md`)
  const workbench = await start({files: Object.fromEntries(names.map(name => [name, `This is ${name}`]))})
  const {page} = workbench
  for (const name of names) await workbench.open(name)
  // Clicks through 0 to 7, back from 7 to 0, and then 5: seventeen changes without waiting for a
  // note to show. One that loads late must not replace the last.
  for (const name of [...names, ...names.toReversed(), "5.md"])
    await page.click(`.tab[data-tab-path$="/${name}"]`, {noWaitAfter: true})
  await workbench.text.getByText("This is 5.md").waitFor()
  await workbench.goToEnd()
  await page.keyboard.type("!")
  await workbench.application.until(async () => (await workbench.read("5.md")).endsWith("!"))
  // Also proves that no text was saved into the file of another note.
  for (const name of names)
    expect(await workbench.read(name)).toBe(`This is ${name}${name === "5.md" ? "!" : ""}`)
})

it("remembers caret and scroll position of each note, also after a restart", async () => {
  const names = Array.from({length: 6}, (_, index) => `${index}.md`)
  const text = Array.from({length: 200}, (_, line) => `Line ${line} of the note`).join("\n\n")
  const workbench = await start({files: Object.fromEntries(names.map(name => [name, text]))})
  // Takes the editor that shows, and reads `workbench.page` anew on each call, because a restart
  // brings another page.
  const scroller = () => workbench.page.locator(".markdown-wysiwyg .cm-scroller >> visible=true").first()
  const scrollTop = () => scroller().evaluate(element => element.scrollTop)
  const left = new Map<string, number>()
  for (const [index, name] of names.entries()) {
    await workbench.open(name)
    await scroller().evaluate((element, top) => element.scrollTo(0, top), 500 + index * 300)
    await workbench.text.getByText(`Line ${20 + index * 8} of`).click()
    // The click lands somewhere in the line; End gives the caret a known place.
    await workbench.page.keyboard.press("End")
    // Read after the click and the key, since both may scroll.
    left.set(name, await scrollTop())
  }
  /** Types where the caret was left. */
  const goOn = async (name: string, typed: string) => {
    await workbench.page.click(`.tab[data-tab-path$="/${name}"]`)
    await workbench.page.waitForSelector(`.tab.active[data-tab-path$="/${name}"]`)
    await workbench.application.until(async () => Math.abs((await scrollTop()) - left.get(name)!) <= 2)
    // Keys typed before the text has the focus would go elsewhere.
    await workbench.application.until(() =>
      workbench.text.evaluate(element => element.contains(document.activeElement)),
    )
    await workbench.page.keyboard.type(typed)
  }
  const isSaved = async (name: string, typed: string) =>
    (await workbench.read(name)).includes(`Line ${20 + names.indexOf(name) * 8} of the note${typed}\n`)
  for (const name of names) await goOn(name, "!")
  await workbench.quit()
  // Quitting right after typing must not lose the last keys.
  for (const name of names) expect(await isSaved(name, "!")).toBe(true)
  await workbench.start()
  await goOn("2.md", "?")
  // "?" after "!" shows that the caret came back behind what was typed before the restart.
  await workbench.application.until(() => isSaved("2.md", "!?"))
})

it("switches the editing mode with keys that leave the text alone", async () => {
  const workbench = await start({files: {"a.md": "a"}, settings: withoutAutosave})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  // As on keyboards that need Shift for digits.
  await page.keyboard.press("Control+Shift+3")
  // The next shortcut must meet the source editor, so its focus is awaited.
  await page.locator(".markdown-source .cm-content:focus").waitFor()
  // A single "a" shows that the shortcut typed no character of its own.
  expect(await page.locator(".markdown-source .cm-line").allInnerTexts()).toEqual(["a"])
  await page.keyboard.press("Control+Shift+1")
  await workbench.text.getByText("a", {exact: true}).waitFor()
})

it("names files with the keyboard alone, and gives it to a new note", async () => {
  const workbench = await start({files: {"a.md": "a", "c.md": "c"}})
  const {page} = workbench
  await page.focus(".file-tree")
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("ContextMenu")
  // Waits until the first item has the focus, because the arrow keys count from there.
  await page.getByRole("menuitem", {name: "New File"}).and(page.locator(":focus")).waitFor()
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await page.keyboard.press(key)
  await page.getByRole("textbox", {name: "Rename"}).fill("B.md")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/B.md"]')
  await page.keyboard.press("F2")
  // Differs from the old name in case alone, which some file systems take for the same file.
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/b.md"]')
  expect(await readdir(workbench.notes)).toContain("b.md")

  // A name that is taken can be mended.
  await page.waitForSelector(".draft-name", {state: "detached"})
  await page.keyboard.press("F2")
  // The ending is added to what is typed, so "c" means c.md, which is taken.
  await page.getByRole("textbox", {name: "Rename"}).fill("c")
  await page.keyboard.press("Enter")
  await page.getByText("A file or folder with this name exists already.", {exact: true}).waitFor()
  await page.locator(".draft-name:focus").waitFor()
  // The field keeps "c" after the refusal, and one more letter makes it cd.md.
  await page.keyboard.type("d")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/cd.md"]')

  await workbench.open("c.md")
  await page.getByRole("button", {name: "New File"}).click()
  // Accepts the proposed name.
  await page.keyboard.press("Enter")
  // At once: the note doesn't show yet.
  await page.keyboard.type("first words")
  await workbench.text.getByText("first words", {exact: true}).waitFor()
  // c.md was in front when the typing began, so early keys could have landed in it.
  expect(await workbench.read("c.md")).toBe("c")
})

it("leaves the keyboard in the tree until the user goes into the text", async () => {
  const workbench = await start({files: {"a.md": "alpha", "b.md": "beta", "sub/c.md": "c"}})
  const {page} = workbench
  const row = (name: string) => page.locator(`.file-tree-row[data-file-path$="/${name}"]`)
  // Waits for the focus to reach an editor, and fails when it doesn't.
  const isInText = () => page.waitForFunction(() => document.activeElement?.closest(".cm-editor"))
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" one")
  await workbench.open("b.md")
  await row("a.md").click()
  // Works as a rename because a single click shows the note but leaves the keyboard in the tree.
  await page.keyboard.press("F2")
  await workbench.text.getByText("alpha one").waitFor()
  // The ending stays, and what follows a dot is not always one.
  await page.keyboard.type("Plan 1.2")
  await page.keyboard.press("Enter")
  await row("Plan 1.2.md").waitFor()
  // After the rename the keys go into the text, at the caret left behind " one".
  await page.keyboard.type("X")
  await workbench.text.getByText("alpha oneX", {exact: true}).waitFor()
  // A double click goes into the text. This note's caret was not moved before, so "Y" comes first.
  await row("b.md").dblclick()
  await isInText()
  await page.keyboard.type("Y")
  await workbench.text.getByText("Ybeta", {exact: true}).waitFor()

  await row("sub").click()
  // A new file goes into the folder of the row chosen last, here `sub`.
  await row("c.md").click()
  for (const name of ["first", "second"]) {
    await page.getByRole("button", {name: "New File"}).click()
    // Replaces the whole proposed name, ending included; ".md" has to be added again.
    await page.keyboard.press("Control+a")
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
    await row(`sub/${name}.md`).waitFor()
    await isInText()
  }
  expect((await readdir(workbench.path("sub"))).sort()).toEqual(["c.md", "first.md", "second.md"])
})

it("moves tabs by dragging, and Escape calls it off", async () => {
  const workbench = await start({files: {"a.md": "a", "b.md": "b", "c.md": "c"}})
  const {page} = workbench
  for (const name of ["a.md", "b.md", "c.md"]) await workbench.open(name)
  const drag = async (from: string, to: string, end: () => Promise<void>) => {
    const boxes = [from, to].map(name => page.locator(`.tab[data-tab-path$="/${name}"]`).boundingBox())
    const [start, target] = await Promise.all(boxes)
    await page.mouse.move(start!.x + 20, start!.y + 10)
    await page.mouse.down()
    // Several steps give the drag moves to follow. The drop is 4 pixels inside the left edge of
    // the target, so the tab goes before it.
    await page.mouse.move(target!.x + 4, target!.y + 12, {steps: 5})
    await page.waitForSelector(".tab-preview")
    await end()
    await page.waitForSelector(".tab-preview", {state: "detached"})
  }
  await drag("c.md", "a.md", () => page.keyboard.press("Escape"))
  // The button is still down after Escape; letting it go now must not move the tab.
  await page.mouse.up()
  expect(await tabNames(workbench)).toEqual(["a.md", "b.md", "c.md"])
  await drag("c.md", "a.md", () => page.mouse.up())
  expect(await tabNames(workbench)).toEqual(["c.md", "a.md", "b.md"])
  // The new order is also stored. Until the record exists `find` gives undefined, which keeps the
  // wait going.
  await workbench.application.until(async () => {
    const names = await readdir(join(workbench.notes, ".folivant"))
    const record = names.find(name => name.endsWith("open.windows.json"))
    return record && JSON.parse(await workbench.read(`.folivant/${record}`)).openedPaths[0].endsWith("/c.md")
  })
})

it("goes to work all the same when the file that it was started with is not there", async () => {
  const workbench = await start({files: {"a.md": "a"}})
  await workbench.quit()
  // The path is passed as an argument of the start, as when the desktop opens a file.
  await workbench.start([workbench.path("missing.md")])
  await workbench.page.locator(".wb-toast").getByText("missing.md").first().waitFor()
  // The message alone is not enough: the window has to be usable afterwards.
  await workbench.open("a.md")
})
