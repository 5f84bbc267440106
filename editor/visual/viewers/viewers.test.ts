/*
 * Tests the viewers for formulas and pictures in a shared browser page: the limits of zooming, the
 * keys, the path of the focus and the clearing up. Formulas are opened with the button of their
 * block, pictures by calling the viewers' own functions inside the page.
 */
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})

const focusedTitle = () => page.evaluate(() => (document.activeElement as HTMLElement).title)

it("shows a formula enlarged, zooms it within bounds and gives the focus back", async () => {
  await open("a|\n\n$$\nb\n$$")
  // As in the application.
  await page.addStyleTag({content: "* {box-sizing: border-box}"})
  await press("ArrowDown")
  await page.click("[data-action='diagram-preview']")
  const formula = page.locator(".qz-math-viewer-formula")
  const zoom = () => formula.evaluate(element => Number(element.style.zoom))
  // The formula is small, so its fit stops at 2. The check polls because the viewer opens some
  // time after the click.
  await expect.poll(zoom).toBe(2)
  const isWhole = formula.locator(".katex-display").evaluate(box => box.scrollWidth <= box.clientWidth)
  expect(await isWhole).toBe(true)
  await press("+", "-", "-", "-")
  // One step in and three out: 2 × 1.25 × 0.512 = 1.28.
  expect(await zoom()).toBeCloseTo(2 * 1.25 * 0.8 ** 3)
  // The factor starts at 0.64 and would pass 16 with the fifteenth press, so twenty surely meet
  // the limit: 16 × 2 = 32.
  for (let step = 0; step < 20; step++) await page.keyboard.press("+")
  expect(await zoom()).toBe(32)
  await press("0")
  expect(await zoom()).toBe(2)

  // From the overlay itself, going back wraps to the close button, its last stop. The first Tab
  // then leads to the viewport, the second to the first zoom button.
  await press("Shift+Tab")
  expect(await focusedTitle()).toBe("关闭 (Esc)")
  await press("Tab", "Tab")
  expect(await focusedTitle()).toBe("缩小")
  await press("Escape")
  expect(await page.locator(".qz-image-viewer").count()).toBe(0)
  expect(await page.evaluate(() => document.activeElement!.className)).toBe("qz-rendered-block")
})

const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"><rect width="100" height="50"/></svg>',
)}`

it("shows a picture, which keys zoom and move, and tells of one that can't be decoded", async () => {
  await page.evaluate(async src => {
    const {openLightbox} = await loadViewers()
    openLightbox({src, caption: "A picture", locale: "en"})
  }, picture)
  const image = page.locator(".viewer-canvas img")
  const width = async () => (await image.boundingBox())!.width
  await image.waitFor()
  const initial = await width()
  // A step in multiplies the width by 1.2 and a step out divides by it, so 1.2 is left.
  await press("=", "=", "-")
  expect(await width()).toBeCloseTo(initial * 1.2, 0)
  const {x} = (await image.boundingBox())!
  await press("ArrowLeft")
  expect((await image.boundingBox())!.x).toBeCloseTo(x - 20, 0)
  expect(await page.getByTitle("Rotate left").count()).toBe(1)
  await press("0", "Escape")
  expect(await page.locator(".qz-image-viewer").count()).toBe(0)

  const message = await page.evaluate(async () => {
    const {createImageViewerCanvas} = await loadViewers()
    // The error event of an image comes after the call has returned, so the inner canvas is set
    // when onError reads it.
    const canvas = await new Promise<ReturnType<typeof createImageViewerCanvas>>(resolve => {
      const canvas = createImageViewerCanvas({
        element: document.body,
        src: "data:image/png;base64,AA==",
        onError: () => resolve(canvas),
      })
    })
    canvas.destroy()
    // A second call must do nothing, not fail.
    canvas.destroy()
    return document.querySelectorAll(".qz-image-viewer-canvas").length
  })
  expect(message).toBe(0)
})

it("goes with the block that it shows, and leaves the keyboard to the text", async () => {
  const errors: Error[] = []
  page.on("pageerror", error => errors.push(error))
  await open("a|\n\n$$\nb\n$$")
  await press("ArrowDown")
  await page.click("[data-action='diagram-preview']")
  const viewer = page.locator(".qz-image-viewer")
  await viewer.waitFor()
  // The new content no longer has the formula, so its viewer must close by itself.
  await page.evaluate(() => visual.synchronizeContent("a"))
  await viewer.waitFor({state: "detached"})
  await page.keyboard.type("c")
  await expect.poll(editor.text).toMatch("c|")
  expect(errors).toEqual([])
})
