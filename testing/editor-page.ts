import type {BrowserContextOptions, Locator, Page} from "playwright-core"
import {afterAll, beforeAll} from "vitest"
import {openPage} from "./browser"

/** The page of the test file at hand. */
export let page: Page

const useEditorPage = (path: string) => (options?: BrowserContextOptions) => {
  beforeAll(async () => {
    page = await openPage(path, options)
    await page.waitForFunction(() => window.editor)
  })
  afterAll(() => page?.context().close())
}

/** Opens the editor with all its menus in a page for all tests of a file. */
export const useMenusPage = useEditorPage("dev/menus/index.html")

/** The same for an editor that is only written in. */
export const useTypingPage = useEditorPage("dev/typing/index.html")

/** Shows a text with the caret where "|" stands, or with what is between two of them selected. */
export const show = (marked: string) => page.evaluate(marked => window.setMarkedText(marked), marked)

/** The text with the caret or selection marked in the same way. */
export const text = () => page.evaluate(() => window.markedText())

export async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key)
}

/** Moves the pointer in a straight line from where it was last, as slowly as a hand does by the page's clock. */
export async function movePointerTo(target: Locator) {
  await target.waitFor()
  const from = await page.evaluate(() => {
    const {left, top, width, height} = [...document.querySelectorAll(":hover")]
      .at(-1)!
      .getBoundingClientRect()
    return {x: left + width / 2, y: top + height / 2}
  })
  const box = (await target.boundingBox())!
  const to = {x: box.x + box.width / 2, y: box.y + box.height / 2}
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  for (let step = 1; step <= 20; step++) {
    const along = (start: number, end: number) => start + ((end - start) * step) / 20
    await page.mouse.move(along(from.x, to.x), along(from.y, to.y))
    await page.clock.runFor(40)
  }
  await page.clock.resume()
}
