/*
 * Tries the selection toolbar in a browser page: when it shows, whether focus and selection
 * outlast its buttons, and whether it works in a table's cell. In the marked texts the bars
 * enclose the selection, and a single bar is the caret.
 */
import {expect, it} from "vitest"
import {page, text, useMenusPage} from "../../../testing/editor-page"

useMenusPage()

const bar = () => page.getByRole("toolbar", {name: "Text format"})
/**
 * The bar refreshes in an animation frame, so a check has to wait; the second frame comes after
 * that refresh.
 */
const frames = () =>
  page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve))))

async function isShownFor(marked: string) {
  await page.evaluate(marked => window.setMarkedText(marked), marked)
  await frames()
  return bar().isVisible()
}

it("shows above text that can be formatted, when the user wants it", async () => {
  expect(await isShownFor("one |two|")).toBe(true)
  expect(await isShownFor("one `|two|`")).toBe(true)
  expect(await isShownFor("one|  |two")).toBe(false)
  expect(await isShownFor("```\n|one|\n```")).toBe(false)
  // Brings the bar back first, so that its hiding below can be put down to the preference.
  expect(await isShownFor("one |two|")).toBe(true)
  await page.evaluate(() => window.editor.updatePreferences({selectionMenu: false}))
  await bar().waitFor({state: "hidden"})
  // Restored for the tests that follow.
  await page.evaluate(() => window.editor.updatePreferences({selectionMenu: true}))
})

it("keeps the selection, so that one format follows the other", async () => {
  await isShownFor("one |two|")
  await bar().getByRole("button", {name: "Bold"}).click()
  await bar().getByRole("button", {name: "Text size"}).click()
  await page.getByRole("button", {name: "24px"}).click()
  await bar().getByRole("button", {name: "Text colour"}).click()
  await page.getByTitle("#ff0000").click()
  // The colour joins the span that the size had made, and the text inside is still selected.
  expect(await text()).toBe('one <span style="font-size:24px;color:#ff0000">**|two|**</span>')
  await bar().getByRole("button", {name: "Text colour"}).click()
  await page.keyboard.press("Escape")
  await page.getByTitle("#ff0000").waitFor({state: "detached"})
  // Typing replaces the selected word, which shows that Escape closed the palette without losing
  // focus or selection.
  await page.keyboard.type("three")
  expect(await text()).toContain("**three|**")
})

it("formats text in a table's cell", async () => {
  await page.evaluate(() => window.editor.setContent("| a |\n| - |\n| word |\n"))
  await page.locator("td", {hasText: "word"}).dblclick()
  await bar().getByRole("button", {name: "Bold"}).click()
  await expect.poll(() => page.evaluate(() => window.editor.getContent())).toContain("**word**")
})
