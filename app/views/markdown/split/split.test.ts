/*
 * Drives the split view in one workbench that all tests share: it is opened once, with source and
 * page side by side, and the last test restarts it. The tests therefore depend on their order and
 * on each leaving the split view open. Positions are compared in pixels with some tolerance, since
 * the halves draw the same chapter at different heights.
 */
import {beforeAll, expect, it} from "vitest"
import {startWorkbench, type Workbench} from "../../../../testing/workbench"

let workbench: Workbench
beforeAll(async () => {
  // In the source a chapter is as high as its formula, on the page as its long lines.
  const chapter = (number: number) =>
    `## Chapter ${number}\n\n${"long line ".repeat(number % 2 ? 120 : 5)}\n\n$$\n${"x\n".repeat(number % 3 ? 2 : 20)}$$\n\n`
  const text = Array.from({length: 20}, (_, index) => chapter(index + 1)).join("")
  workbench = await startWorkbench({files: {"a.md": text}})
  await workbench.open("a.md")
  await workbench.page.keyboard.press("Control+Shift+2")
  await workbench.page.locator(".markdown-source .cm-content >> visible=true").waitFor()
})

/**
 * Only the visible scroller counts; others of that class may be in the page.
 */
const half = (name: string) => workbench.page.locator(`.markdown-${name} .cm-scroller >> visible=true`)

/** Pixels between the top of a half and a heading in it; far away while that isn't drawn. */
const distance = (name: string, heading: string) =>
  half(name).evaluate((scroller, heading) => {
    // Matches the end of the line because the source shows "## " before the heading. "Chapter 2"
    // doesn't match "Chapter 12" this way.
    const line = [...scroller.querySelectorAll(".cm-line")].find(({textContent}) =>
      textContent?.endsWith(heading),
    )
    return line ? line.getBoundingClientRect().top - scroller.getBoundingClientRect().top : 1e6
  }, heading)

it("shows the same chapter in both halves, and what is typed in one of them", async () => {
  const {page, application} = workbench
  await page.locator(".explorer .outline-row", {hasText: "Chapter 12"}).click()
  const isAtTop = async (name: string) => Math.abs(await distance(name, "Chapter 12")) < 60
  await application.until(async () => (await isAtTop("source")) && (await isAtTop("wysiwyg")))
  await page.keyboard.press("End")
  await page.keyboard.type(" changed")
  await half("wysiwyg").getByText("Chapter 12 changed").waitFor()
  expect(Math.abs(await distance("wysiwyg", "Chapter 12 changed"))).toBeLessThan(60)

  // By the wheel, the page follows the source.
  const box = (await half("source").boundingBox())!
  await page.mouse.move(box.x + 50, box.y + 100)
  // While the heading isn't drawn, its distance is 1e6 and a turn scrolls the full 200 pixels.
  // Near the end only the rest is scrolled: at 130 pixels, 130. The limit of 40 turns keeps a
  // stuck view from looping forever.
  for (let turns = 0; turns < 40 && (await distance("source", "Chapter 15")) > 5; turns++) {
    const rest = await distance("source", "Chapter 15")
    await page.mouse.wheel(0, Math.min(rest, 200))
    // Gives the page a frame to handle the wheel before the next measurement.
    await page.waitForFunction(() => new Promise(resolve => requestAnimationFrame(() => resolve(true))))
  }
  await application.until(
    async () =>
      Math.abs((await distance("source", "Chapter 15")) - (await distance("wysiwyg", "Chapter 15"))) < 60,
  )
})

it.each([750, 1040])(
  "has both halves above each other where a window of %i px leaves little room",
  async width => {
    const {page, application} = workbench
    // The size is taken first and set again at the end, as the next test uses the same window.
    // Where Playwright has no viewport size, the page is asked.
    const size =
      page.viewportSize() ?? (await page.evaluate(() => ({width: innerWidth, height: innerHeight})))
    await page.setViewportSize({width, height: 600})
    await application.until(async () => {
      const [above, below] = [await half("source").boundingBox(), await half("wysiwyg").boundingBox()]
      return above!.height > 200 && below!.height > 200 && below!.y + below!.height <= 600
    })
    await page.setViewportSize(size)
  },
)

it("comes back after a restart", async () => {
  // Nothing is opened or switched after the start, so both halves must come from what was
  // remembered.
  await workbench.quit()
  await workbench.start()
  await half("source").waitFor()
  await half("wysiwyg").waitFor()
})
