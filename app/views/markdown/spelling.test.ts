/*
 * Starts the whole workbench with spell checking on and reads the words from the page's CSS
 * highlight, where the marks are ranges and not elements. Marks appear some time after the text,
 * so the tests poll for them.
 */
import type {Page} from "playwright-core"
import {expect, it} from "vitest"
import {startWorkbench} from "../../../testing/workbench"

/** The words that the page underlines. */
const marked = (page: Page) =>
  page.evaluate(() => [...(CSS.highlights.get("qz-misspelled") ?? [])].map(String))

// The front matter, the table and all of the second part hold odd words too, such as "titel",
// "tabel" and "cnst"; the expected list shows that only the three in the paragraph are marked.
it("underlines misspelled words in prose, but neither code nor names of files, nor a word that is being typed", async () => {
  const prose = "A wrnog wrod, **agian** well-made: “don’t” 使用nihao, notes.md.\n\n| tabel |\n| - |\n| x |"
  const rest = "`cnst` <spam> [link](htp://exmaple.org/fiel) $xyzzy$\n\n```\ncnst\n```\n\nend\n"
  const workbench = await startWorkbench({
    files: {"a.md": `---\ntitel: a\n---\n\n${prose}\n\n${rest}`},
    settings: {"editor.preferences": {spellcheck: true}},
  })
  const {page} = workbench
  await workbench.open("a.md")
  await expect.poll(() => marked(page)).toEqual(["wrnog", "wrod", "agian"])
  await workbench.text.getByText("end").click()
  await page.keyboard.press("End")
  // No space follows yet, so the caret still touches the word and it counts as unfinished. The
  // space typed later ends it.
  await page.keyboard.type(" wnat")
  expect(await marked(page)).toEqual(["wrnog", "wrod", "agian"])
  await page.keyboard.type(" ")
  await expect.poll(() => marked(page)).toEqual(["wrnog", "wrod", "agian", "wnat"])
})

it("offers to call a misspelled word right, and then does so", async () => {
  const workbench = await startWorkbench({
    files: {"a.md": "right\n\nwrnog\n"},
    settings: {"editor.preferences": {spellcheck: true}},
  })
  const {page} = workbench
  await workbench.open("a.md")
  const menu = page.locator(".qz-context-menu")
  const entry = menu.getByRole("menuitem", {name: "Add “wrnog” to the whitelist"})
  const openMenu = async (word: string) => {
    await workbench.text.getByText(word).click({button: "right", position: {x: 10, y: 10}})
    await menu.first().waitFor()
  }
  await openMenu("right")
  // Counting at once is enough, as openMenu has waited for the menu.
  expect(await entry.count()).toBe(0)
  await page.keyboard.press("Escape")
  await openMenu("wrnog")
  await entry.click()
  await expect
    .poll(async () => {
      // Each round opens the menu anew and closes it again, so that the next right click starts
      // without one.
      await openMenu("wrnog")
      const isOffered = await entry.isVisible()
      await page.keyboard.press("Escape")
      return isOffered
    })
    .toBe(false)
  expect(await marked(page)).toEqual([])
})
