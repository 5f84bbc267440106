/*
 * Drives the editor in a real page and measures what a selection looks like there. The first test
 * compares the boxes of the drawn marks with those of the tables, the second reads computed styles
 * of whatever has the focus, and the third counts on pixels of a screenshot. All share one
 * `editor`, so each test opens its own text first; the expectations take the bar in that text for
 * the cursor.
 */
import {expect, it} from "vitest"
import {useVisualPage} from "../testing/visual-page"

const editor = useVisualPage()

it("covers the blocks that a selection begins and ends with, and nothing that it leaves out", async () => {
  const table = "<table><tr><td>a</td></tr></table>"
  const text = `${table}\n\nte|xt\n\n${table}`
  await editor.open(text)
  /** Which of the tables are covered as a whole, and which in part. */
  const covered = () =>
    editor.page.evaluate(() => {
      const places = (selector: string) =>
        Array.from(document.querySelectorAll(selector), element => element.getBoundingClientRect())
      // The framework's marks and those of `coverEnds` carry the same class, so both are measured.
      const marks = places(".cm-selectionBackground")
      return places(".qz-table-widget").map(({top, bottom}) => {
        // The marks count as one span, from the highest top to the lowest bottom. Without marks it
        // runs from Infinity to -Infinity, and every table answers "no".
        const begin = Math.min(...marks.map(mark => mark.top))
        const end = Math.max(...marks.map(mark => mark.bottom))
        if (end <= top || begin >= bottom) return "no"
        // One pixel is allowed for rounding: marks from 101 to 139 still cover a table from 100 to
        // 140.
        return begin <= top + 1 && end >= bottom - 1 ? "whole" : "part"
      })
    })
  await editor.press("Control+a")
  expect(await covered()).toEqual(["whole", "whole"])
  await editor.open(text)
  await editor.press("Control+Shift+Home")
  expect(await covered()).toEqual(["whole", "no"])
  await editor.open(text)
  await editor.press("Control+Shift+End")
  expect(await covered()).toEqual(["no", "whole"])
  // More than the page holds at a time.
  await editor.open(`|a\n\n${`${table}\n\n`.repeat(200)}b`)
  await editor.press("Control+a")
  // Compared as a set, because how many tables are rendered isn't fixed. With none the set would
  // be empty and the test would fail.
  expect(new Set(await covered())).toEqual(new Set(["whole"]))
})

it("leaves fields within the text the browser's caret, and their selection its colour", async () => {
  await editor.open("te|xt\n\n<table><tr><td>cell</td></tr></table>")
  const look = () =>
    editor.page.evaluate(() => {
      // At first the focused element is the editor's own content, after the click the field around
      // the cell.
      const {caretColor} = getComputedStyle(document.activeElement!)
      const selection = getComputedStyle(document.activeElement!, "::selection").backgroundColor
      return {hasCaret: caretColor !== "rgba(0, 0, 0, 0)", selection}
    })
  expect((await look()).hasCaret).toBe(false)
  await editor.page.getByText("cell").click()
  await editor.settle()
  expect(await look()).toEqual({hasCaret: true, selection: "rgb(222, 217, 247)"})
})

it("leaves selected text readable in a contrast theme", async () => {
  const {page} = editor
  await page.emulateMedia({forcedColors: "active", colorScheme: "dark"})
  await editor.open("|Selected text")
  await editor.press("Control+a")
  const picture = await page.locator(".cm-line").first().screenshot()
  const shades = await page.evaluate(
    async source => {
      const image = await createImageBitmap(await (await fetch(source)).blob())
      const canvas = new OffscreenCanvas(image.width, image.height).getContext("2d")!
      canvas.drawImage(image, 0, 0)
      // Halfway up the letters.
      const {data} = canvas.getImageData(0, image.height / 2 - 2, 60, 4)
      // Pixels come as four bytes, red, green, blue and alpha, so index 1, 5, 9 and so on are the
      // greens. Their spread is near 0 if letters and background have merged.
      const greens = data.filter((_value, index) => index % 4 === 1)
      return Math.max(...greens) - Math.min(...greens)
    },
    `data:image/png;base64,${picture.toString("base64")}`,
  )
  expect(shades).toBeGreaterThan(100)
  // The page outlives this test, so the emulation has to be taken back.
  await page.emulateMedia({forcedColors: null, colorScheme: null})
})
