/*
 * Tests the tooltips of footnotes, formulas and wiki links in a browser page that the tests share.
 * Each one opens its own text, in which "|" stands for the caret, and checks when the tooltip
 * comes and goes.
 */
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})

it("opens a long footnote at its mark, wrapped within the window, while the caret stays there", async () => {
  // The note has 1000 characters, so it can only stay narrower than 500 pixels by growing in
  // height.
  await open(`a[^1] b|\n\n[^1]: ${"word ".repeat(200)}`)
  const tooltip = page.locator(".qz-footnote-tooltip")
  await page.locator(".qz-footnote-reference").click()
  await settle()
  expect(await text()).toMatch(/^a\[\^1\]\| b/)
  const {width, height} = (await tooltip.boundingBox())!
  expect(width).toBeLessThan(500)
  expect(height).toBeGreaterThan(100)
  // Takes the pointer off the mark, so that only the caret holds the footnote open until the arrow
  // key moves it.
  await page.mouse.move(1, 1)
  await press("ArrowRight")
  expect(await tooltip.count()).toBe(0)
})

it("shows a formula beside its source, or what is wrong with it", async () => {
  await open("$x^2|$ b")
  const tooltip = page.locator("vk-tooltip:not([hidden])")
  await expect.poll(() => tooltip.locator("annotation").textContent()).toBe("x^2")
  // The second brace stays open, which makes the formula invalid.
  await page.keyboard.type("+\\frac{1}{")
  await expect.poll(() => tooltip.textContent()).toMatch("at end of input")
  await press("End")
  await expect.poll(() => tooltip.count()).toBe(0)
})

it("shows what a link leads to, but not while somebody writes in it", async () => {
  // With the page's clock installed, runFor below can pass 400 ms at once.
  await page.clock.install()
  await open("a\n\n[[Some note]] b|")
  const preview = page.locator(".qz-wiki-preview")
  await page.locator(".qz-wiki-link").hover()
  await preview.waitFor()
  await page.mouse.down()
  await page.mouse.up()
  await preview.waitFor()
  await page.keyboard.type("xy")
  expect(await preview.count()).toBe(0)
  await settle()
  // Longer than a preview takes to open.
  await page.clock.runFor(400)
  expect(await preview.count()).toBe(0)
  const box = (await page.locator(".qz-wiki-source").boundingBox())!
  await page.mouse.move(box.x + 30, box.y + box.height / 2)
  await preview.waitFor()
  await page.mouse.move(1, 1)
  await preview.waitFor({state: "detached"})
})
