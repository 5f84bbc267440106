/*
 * Checks the outline panel in a running workbench and, in the last test, the row functions alone.
 * The other tests share one workbench and build on each other: what the second types into a
 * heading is still expected by the fourth, so their order matters.
 */
import {beforeAll, expect, it} from "vitest"
import {startWorkbench, type Workbench} from "../../../testing/workbench"
import {openRows, outlineRows} from "./outline-rows"

let workbench: Workbench
beforeAll(async () => {
  const filler = "text\n\n".repeat(40)
  workbench = await startWorkbench({
    files: {
      "a.md": `# One\n\n### Same\n\n${filler}## Two\n\n### Same\n\n${filler}# Three\n\n### Same\n\n${filler}`,
      "b.md": "# One\n\n# Two\n\n# Three",
    },
    // Left by a larger window.
    stored: {"appConfig/layout.json": {"layout.outlineHeight": 5000}},
  })
})

it("leaves the files their room", async () => {
  const {height} = (await workbench.page.locator(".file-tree").boundingBox())!
  // The stored outline height of 5000 is more than the window has, so it must give way to the file
  // tree.
  expect(height).toBeGreaterThan(80)
})

const labels = () => workbench.page.locator(".explorer .outline-label").allInnerTexts()
const all = ["One", "Same", "Two", "Same", "Three", "Same"]

it("leads to the right one of equal headings, in the page and in the source, and keeps up with the typing", async () => {
  await workbench.open("a.md")
  const {page, application} = workbench
  await application.until(async () => (await labels()).join() === all.join())
  // The first round types in the page, the second in the source, where the heading already ends in
  // one `!`.
  for (const typed of ["!", "!!"]) {
    if (typed === "!!") {
      await page.keyboard.press("Control+Shift+3")
      await page.locator(".markdown-source .cm-content >> visible=true").waitFor()
    }
    // Picks the last of three equal headings. If the jump led to another one, the `!` would turn
    // up in an earlier label, which the comparison below would notice.
    await page.locator(".explorer .outline-row", {hasText: "Same"}).nth(2).click()
    await page.keyboard.press("End")
    await page.keyboard.type("!")
    await application.until(async () => (await labels()).at(-1) === `Same${typed}`)
    expect((await labels()).slice(0, -1)).toEqual(all.slice(0, -1))
  }
})

it("marks the heading that was chosen, but none of the next note", async () => {
  const {page, application} = workbench
  const marked = () => page.locator(".explorer .outline-row[aria-selected=true]").allInnerTexts()
  await page.locator(".explorer .outline-row", {hasText: "Three"}).click()
  expect(await marked()).toEqual(["Three"])
  await workbench.open("b.md")
  await application.until(async () => (await labels()).join() === "One,Two,Three")
  // "Three" has the key "1" in `a.md`, and so has "Two" in `b.md`. A mark kept by key alone would
  // move over to it.
  expect(await marked()).toEqual([])
  await workbench.open("a.md")
  await application.until(async () => (await labels()).length > 3)
})

it("remembers after a restart which headings were closed", async () => {
  await workbench.page
    .locator(".explorer .outline-row", {hasText: "One"})
    .locator(".wb-tree-switcher")
    .click()
  // Closing "One" hides its "Same" as well as "Two" with the "Same" below that.
  expect(await labels()).toEqual(["One", "Three", "Same!!"])
  await workbench.quit()
  await workbench.start()
  await workbench.open("a.md")
  await workbench.application.until(async () => (await labels()).length)
  expect(await labels()).toEqual(["One", "Three", "Same!!"])
})

it("shows what stands below open headings only", () => {
  const leaf = (label: string) => ({id: label, label, children: []})
  const rows = outlineRows([{...leaf("a"), children: [leaf("b"), leaf("c")]}, leaf("d")])
  // The keys are "0" for a, "0.0" and "0.1" for b and c, and "1" for d. Closing a hides only the
  // two below it.
  expect(openRows(rows, new Set()).map(({key}) => key)).toEqual(["0", "1"])
  expect(openRows(rows, new Set(["0"])).map(({key}) => key)).toEqual(["0", "0.0", "0.1", "1"])
})
