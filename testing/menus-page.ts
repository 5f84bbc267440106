import type {BrowserContextOptions, Page} from "playwright-core"
import {afterAll, beforeAll} from "vitest"
import {openPage} from "./browser"

/** The page of the test file at hand. */
export let page: Page

/** Opens the editor with all its menus in a page for all tests of a file. */
export function useMenusPage(options?: BrowserContextOptions) {
  beforeAll(async () => {
    page = await openPage("dev/menus/index.html", options)
    await page.waitForFunction(() => window.editor)
  })
  afterAll(() => page?.context().close())
}

/** Shows a text with the caret where "|" stands, or with what is between two of them selected. */
export const show = (marked: string) => page.evaluate(marked => window.setMarkedText(marked), marked)

/** The text with the caret or selection marked in the same way. */
export const text = () => page.evaluate(() => window.markedText())

export async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key)
}
