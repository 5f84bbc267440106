/*
 * Tests folding in a real page: by handle and by keys, what is remembered, how the caret passes a
 * fold, and what opens one. The tests share one page, so the remembered folds are cleared before
 * each. Most of them open a text with "|" as the caret, act, wait for the page to settle, and
 * compare the lines shown or the text with its caret.
 */
import type {Page} from "playwright-core"
import {beforeAll, beforeEach, describe, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})
// Without this, a section folded in one test would start folded in the next that has a heading of
// the same name.
beforeEach(() => page.evaluate(() => foldedBlocks.clear()))

/** What the page shows of the document, line by line, without marks. */
const shown = async () =>
  (await editor.shown())
    .trim()
    .replace(/\s*\n\s*/g, "\n")
    .replace(/^# /gm, "")

/** Clicks the toggle beside the line with a text. */
async function toggle(line: string) {
  // The handle is looked for only after the pointer is over the line. The text may match several
  // lines, and the first one counts.
  await page.locator(".cm-line", {hasText: line}).first().hover()
  await page.locator(".qz-block-fold-handle").click()
  await settle()
}

/**
 * The keys come in the order in which the blocks were folded.
 */
const remembered = () => page.evaluate(() => [...foldedBlocks])

const note = "# One\n\nfirst\n\n## Inner\n\ninner\n\n# Two\n\nsecond\n\n# Three\n\nlast"
const all = "One\nfirst\nInner\ninner\nTwo\nsecond\nThree\nlast"
const withoutOne = "One\nTwo\nsecond\nThree\nlast"

describe("a folded heading", () => {
  it("hides everything up to the next one of its level, and is remembered", async () => {
    await open(`${note}|`)
    await toggle("Inner")
    // The match heeds case, so the paragraph "inner" goes while the heading "Inner" stays.
    expect(await shown()).toBe(all.replace("\ninner", ""))
    await toggle("One")
    expect(await shown()).toBe(withoutOne)
    expect(await remembered()).toEqual(["heading:2:inner:0", "heading:1:one:0"])
    // The same text is set anew, so the fold has to come back from what is remembered.
    await page.evaluate(() => visual.setContent(visual.view.state.doc.toString()))
    expect(await shown()).toBe(withoutOne)
    await toggle("One")
    // Opening the outer section leaves the inner one folded, and its key remains.
    expect(await shown()).toBe(all.replace("\ninner", ""))
    expect(await remembered()).toEqual(["heading:2:inner:0"])
  })

  it("folds and opens by keys", async () => {
    await open(note.replace("# One", "# One|"))
    await press("Control+Shift+BracketLeft")
    expect(await shown()).toBe(withoutOne)
    // The key only folds: pressed again, it doesn't open the section.
    await press("Control+Shift+BracketLeft")
    expect(await shown()).toBe(withoutOne)
    await press("Control+Shift+BracketRight")
    expect(await shown()).toBe(all)
  })

  it("is stepped over by the caret", async () => {
    // Coming from the end of "One", the caret lands behind the "# " of the next visible heading,
    // not in the hidden lines between.
    const below = note.replace("# Two", "# |Two")
    await open(note.replace("# One", "# One|"))
    await toggle("One")
    await press("ArrowRight")
    expect(await text()).toBe(below)
    await press("ArrowUp", "ArrowDown")
    expect(await text()).toBe(below)
    expect(await remembered()).toEqual(["heading:1:one:0"])
  })

  it("stays folded when its text changes, and when another one of its name goes", async () => {
    // Both headings have the same name, so `toggle` would take the first; the second is picked by
    // its index. Once the first is gone, the fold must stay with the one that remains, and its key
    // must follow the new name.
    const twins = "# Day\n\nfirst\n\n# Day\n\nsecond\n\n# End"
    await open(`${twins}|`)
    await page.locator(".qz-heading").nth(1).hover()
    await page.locator(".qz-block-fold-handle").click()
    await page.evaluate(() => visual.replaceRange(0, "# Day\n\nfirst\n\n".length, ""))
    await settle()
    expect(await shown()).toBe("Day\nEnd")
    await page.evaluate(() => visual.replaceRange(2, 5, "Night"))
    await settle()
    expect(await shown()).toBe("Night\nEnd")
    expect(await remembered()).toEqual(["heading:1:night:0"])
  })
})

describe("folded text is shown", () => {
  const cases: Record<string, () => Promise<unknown>> = {
    "when the caret jumps into it": () => page.evaluate(() => visual.jumpToPosition("# One\n\nfi".length)),
    "when undo changes it": () => press("Control+z"),
    "when it would take in what was to be seen": () =>
      page.evaluate(() => {
        // Without its "# ", "Two" is a plain paragraph and belongs to the section of "One". The
        // fold would then hide a line that was visible, so it opens.
        const from = visual.view.state.doc.toString().indexOf("# Two")
        visual.replaceRange(from, from + 2, "")
      }),
    "when Enter goes on below its heading": async () => {
      await page.locator(".qz-heading").first().click()
      await press("End", "Enter")
    },
    "when deleting reaches into it": async () => {
      await page.locator(".qz-heading").first().click()
      await press("End", "Delete")
    },
  }
  // Each case types a "t" before folding, so that undo has a change within the hidden text to take
  // back. As this leaves "firs", the test looks for that and not for "first".
  for (const [name, change] of Object.entries(cases))
    it(name, async () => {
      await open(note.replace("first", "firs|"))
      await press("t")
      await toggle("One")
      expect(await shown()).toBe(withoutOne)
      await change()
      await settle()
      expect(await shown()).toMatch(/firs/)
      expect(await remembered()).toEqual([])
    })

  // The text written at the end would belong to the folded section of "Three", so it opens, and
  // the new line stands after "last".
  it("when the user writes below it at the document's end", async () => {
    await open(`|${note}`)
    await toggle("Three")
    expect(await shown()).not.toMatch("last")
    await page.locator(".qz-virtual-tail").click()
    await page.keyboard.type("more")
    await settle()
    expect(await shown()).toMatch(/Three\nlast\nmore$/)
  })
})

it("folds any other block into a line with its text, which keys reach", async () => {
  await open("one\n\ntwo\nlines|\n\nthree")
  await page.locator(".qz-block-handle").click()
  await press("Enter")
  const placeholder = page.locator(".qz-block-fold-placeholder")
  // The two lines of the block are joined by a space in its placeholder, which takes the focus
  // itself, as no caret can stand in it.
  expect(await placeholder.textContent()).toMatch("two lines")
  expect(await placeholder.evaluate(element => element === document.activeElement)).toBe(true)
  await press("ArrowDown")
  expect(await text()).toBe("one\n\ntwo\nlines\n\n|three")
  // From below, the arrow brings the focus back to the placeholder, and Enter opens it.
  await press("ArrowUp", "Enter")
  expect(await placeholder.count()).toBe(0)
})
