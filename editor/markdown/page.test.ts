/*
 * Walks through the demo page in one browser session, where each step builds on the state before
 * it.
 */
import {expect, it} from "vitest"
import {openPage} from "../../testing/browser"

it("shows a note whose contents lead to its headings and whose syntax can be switched", async () => {
  const page = await openPage("dev/markdown/index.html")
  await page.waitForSelector("[data-ready]")

  await page.click('.outline-text:has-text("Packing")')
  const heading = page.locator("#packing")
  // The top is measured from the viewport, so 0 to 199 means that the click has scrolled the
  // heading into view.
  const top = await heading.evaluate(element => element.getBoundingClientRect().top)
  expect(top).toBeGreaterThanOrEqual(0)
  expect(top).toBeLessThan(200)
  await page.click(".pm-footnote-content >> nth=0")
  await page.waitForSelector(".qz-footnote-definition:target")

  expect(await page.locator("#document table").count()).toBe(1)
  await page.uncheck('[name="extended.tables"]')
  expect(await page.locator("#document table").count()).toBe(0)
  await page.uncheck('[name="html"]')
  // Tags show up in textContent only once they are rendered as text.
  expect(await page.locator("#document").textContent()).toContain("<summary>")
})
