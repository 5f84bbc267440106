/*
 * Drives a page by keyboard and checks how blocks that are drawn, here a picture and formulas, act
 * once a key has reached them. A note is one string in which | is the caret and ‹ › enclose a
 * selection. The helpers take and return that form, so one comparison covers both content and
 * selection.
 */
import {describe, expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage(clipboardAccess)
const {open, press, settle, text} = editor

describe("a picture that is chosen", () => {
  const picture = "![a](data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=)"
  // Checks the selection as well, so that a later failure can't come from a picture that was never
  // reached.
  const choose = async () => {
    await open(`one|\n\n${picture}\n\ntwo`)
    await press("ArrowDown")
    expect(await text()).toBe(`one\n\n‹${picture}›\n\ntwo`)
  }

  it.each([
    ["Control+Home", `|one\n\n${picture}\n\ntwo`],
    ["Control+End", `one\n\n${picture}\n\ntwo|`],
    ["Control+a", `‹one\n\n${picture}\n\ntwo›`],
  ])("is left by %s", async (key, expected) => {
    await choose()
    await press(key)
    expect(await text()).toBe(expected)
  })

  it("stays when a letter is typed, which comes behind it", async () => {
    await choose()
    await editor.page.keyboard.type("ab")
    await settle()
    expect(await text()).toBe(`one\n\n${picture}ab|\n\ntwo`)
  })

  it.each([
    ["Backspace", `one\n\n${picture}\n\n|two`],
    ["Delete", `one|\n\n${picture}\n\ntwo`],
  ])("is what %s in the text beside it comes to, and takes away the second time", async (key, note) => {
    // The first press only selects the picture; the second removes it but keeps the blank lines
    // around it, so both directions end alike.
    await open(note)
    await press(key)
    expect(await text()).toBe(`one\n\n‹${picture}›\n\ntwo`)
    await press(key)
    expect(await text()).toBe("one\n\n|\n\ntwo")
  })
})

it("tells what it is, and gets the keyboard back from its tools", async () => {
  await open("# one|\n\n$$ x $$\n\ntwo")
  const {page} = editor
  // Matches only while the formula itself has the focus, so each wait for it checks where the
  // keyboard is.
  const formula = page.getByRole("group", {name: ": x"}).and(page.locator(":focus"))
  await press("ArrowDown")
  await formula.waitFor()
  await press("Tab")
  await page.locator("[data-action=diagram-source]:focus").waitFor()
  await press("Escape")
  await formula.waitFor()
  expect(await page.getByRole("heading", {level: 1}).textContent()).toBe("one")
})

it("takes what is pasted on a drawn block behind it", async () => {
  await open("one|\n\n$$ x $$\n\ntwo")
  await press("Shift+Home", "Control+c", "End", "ArrowDown", "Control+v")
  await expect.poll(text).toBe("one\n\n$$ x $$\n\none|\n\ntwo")
})

it("shows what is composed at a drawn block, and leaves the caret where somebody clicks meanwhile", async () => {
  const {page} = editor
  await open("one|\n\n$$ x $$\n\ntwo")
  await press("ArrowDown")
  // Compositions go through the DevTools protocol, as the page's keyboard only types finished
  // letters.
  const input = await page.context().newCDPSession(page)
  const spelling = page.locator(".qz-composed-spelling")
  for (const text of ["n", "ni"]) {
    const caret = {selectionStart: text.length, selectionEnd: text.length}
    await input.send("Input.imeSetComposition", {text, ...caret})
    await expect.poll(() => spelling.textContent()).toBe(text)
  }
  await page.getByText("two").click()
  // The click lands somewhere within the word; End makes the caret's place predictable.
  await press("End")
  await expect.poll(text).toBe("one\n\n$$ x $$\n\nni\n\ntwo|")
  expect(await spelling.count()).toBe(0)
})
