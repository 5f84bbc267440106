/*
 * Drives the card of properties in a real page with clicks and keys, and compares the document's
 * text afterwards. `open` takes a note in which "|" marks the caret, and `text` gives the note
 * back with the same mark, so one string checks both content and caret. `yaml` cuts that down to
 * the lines between the fences. All tests share one page, so each sets its own note first.
 */
import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {failure, failureWords} from "../../../../packages/core"
import {eventually} from "../../../../testing/eventually"
import {useVisualPage} from "../../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})

const cell = (row: number, column: "key" | "value") =>
  page.locator(`[data-property-index="${row}"] [data-front-matter-cell="${column}"]`)
/**
 * Drops the caret's mark, then splits at the fences: "---\na: 1\n---\n" gives an empty piece, "a:
 * 1\n" and the rest, so index 1 holds the properties.
 */
const yaml = async () => (await text()).replace("|", "").split("---\n")[1]

describe("the card of properties", () => {
  it("changes a value and nothing else, and goes on to the next one", async () => {
    await open("---\ntitle: Old # mine\ntags: [a, b, c]\ncount: 3\n---\n\ntext|")
    await cell(0, "value").click()
    await page.keyboard.type("New")
    await press("Tab")
    expect(await yaml()).toBe("title: New # mine\ntags: [a, b, c]\ncount: 3\n")
    // Tab went from the title's value to the next cell, the name "tags". Opening a cell selects
    // its text, so typing replaces the name.
    await page.keyboard.type("labels")
    await press("Enter")
    expect(await yaml()).toBe("title: New # mine\nlabels: [a, b, c]\ncount: 3\n")
    // One undo for the name and one for the value: each commit is a step of its own.
    await press("Control+z", "Control+z")
    expect(await yaml()).toBe("title: Old # mine\ntags: [a, b, c]\ncount: 3\n")
    await page.locator(".qz-front-matter-tag-remove").nth(1).click()
    expect(await yaml()).toBe("title: Old # mine\ntags: [a, c]\ncount: 3\n")
  })

  it("goes on with a value when somebody types after Enter", async () => {
    await open("---\na: one\n---\n\ntext|")
    await cell(0, "value").click()
    await page.keyboard.type("two")
    await press("Enter")
    // Enter left the focus on the closed cell. The "f" opens it again with the caret behind "two",
    // where a click would have selected the text.
    await page.keyboard.type("fold it")
    await press("Enter")
    expect(await text()).toBe("---\na: twofold it\n---\n\ntext|")
  })

  it("stores what is being typed when it is asked for, and the caret stays", async () => {
    await open("---\na: one\n---\n\ntext|")
    await cell(0, "value").click()
    await press("End")
    await page.keyboard.type(" two")
    await page.evaluate(() => visual.getContent())
    expect(await yaml()).toBe("a: one two\n")
    // The cell must still be open with its caret at the end, or this would not follow "one two".
    await page.keyboard.type(" three")
    await press("Enter")
    expect(await yaml()).toBe("a: one two three\n")

    await cell(0, "value").click()
    await page.keyboard.type("four")
    await page.locator(".qz-front-matter-card").hover()
    // Not awaited yet, as the promise settles only when the button below calls the replaced
    // `writeText`.
    const copied = page.evaluate(
      () =>
        new Promise(resolve => {
          navigator.clipboard.writeText = async text => resolve(text)
        }),
    )
    await page.click('[data-action="front-matter-copy"]')
    expect(await copied).toBe("---\na: four\n---")
  })

  it("saves a value while one is at it, and Escape gives it up", async () => {
    await open("---\na: one\n---\n\ntext|")
    await cell(0, "value").click()
    await page.keyboard.type("two")
    // Looks at the editor's state directly instead of asking for the content, so that it is the
    // pause in typing which stores the value.
    await eventually(async () =>
      expect(await page.evaluate(() => visual.view.state.sliceDoc())).toMatch("a: two\n"),
    )
    await page.keyboard.type(" three")
    await press("Escape")
    // Escape goes back to the text from when the cell was opened, not to "two", which was stored
    // in between.
    expect(await yaml()).toBe("a: one\n")
  })

  it("leaves the keyboard in a value while others add and remove properties", async () => {
    const write = (properties: string) =>
      page.evaluate(text => {
        // What was typed is stored first, so the text from outside meets a cell with nothing
        // unsaved.
        visual.flushCellInputs()
        visual.synchronizeContent(text)
      }, `---\n${properties}---\n\ntext`)
    await open("---\na: one\nb: two\n---\n\ntext|")
    await cell(1, "value").click()
    await press("End")
    // Each entry has the new properties and the row where "b" then stands: moved down by a new
    // one, moved to the top, and left alone.
    for (const [others, row] of [
      ["new: 1\na: one\nb: two\nlast: 2\n", 2],
      ["b: two\na: one\n", 0],
      ["b: two\n", 0],
    ] as const) {
      await write(others)
      await page.keyboard.type("!")
      expect(await cell(row, "value").locator("textarea").inputValue()).toMatch(/^two!+$/)
      // Takes the "!" away again, so that the next round's text, which has "two", agrees with the
      // cell.
      await press("Backspace")
    }
    // Here the open value itself changes. Nothing unsaved is in the cell, so it takes "too", and
    // the caret stays at the end for the full stop.
    await write("b: too\n")
    await page.keyboard.type(".")
    await press("Enter")
    expect(await yaml()).toBe("b: too.\n")

    await press("Enter")
    // The property being edited is gone, so its cell closes and the card takes the focus. Typing
    // then starts a paragraph below the properties.
    await write("a: one\n")
    await page.keyboard.type("not in the text")
    expect(await text()).toBe("---\na: one\n---\n\nnot in the text|\n\ntext")
  })

  it("shows its source on Enter, and the caret is in that", async () => {
    await open("---\na: one\n---\n\n|text")
    await press("ArrowUp", "Enter", "b")
    expect(await text()).toBe("---\nb|a: one\n---\n\ntext")
  })

  it("tells what it can't take, and keeps it", async () => {
    await open("---\ncount: 3\n---\n\ntext|")
    await cell(0, "value").click()
    await page.keyboard.type("[1")
    await press("Enter")
    expect(await page.getByRole("alert").textContent()).toBe(failureWords(failure("scalarExpected"), "zh-CN"))
    expect(await yaml()).toBe("count: 3\n")
    // The refused "[1" was never stored, so Escape finds "3" both as the original and in the
    // document, and closes without writing.
    await press("Escape")
    expect(await cell(0, "value").textContent()).toBe("3")
  })

  it("shows what is wrong with its source, above and below it", async () => {
    await open("---\na: b: c\n---\n\ntext|")
    const alert = page.locator(".qz-front-matter-error")
    expect(await alert.textContent()).toMatch("YAML")
    await page.locator(".qz-front-matter-card").hover()
    await page.click('[data-action="front-matter-source"]')
    await settle()
    expect(await text()).toBe("---\n|a: b: c\n---\n\ntext")
    expect(await alert.isVisible()).toBe(true)
    // Three times Backspace turns "a: b: c" into "a: b", which parses, and the message goes.
    await press("End", "Backspace", "Backspace", "Backspace")
    expect(await alert.isVisible()).toBe(false)
    expect(await yaml()).toBe("a: b\n")
  })
})

describe("no key makes text of properties", () => {
  // What follows the properties differs: a heading after an empty line, text directly below the
  // fence, and nothing at all, where a new paragraph has to be made.
  const cases = [
    ["---\na: 1\n---\n\n# B", "---\na: 1\n---\n\n# x|B"],
    ["---\na: 1\n---\nb", "---\na: 1\n---\nx|b"],
    ["---\na: 1\n---", "---\na: 1\n---\n\nx|"],
  ] as const
  for (const [note, typed] of cases)
    it(JSON.stringify(note), async () => {
      await page.evaluate(note => {
        visual.setContent(note)
        visual.focus()
      }, note)
      await settle()
      await page.keyboard.type("x")
      await settle()
      expect(await text()).toBe(typed)
      // After the "x" is undone, Enter at the very start must not push the opening fence down.
      await press("Control+z", "Control+Home", "Enter")
      expect((await text()).startsWith("---\na: 1\n---")).toBe(true)
    })
})
