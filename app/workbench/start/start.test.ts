/*
 * Drives the running application through its pages, from the welcome screen to restarts with the
 * user's files in place. Each test starts an application of its own, acts on it by locators and
 * keys, then looks at the page or at the notes on disk. Tests of a restart end the first run
 * completely before they begin the next on the same folders, since what the second run shows has
 * to come from what the first one wrote. Most steps wait for a visible result before the next
 * input is sent.
 */
import {existsSync} from "node:fs"
import {readdir, rename} from "node:fs/promises"
import {expect, it} from "vitest"
import {startApplication} from "../../../testing/application"
import {expectReports} from "../../../testing/page-reports"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

const tabNames = ({page}: Workbench) => page.locator(".tab-name").allInnerTexts()

it("asks for agreement at the first start, opens the welcome note, and goes straight to work the next time", async () => {
  const application = await startApplication({environment: {LANG: "en_US.UTF-8"}})
  const page = await application.page("app/index.html")
  const next = page.getByRole("button", {name: "Next"})
  // Switches the welcome screen's language by the option's own name. The locators further down use
  // English names, so the language must be back at English before they are used.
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
  // Opening and closing the agreement must leave the button disabled. The tick that follows is
  // what lets the click on it go through.
  expect(await next.isDisabled()).toBe(true)
  await page.getByRole("checkbox").first().check()
  await next.click()
  await page.getByText("GitHub Dark").click()
  await page.waitForSelector("html.dark")
  await page.getByRole("button", {name: "Start"}).click()
  await page.waitForSelector(".tab.active >> text=Welcome to Folivant.md")
  // The note may show its title as a heading or as a plain editor line, and either counts. Without
  // first() the wait would fail as ambiguous when both match.
  await page
    .getByRole("heading", {name: "Welcome to Folivant"})
    .or(page.locator(".cm-line >> text=Welcome to Folivant"))
    .first()
    .waitFor()

  // The home folder outlives this run for the next one.
  application.askToEnd()
  // The next start uses the same home, so the first process has to be gone by then. The listener
  // is attached right after the request to end, before the exit can be reported.
  await new Promise(resolve => application.process.once("exit", resolve))
  const latest = await startApplication({home: application.home})
  const again = await latest.page("app/index.html")
  await again.waitForSelector(".tab.active >> text=Welcome to Folivant.md")
  await again.waitForSelector("html.dark")
})

it("opens what it was started with, a folder in a window of its own, and works on when a file is not there", async () => {
  const workbench = await startWorkbench({files: {"a.md": "a", "sub/b.md": "b"}})
  await workbench.quit()
  // The missing file comes first, so the two entries behind it show that a failure doesn't stop
  // the rest.
  await workbench.start(["missing.md", "a.md", "sub"].map(workbench.path))
  await workbench.page.locator(".wb-toast").getByText("missing.md").first().waitFor()
  await workbench.page.waitForSelector('.tab.active[data-tab-path$="/a.md"]')
  // No click comes before the typing: the opened note must already have the keyboard, with the
  // caret at its start, for "a" to become "xa".
  await workbench.page.keyboard.type("x")
  await workbench.holds("a.md", "xa")
  // The callback gives undefined until a second window exists, which keeps the wait going; then
  // the window itself is the result.
  const other = await workbench.application.until(() =>
    workbench.windows().find(window => window !== workbench.page),
  )
  await other.waitForSelector('.file-tree-row[data-file-path$="/sub/b.md"]')
})

it("writes notes and brings everything back after a restart", async () => {
  // Three kinds of line break in one text: CRLF, LF and a lone CR. The note is opened but not
  // edited, so it must come back from the disk with all of them unchanged.
  const mixed = "one\r\ntwo\nthree\r"
  const workbench = await startWorkbench({
    files: {"a.md": "# A\r\n\r\ntext\r\n", "b.md": mixed, "sub/c.md": "C"},
  })
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type("typed ")
  await workbench.application.until(async () => (await workbench.read("a.md")).includes("typed"))
  // The typed text lands before the last line break, its trailing space is kept, and the CRLF
  // breaks stay as they were.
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
  // The second click puts the folder, not the note just opened, in line for F2. The open tab of
  // c.md must then follow to the new path.
  await page.click('.file-tree-row[data-file-path$="/sub"]')
  await page.keyboard.press("F2")
  await page.keyboard.type("moved")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.tab[data-tab-path$="/moved/c.md"]')
  const tabs = await tabNames(workbench)
  // Pinning took new.md from behind a.md to the front; the others keep the order in which they
  // were opened.
  expect(tabs).toEqual(["new.md", "a.md", "b.md", "c.md"])

  await workbench.quit()
  await workbench.start()
  await workbench.page.waitForSelector('.tab.active[data-tab-path$="/moved/c.md"]')
  // The active tab may appear before the others, so the row is polled until it equals the one from
  // before the restart.
  await expect.poll(() => tabNames(workbench)).toEqual(tabs)
  expect(await workbench.page.locator(".tab.pinned .tab-name").allInnerTexts()).toEqual(["new.md"])
  expect(await workbench.read("b.md")).toBe(mixed)
  // An exact list: the old folder name must be gone, and no extra file may be left beside the
  // notes.
  expect(await readdir(workbench.notes)).toEqual([".folivant", "a.md", "b.md", "moved", "new.md"])
})

it("remembers caret and scroll position of each note, also after a restart", async () => {
  // Six notes with the same text, so a mix-up of positions shows only by line number and offset,
  // which differ from note to note.
  const names = Array.from({length: 6}, (_, index) => `${index}.md`)
  const text = Array.from({length: 200}, (_, line) => `Line ${line} of the note`).join("\n\n")
  const workbench = await startWorkbench({files: Object.fromEntries(names.map(name => [name, text]))})
  const scroller = () => workbench.page.locator(".markdown-wysiwyg .cm-scroller >> visible=true").first()
  /** The line at the top, and how far below the edge it stands. */
  const place = () =>
    scroller().evaluate(element => {
      const {top} = element.getBoundingClientRect()
      // Blank lines are left out because they have no text to tell them apart. The first remaining
      // line whose bottom is below the scroller's top edge counts as the top one, even if partly
      // hidden.
      const lines = [...element.querySelectorAll(".cm-line")].filter(line => line.textContent)
      const first = lines.find(line => line.getBoundingClientRect().bottom > top)
      // Without a line y is NaN, and a comparison with NaN is false, so the wait in goOn goes on
      // instead of passing by accident.
      return {line: first?.textContent, y: first ? first.getBoundingClientRect().top - top : Number.NaN}
    })
  const left = new Map<string, Awaited<ReturnType<typeof place>>>()
  for (const [index, name] of names.entries()) {
    await workbench.open(name)
    await scroller().evaluate((element, top) => element.scrollTo(0, top), 500 + index * 300)
    await workbench.text.getByText(`Line ${20 + index * 8} of`).click()
    await workbench.page.keyboard.press("End")
    // Measured after the click and the key, as both can still scroll the text.
    left.set(name, await place())
  }
  /** Types where the caret was left. */
  const goOn = async (name: string, typed: string) => {
    await workbench.page.click(`.tab[data-tab-path$="/${name}"]`)
    await workbench.page.waitForSelector(`.tab.active[data-tab-path$="/${name}"]`)
    const {line, y} = left.get(name)!
    // Typing can scroll the caret into view, so the position is compared first, with 2 pixels
    // allowed for rounding.
    await workbench.application.until(async () => {
      const now = await place()
      return now.line === line && Math.abs(now.y - y) <= 2
    })
    await workbench.application.until(() =>
      workbench.text.evaluate(element => element.contains(document.activeElement)),
    )
    await workbench.page.keyboard.type(typed)
  }
  // The line break at the end proves that the typed text closes its line. For 2.md the line is 20
  // + 2 * 8 = 36.
  const isSaved = async (name: string, typed: string) =>
    (await workbench.read(name)).includes(`Line ${20 + names.indexOf(name) * 8} of the note${typed}\n`)
  for (const name of names) await goOn(name, "!")
  await workbench.quit()
  // Read once, without waiting: quitting must have written the edits already.
  for (const name of names) expect(await isSaved(name, "!")).toBe(true)
  await workbench.start()
  await goOn("2.md", "?")
  // The "?" has to follow the "!" from before the restart, which shows that the caret was kept
  // behind it.
  await workbench.application.until(() => isSaved("2.md", "!?"))
})

it("says which notes folder is missing at the start, and finds it again", async () => {
  expectReports(/^load workspace tree failed/)
  const workbench = await startWorkbench({files: {"a.md": "a"}})
  await workbench.open("a.md")
  await workbench.quit()
  await rename(workbench.notes, `${workbench.notes}-away`)
  await workbench.start()
  const told = workbench.page.getByRole("alert").filter({hasText: workbench.notes})
  await told.waitFor()
  // The application must not make an empty folder in place of the missing one, which would also
  // get in the way of the rename back.
  expect(existsSync(workbench.notes)).toBe(false)
  await rename(`${workbench.notes}-away`, workbench.notes)
  await told.getByRole("button", {name: "Look again"}).click()
  await workbench.page.waitForSelector('.tab.active[data-tab-path$="/a.md"]')
})

it("takes clicks as soon as the start-up picture begins to fade", async () => {
  const {page} = await startWorkbench()
  await page.locator("#boot-overlay").waitFor({state: "detached"})
  // A new element with the same id takes on the same style rules. Both hit tests run in one go
  // with no frame between them, so the second shows the state at the very start of the fade.
  const isHit = await page.evaluate(() => {
    const overlay = document.createElement("div")
    overlay.id = "boot-overlay"
    document.body.append(overlay)
    const hits = () => document.elementFromPoint(50, 50) === overlay
    const before = hits()
    overlay.classList.add("is-leaving")
    return [before, hits()]
  })
  expect(isHit).toEqual([true, false])
})
