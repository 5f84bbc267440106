/*
 * Drives a running workbench through its search panel as a user would, and checks what the page
 * and the notes hold afterwards. The tests share one workbench and run in order: later ones take
 * over the notes, tabs and sidebar that earlier ones left, so none can be moved without care.
 * Searches, saves and openings end some time after the click or key that sets them off, which is
 * why steps wait for a state.
 */
import {writeFile} from "node:fs/promises"
import {beforeAll, expect, it} from "vitest"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

let workbench: Workbench
beforeAll(async () => {
  // Puts 120 lines between the matches in a.md. The byte order mark and the CRLF at its start
  // would show up a place that is counted wrongly.
  const filler = "text\n\n".repeat(60)
  workbench = await startWorkbench({
    files: {
      "a.md": `\uFEFF# A\r\n\n${filler}a Needle here\n\n${filler}needle and needle\n`,
      "b.md": "a needle\n\n[[a]]\n",
      "c.txt": "no such word",
      "sub/needle.md": "[[b]]",
    },
  })
  await workbench.open("b.md")
  await workbench.page.getByRole("navigation").getByRole("button", {name: "Search"}).click()
})

const until = (test: () => Promise<unknown>) => workbench.application.until(test)
const rows = (kind: string) => workbench.page.locator(`.search-${kind}`)
const found = () => workbench.page.locator(".qz-document-search-match >> visible=true").allTextContents()

it("has the field written in that was opened with a click, not the note", async () => {
  const {page} = workbench
  const button = (name: string) => page.getByRole("navigation").getByRole("button", {name})
  const fields = {
    Search: "Filter files and paths",
    "Plugin library": "Search plugins…",
    Theme: "Search themes…",
  }
  for (const [name, field] of Object.entries(fields)) {
    // Each round starts with the caret in the note, so a tool that didn't take the focus would let
    // "word" land there.
    await button("Local files").click()
    await workbench.open("b.md")
    await workbench.goToEnd()
    await button(name).click()
    await page.keyboard.type("word")
    await until(async () => (await page.getByPlaceholder(field).inputValue()) === "word")
  }
  expect(await workbench.read("b.md")).toBe("a needle\n\n[[a]]\n")
  // Back with the files, the user is back in the text.
  await button("Local files").click()
  await page.keyboard.type("!")
  await workbench.holds("b.md", "a needle\n\n[[a]]!\n")
  await page.keyboard.press("Backspace")
  await workbench.holds("b.md", "a needle\n\n[[a]]\n")
  // What was looked for last makes room for the next word.
  await button("Search").click()
  // One key press empties four letters only if coming back has selected them. The graph test below
  // also needs this filter empty to count 4/4.
  await page.keyboard.press("Backspace")
  await until(async () => (await page.getByPlaceholder(fields.Search).inputValue()) === "")
  // Whoever hides the panel is back in the text, too.
  const toggle = page.getByRole("button", {name: "Toggle Primary Side Bar"})
  await toggle.click()
  await page.getByPlaceholder(fields.Search).waitFor({state: "hidden"})
  await page.keyboard.type("?")
  await workbench.holds("b.md", "a needle\n\n[[a]]?\n")
  await page.keyboard.press("Backspace")
  await workbench.holds("b.md", "a needle\n\n[[a]]\n")
  await toggle.click()
})

it("goes to what was found, to write there, also after the file was corrected", async () => {
  const {page} = workbench
  await page.getByRole("tab", {name: "Content search"}).click()
  await page.getByRole("textbox", {name: "Content search"}).and(page.locator(":focus")).waitFor()
  await page.keyboard.type("needle")
  // Case doesn't matter yet: a.md has Needle, needle and needle, b.md has one more, and the name
  // of sub/needle.md doesn't count, which makes four.
  await until(async () => (await rows("match").count()) === 4)
  const inA = page.locator(".search-match", {hasText: "needle and needle"})
  await inA.first().click()
  await until(async () => (await found()).join() === "needle")
  await page.keyboard.type("s")
  await until(async () => (await workbench.read("a.md")).includes("needles and needle"))
  expect(await found()).toEqual([])
  // The panel stays, and what it found stands elsewhere now.
  await page.locator(".search-match", {hasText: "Needle here"}).click()
  // The added letter changed a.md after the search, so the match has to be looked up again before
  // it can be shown.
  await until(async () => (await found()).join() === "Needle")

  await page.getByRole("button", {name: "Match case"}).click()
  await page.getByRole("button", {name: "Match whole word"}).click()
  await page.getByLabel("Files to exclude").fill("b.*")
  await until(async () => (await rows("match").allTextContents()).join().includes("needles and needle"))
  // Of the four matches, case drops Needle, whole word drops needles and the exclusion drops b.md,
  // so the last needle in a.md is left.
  await until(async () => (await rows("match").count()) === 1)
  await page.getByRole("button", {name: "Use regular expression"}).click()
  // No field is clicked: the button has to leave the focus in the search field, where an open
  // bracket makes the pattern invalid.
  await page.keyboard.type("(")
  await page.getByRole("alert").getByText("Invalid regular expression").waitFor()
})

it("finds files by their names", async () => {
  const {page} = workbench
  await page.getByRole("tab", {name: "File search"}).click()
  const field = page.getByRole("textbox", {name: "File search"})
  await field.and(page.locator(":focus")).waitFor()
  await field.fill("needle")
  await until(async () => (await rows("file").allTextContents()).join().includes("needle.md"))
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.tab.active[data-tab-path$="/needle.md"]')
  await rows("file").getByText("needle.md").click()
  await page.keyboard.type("see ")
  await workbench.holds("sub/needle.md", "see [[b]]")
  expect(await rows("file").count()).toBe(1)
  // Only who comes from elsewhere goes back to the files.
  await page.click('.tab[data-tab-path$="/b.md"]')
  await page.click('.tab[data-tab-path$="/needle.md"]')
  await rows("file").waitFor({state: "hidden"})
  // Whoever then goes to the search stays there, though the note comes only after that.
  await page.evaluate(() => {
    // Both clicks run in one task of the page, so the search is chosen before the opening of b.md
    // can end.
    const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click()
    click('.tab[data-tab-path$="/b.md"]')
    click(".activity-bar [aria-label=Search]")
  })
  await page.waitForSelector('.tab.active[data-tab-path$="/b.md"]')
  await rows("file").waitFor()
})

it("draws how the notes hang together, follows other programs, and opens what is clicked", async () => {
  const {page} = workbench
  await page.getByRole("tab", {name: "Backlinks"}).click()
  await page.getByText("4/4").waitFor()
  await writeFile(workbench.path("d.md"), "[[a]]")
  await page.getByText("5/5").waitFor()
  await page.getByRole("textbox", {name: "Filter files and paths"}).fill("d.md")
  // The filter keeps d.md and also a.md, to which it links: two of five, and either may be hit
  // below.
  await page.getByText("2/5").waitFor()
  const canvas = page.locator(".graph-viewport canvas")
  await until(() => canvas.evaluate(element => (element as HTMLCanvasElement).width > 300))
  const box = (await page.locator(".graph-viewport").boundingBox())!
  // The pointer tells where a note is, up to ten pixels from its middle. They lie around the middle of the graph.
  const isOnNode = () => page.locator(".graph-on-node").count()
  // Walks a spiral outwards from the middle. The radius is twice the angle, so its turns lie about
  // 12.6 pixels apart, and steps are at most about 13 pixels long. No spot between them is then
  // more than some 9 pixels from a tried point, within the ten at which a note answers. The angle
  // must move on before the radius, which follows from it.
  for (let angle = 0, way = 0; !(await isOnNode()); angle += 13 / Math.max(way, 13), way = angle * 2) {
    expect(way).toBeLessThan(Math.max(box.width, box.height))
    const [right, down] = [Math.cos(angle) * way, Math.sin(angle) * way]
    await page.mouse.move(box.x + box.width / 2 + right, box.y + box.height / 2 + down)
  }
  await page.mouse.down()
  await page.mouse.up()
  await page.waitForSelector('.tab.active[data-tab-path$="/a.md"], .tab.active[data-tab-path$="/d.md"]')
  expect(await page.locator(".graph footer strong").innerText()).toMatch(/^[ad]\.md$/)
})

it("has a note that was found here in view among the files, too", async () => {
  const {page} = workbench
  await workbench.write({
    ...Object.fromEntries(Array.from({length: 80}, (_, index) => [`file ${index}.txt`, ""])),
    "z.md": "far below",
  })
  await page.getByRole("tab", {name: "File search"}).click()
  await page.getByRole("textbox", {name: "File search"}).fill("z.md")
  await page.locator(".search-results").getByText("z.md").click()
  await page.waitForSelector('.tab.active[data-tab-path$="/z.md"]')
  await page.getByRole("navigation").getByRole("button", {name: "Local files"}).click()
  const row = page.locator('.file-tree-row[data-file-path$="/z.md"]')
  await until(() =>
    row.evaluateAll(([row]) => {
      const box = row?.getBoundingClientRect()
      // The row is in view only when the element at its middle belongs to it; a row that is
      // missing, clipped or covered makes the wait go on.
      return box && row!.contains(document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2))
    }),
  )
})
