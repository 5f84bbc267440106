/*
 * Checks the minimap twice: its geometry with plain numbers, and the real control in a running
 * workbench, where keys scroll the document and a drag or a key changes the width.
 */
import {expect, it} from "vitest"
import {startWorkbench} from "../../../testing/workbench"
import {minimapScrollTarget, minimapViewport} from "./geometry"

const scrolled = (clientHeight: number, scrollHeight: number, scrollTop = 0) => ({
  clientHeight,
  scrollHeight,
  scrollTop,
})

// In the middle case 100 of 500 pixels show, so the box is 20 of 100 high, and half of the
// remaining 80 puts it at 40. The very long document would get a box of 0.03 pixels, which is
// raised to 12, leaving 588 above it.
it.each([
  ["a document that fits", 68, scrolled(500, 300), {height: 68, top: 0}],
  ["the middle", 100, scrolled(100, 500, 200), {height: 20, top: 40}],
  ["the end of a very long one", 600, scrolled(500, 1e7, 1e7), {height: 12, top: 588}],
])("shows where %s is", (_, height, element, box) => expect(minimapViewport(height, element)).toEqual(box))

it("scrolls the middle of the box under the pointer, or the point that was grabbed", () => {
  const element = scrolled(100, 500)
  // (50 - 10) / 80 is half of the 400 pixels to scroll; grabbed at 2 it is 48 / 80, thus 240.
  expect(minimapScrollTarget(50, 100, 20, element)).toBe(200)
  expect(minimapScrollTarget(50, 100, 20, element, 2)).toBe(240)
  expect(minimapScrollTarget(-5, 100, 20, element)).toBe(0)
  // The box fills the miniature and nothing can scroll, so any pointer gives 0.
  expect(minimapScrollTarget(50, 68, 68, scrolled(500, 300))).toBe(0)
})

it("scrolls the document that it stands beside, and keeps its width", async () => {
  const workbench = await startWorkbench({
    files: {"a.md": "text\n\n".repeat(500)},
    settings: {"editor.preferences": {minimap: true}},
  })
  const {page, application} = workbench
  await workbench.open("a.md")
  const position = () =>
    page
      .locator(".markdown-wysiwyg .cm-scroller >> visible=true")
      .first()
      .evaluate(({scrollTop}) => scrollTop)
  const track = page.getByRole("scrollbar", {name: "Document minimap"})
  await track.press("End")
  await application.until(async () => (await track.getAttribute("aria-valuenow")) === "100")
  expect(await position()).toBeGreaterThan(1000)
  await track.press("Home")
  await application.until(async () => (await position()) === 0)

  const handle = (await page.locator(".editor-minimap-resize").boundingBox())!
  await page.mouse.move(handle.x + 3, handle.y + 50)
  await page.mouse.down()
  // Moves 30 pixels to the left, and a little down as a hand would.
  await page.mouse.move(handle.x - 27, handle.y + 60)
  await page.mouse.up()
  const hasWidth = (width: string) =>
    application.until(
      async () => (await page.locator(".editor-minimap").evaluate(({style}) => style.width)) === width,
    )
  await hasWidth("126px")
  await page.locator(".editor-minimap-resize").press("ArrowLeft")
  await hasWidth("118px")
})
