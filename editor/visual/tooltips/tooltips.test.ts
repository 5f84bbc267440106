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
  await open(`a[^1] b|\n\n[^1]: ${"word ".repeat(200)}`)
  const tooltip = page.locator(".qz-footnote-tooltip")
  await page.locator(".qz-footnote-reference").click()
  await settle()
  expect(await text()).toMatch(/^a\[\^1\]\| b/)
  const {width, height} = (await tooltip.boundingBox())!
  expect(width).toBeLessThan(500)
  expect(height).toBeGreaterThan(100)
  await page.mouse.move(1, 1)
  await press("ArrowRight")
  expect(await tooltip.count()).toBe(0)
})

it("shows a formula beside its source, or what is wrong with it", async () => {
  await open("$x^2|$ b")
  const tooltip = page.locator("vk-tooltip:not([hidden])")
  await expect.poll(() => tooltip.locator("annotation").textContent()).toBe("x^2")
  await page.keyboard.type("+\\frac{1}{")
  await expect.poll(() => tooltip.textContent()).toMatch("at end of input")
  await press("End")
  await expect.poll(() => tooltip.count()).toBe(0)
})
