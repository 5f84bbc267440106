/*
 * Drives the visual editor in a browser page to check what moving a block by its handle, or
 * choosing an action in the handle's menu, makes of the Markdown. Each test opens its own note, in
 * which a bar marks the caret, acts through real mouse and key input, and compares the resulting
 * text. The helpers share one page and build on each other: hovering a line brings the handle to
 * its block, and only then can it be clicked or dragged.
 */
import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage(clipboardAccess)
const {open, press, settle, text} = editor
let page: Page
// The helpers below read this variable when they run, so none of them may be called before this
// hook has set it.
beforeAll(() => {
  page = editor.page
})

/**
 * The text matches as a part of a line and in either case, so "A" would also find "last"; the
 * first visible match counts.
 */
const line = (text: string) => page.locator(".cm-line:visible", {hasText: text}).first()
const handle = () => page.locator(".qz-block-handle")

async function hover(text: string) {
  await line(text).hover()
  await settle()
}

async function run(text: string, action: string) {
  await hover(text)
  await handle().click()
  await page.locator(`.qz-block-actions [data-action="${action}"]`).click()
  await settle()
}

/** Drags the block of a line and lets it go over an element. */
async function drag(from: string, to: string, below = 0) {
  // The handle has to stand beside this block before its box is measured.
  await hover(from)
  const start = (await handle().boundingBox())!
  const end = (await page.locator(to).first().boundingBox())!
  await page.mouse.move(start.x + 9, start.y + 9)
  await page.mouse.down()
  // A short move with the button held lets the browser start the drag before the pointer heads for
  // its goal.
  await page.mouse.move(start.x + 9, start.y + 20, {steps: 3})
  await page.mouse.move(end.x + 50, end.y + end.height / 2 + below, {steps: 3})
  await page.mouse.up()
  await settle()
}

/**
 * Only the first bar goes, which is the caret's as long as the note has none of its own before it.
 */
const content = async () => (await text()).replace("|", "")

describe("a dragged block arrives whole and stands alone", () => {
  // The third and fourth entries are texts of the line taken and the line dropped on. Taking "c"
  // out of the quote in "a, > b, >, > c, > d" lifts its whole paragraph: "c" and "d" lose their
  // markers, and the empty quote line above goes with them.
  const cases: [name: string, note: string, from: string, to: string, result: string][] = [
    ["a paragraph", "one\n\ntwo\nlines\n\nthree", "two", "one", "two\nlines\n\none\n\nthree"],
    ["where no blank line stands", "# A\nb\n\nc", "c", "b", "# A\n\nc\n\nb"],
    ["a heading that alone parts two paragraphs", "a\n# b\nc", "b", "a", "# b\n\na\n\nc"],
    ["a list", "a\n\n- b\n- c\n\nd", "b", "a", "- b\n- c\n\na\n\nd"],
    ["a quote by its first line", "a\n\n> b\n>\n> c", "b", "a", "> b\n>\n> c\n\na"],
    ["a paragraph out of a quote", "a\n\n> b\n>\n> c\n> d", "c", "a", "c\nd\n\na\n\n> b"],
    ["a paragraph into another quote", "> a\n>\n> b\n\ne\n\n> c", "b", "c", "> a\n\ne\n\n> b\n> \n> c"],
    ["an indented list", "a\n\n  - b\n  - c", "b", "a", "  - b\n  - c\n\na"],
    [
      "code out of a list, with its indentation",
      "a\n\n- d\n\n  ```py\n  if b:\n      c\n  ```",
      "b",
      "a",
      "```py\nif b:\n    c\n```\n\na\n\n- d\n\n  ",
    ],
    ["a quote on the line of its item", "a\n\n- > b\n  > c\n- d", "b", "a", "> b\n> c\n\na\n\n- \n- d"],
    ["before code, not into it", "a\n\nd\n\n```js\nb\nc\n```", "a", "c", "d\n\na\n\n```js\nb\nc\n```"],
    [
      "before an item, not into it",
      "a\n\ne\n\n- b\n  - c\n\n    ```js\n    d\n    ```",
      "a",
      "d",
      "e\n\na\n\n- b\n  - c\n\n    ```js\n    d\n    ```",
    ],
    ["code that nothing closed", "a\n\n```js\nb", "b", "a", "```js\nb\n```\n\na"],
  ]
  for (const [name, note, from, to, result] of cases)
    it(name, async () => {
      await open(`|${note}`)
      await drag(from, `.cm-line:visible:has-text("${to}")`)
      expect(await content()).toBe(result)
      // A single undo has to restore the note, so taking the block out and putting it in must be
      // one step of the history.
      await press("Control+z")
      expect(await content()).toBe(note)
    })

  it("with its handle, which follows the caret when that is undone", async () => {
    await open("|one\n\ntwo\n\nthree")
    const isBeside = async (text: string) => {
      const [own, other] = [await handle().boundingBox(), await line(text).boundingBox()]
      return Math.abs(own!.y - other!.y) < other!.height / 2
    }
    await drag("three", '.cm-line:visible:has-text("one")')
    await expect.poll(() => isBeside("three")).toBe(true)
    await press("Control+z")
    // Compared with its bar, since the caret must return too.
    expect(await text()).toBe("|one\n\ntwo\n\nthree")
    await expect.poll(() => isBeside("one")).toBe(true)
  })

  it("behind the front matter and below the last line", async () => {
    const note = "---\na: 1\n---\n\none\n\ntwo\n"
    await open(`${note}|`)
    await drag("two", ".qz-front-matter-card")
    expect(await content()).toBe("---\na: 1\n---\n\ntwo\n\none\n")
    await press("Control+z")
    // A hundred pixels below the middle of the last line is past all text, which means the end of
    // the note; its final line break stays last.
    await drag("one", '.cm-line:visible:has-text("two")', 100)
    expect(await content()).toBe("---\na: 1\n---\n\ntwo\n\none\n")
  })

  it("a folded section, which stays folded", async () => {
    const note = "# A\n\nfirst\n\n# B\n\nlast"
    await open(`${note}|`)
    await hover("A")
    await page.locator(".qz-block-fold-handle").click()
    await drag("A", '.cm-line:visible:has-text("last")', 100)
    expect(await content()).toBe("# B\n\nlast\n\n# A\n\nfirst")
    // The locator finds visible lines only, so a count of zero means that the section's text is
    // still hidden.
    const isShown = () => line("first").count()
    expect(await isShown()).toBe(0)
    await press("Control+z")
    expect(await content()).toBe(note)
    expect(await isShown()).toBe(0)
  })
})

describe("the menu of a block", () => {
  it("adds lines that stand alone", async () => {
    await open("# A|\nb\n> c\n> d")
    // Nothing parts "# A" from "b", so three line breaks join the one between them: the new line
    // gets a blank one on either side. Adding before "b" must give the same.
    await run("A", "after")
    expect(await text()).toBe("# A\n\n|\n\nb\n> c\n> d")
    await press("Control+z")
    await run("b", "before")
    expect(await text()).toBe("# A\n\n|\n\nb\n> c\n> d")
  })

  it("deletes and cuts what is folded along with its heading", async () => {
    await open("a|\n\n# B\n\nb\n\n# C")
    await hover("B")
    await page.locator(".qz-block-fold-handle").click()
    // The hidden "b" goes too, while the blank lines on both sides of the section stay.
    await run("B", "delete")
    expect(await text()).toBe("a\n\n|\n\n# C")
  })

  it.each([
    ["nested tasks", "- [ ] one\n  - [x] b\n    - c\n- d"],
    ["links to notes and pictures", "one ==a== [[b]] [c](d.md) ![e](f.png) H~2~O :smile:"],
    ["an alert", "> [!TIP]\n> one\n> - a"],
  ])("cuts and pastes a block as it was written: %s", async (_name, block) => {
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
    await open(`|${block}\n\nend`)
    await run("one", "cut")
    await expect.poll(content).not.toContain("one")
    await press("Control+v")
    await expect.poll(content).toBe(`${block}\n\nend`)
  })

  it("shows what undo and redo do to a block far from the caret", async () => {
    // Sixty paragraphs keep the caret at the end far out of view once the page is scrolled to the
    // top.
    await open(`first\n\nsecond\n\n${"further\n\n".repeat(60)}last|`)
    await page.mouse.move(300, 300)
    await page.mouse.wheel(0, -10_000)
    await line("first").waitFor()
    await run("first", "delete")
    for (const key of ["Control+z", "Control+y"]) {
      await press(key)
      await settle()
      expect(await line("second").boundingBox()).toMatchObject({y: expect.toSatisfy(y => y > 0 && y < 300)})
    }
  })

  it("offers nothing that would harm front matter", async () => {
    await open("---\na: 1\n---\n\nb|")
    await page.locator(".qz-front-matter-header").hover()
    await settle()
    expect(await handle().getAttribute("draggable")).toBe("false")
    await handle().click()
    // A line above would push the front matter off the start of the note, where alone it counts as
    // such.
    expect(await page.locator('.qz-block-actions [data-action="before"]').isDisabled()).toBe(true)
    await press("Escape")
  })
})
