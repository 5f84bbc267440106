import type {BrowserContextOptions, Page} from "playwright-core"
import {afterAll, beforeAll} from "vitest"
import type {} from "../dev/visual/main"
import {openPage} from "./browser"

/** Opens the visual editor alone in a page for all tests of a file. */
export function useVisualPage(options?: BrowserContextOptions) {
  let page!: Page
  beforeAll(async () => {
    page = await openPage("dev/visual/index.html", options)
  })
  afterAll(() => page.context().close())

  /** Waits until the editor has drawn what follows from the last key or click. */
  const settle = () =>
    page.evaluate(async () => {
      await new Promise(resolve => setTimeout(resolve))
      await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
    })

  return {
    get page() {
      return page
    },
    settle,

    /** Opens a text with the caret where "|" stands. */
    async open(marked: string) {
      await page.evaluate(marked => {
        const {view} = visual
        const caret = marked.indexOf("|")
        visual.setContent(marked.replace("|", ""))
        view.focus()
        view.dispatch({selection: {anchor: Math.max(0, caret)}})
      }, marked)
      await settle()
    },

    async press(...keys: string[]) {
      for (const key of keys) await page.keyboard.press(key)
      await settle()
    },

    /** The text with the caret in it, or with what is selected between "‹" and "›". */
    text: () =>
      page.evaluate(() => {
        const {doc, selection} = visual.view.state
        const {from, to, empty} = selection.main
        const [before, selected, after] = [
          doc.sliceString(0, from),
          doc.sliceString(from, to),
          doc.sliceString(to),
        ]
        return empty ? `${before}|${after}` : `${before}‹${selected}›${after}`
      }),

    /** What the page shows of the document, line by line. */
    shown: () =>
      page.evaluate(() =>
        [...visual.view.contentDOM.querySelectorAll(":scope > .cm-line:not(.qz-block-separator)")]
          .map(line => line.textContent)
          .join("\n"),
      ),
  }
}
