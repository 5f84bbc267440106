/*
 * Drives the editor's dialogs in a real page by keyboard and mouse. Most tests set a text in which
 * | marks the caret, or a pair of them the selection, work a dialog, and compare the text that
 * results, marked the same way. They wait for the dialog to be detached before they type on or
 * read the text, since closing and inserting take their time.
 */
import {expect, it} from "vitest"
import {page, show, text, useMenusPage} from "../../testing/editor-page"

useMenusPage()

const dialog = () => page.getByRole("dialog")

// The label's brackets get backslashes. The address loses its outer spaces, and the signs within
// that could end it are encoded: a space becomes %20, parentheses %28 and %29, angle brackets %3C
// and %3E.
it("asks for a link's address, and writes it so that nothing in it ends the link", async () => {
  await show("see |a[b]| there")
  await page.keyboard.press("Control+k")
  await page.keyboard.type(" x (1) <y>.md ")
  await page.keyboard.press("Enter")
  await dialog().waitFor({state: "detached"})
  expect(await text()).toBe("see [a\\[b\\]](x%20%281%29%20%3Cy%3E.md)| there")
  // Typing without a click shows that the keyboard is back in the text, with the caret behind the
  // link.
  await page.keyboard.type("!")
  expect(await text()).toContain(")!|")
})

// Each row holds the marked text, the label and address that the dialog opens with, what is typed,
// and the result. A changed link keeps its title. A caret right behind a link is beside it, so a
// second link is inserted; a selection that reaches beyond a link takes in its text alone, as
// links can't be nested.
it.each([
  ["see [li|nk](a.md) end", "link", "a.md", "b.md", "see [link](b.md)| end"],
  ['**|[a\\[b\\]](<x y.md> "t")|**', "a[b]", "x y.md", "b.md", '**[a\\[b\\]](b.md "t")|**'],
  ["[a](a.md)| end", "", "", "b.md", "[a](a.md)[b.md](b.md)| end"],
  ["|see [a](a.md)| end", "see a", "", "b.md", "[see a](b.md)| end"],
  ["see | end", "", "", "www.a.org", "see [www.a.org](http://www.a.org)| end"],
  ["|see| end", "see", "", '"C:\\a b\\_c.md"', "[see](C:/a%20b/_c.md)| end"],
])(
  "changes the link that the selection is in, else inserts one: %j",
  async (marked, label, address, typed, result) => {
    await show(marked)
    await page.keyboard.press("Control+k")
    const fields = dialog().locator("input")
    expect([await fields.first().inputValue(), await fields.last().inputValue()]).toEqual([label, address])
    // The dialog opens with its address selected, so typing replaces the old one.
    await page.keyboard.type(typed)
    await page.keyboard.press("Enter")
    await dialog().waitFor({state: "detached"})
    expect(await text()).toBe(result)
  },
)

it("leads round its fields with Tab", async () => {
  await show("see | end")
  await page.keyboard.press("Control+k")
  await page.keyboard.type("b.md")
  // Cancel, insert, close, text.
  for (let step = 0; step < 4; step++) await page.keyboard.press("Tab")
  await page.keyboard.type("B")
  await page.keyboard.press("Enter")
  await dialog().waitFor({state: "detached"})
  expect(await text()).toBe("see [B](b.md)| end")
})

it("changes the link in a table's cell that the caret is in", async () => {
  await page.evaluate(() => window.editor.setContent('| a |\n| --- |\n| see [link](a.md "t") |'))
  await page.locator("td").click()
  // End goes behind the link, and the two steps left bring the caret into it.
  for (const key of ["End", "ArrowLeft", "ArrowLeft", "Control+k"]) await page.keyboard.press(key)
  expect(await dialog().locator("input").last().inputValue()).toBe("a.md")
  await page.keyboard.type("b.md")
  await page.keyboard.press("Enter")
  await dialog().waitFor({state: "detached"})
  // The sign must land in the cell, right behind the changed link, whose title "t" has stayed.
  await page.keyboard.type("!")
  const content = () => page.evaluate(() => window.editor.getContent())
  await expect.poll(content).toContain('| see [link](b.md "t")! |')
})

// There is no block yet where the caret stands, so the link must come as a new paragraph outside
// the quote, with the caret behind it.
it("has the caret follow a link into the text from the line below the last block", async () => {
  await show("> |quote")
  await page.locator(".qz-virtual-tail-input").click()
  await page.keyboard.press("Control+k")
  await page.keyboard.type("a.md")
  await page.keyboard.press("Enter")
  await dialog().waitFor({state: "detached"})
  await page.keyboard.type("!")
  await expect.poll(text).toBe("> quote\n\n[a.md](a.md)!|")
})

it("gives the focus back when nothing is inserted", async () => {
  await show("> |")
  await page.keyboard.press("Control+Shift+I")
  await dialog().waitFor()
  await page.keyboard.press("Escape")
  await dialog().waitFor({state: "detached"})
  // The letter lands in the quote only if Escape has brought back both focus and caret.
  await page.keyboard.type("x")
  expect(await text()).toBe("> x|")
})

it("closes the choice of a table's size with Escape, and stays in the cell", async () => {
  await page.evaluate(() => window.editor.setContent("| a |\n| --- |\n| b |"))
  await page.locator("td").click()
  await page.getByRole("button", {name: "Change rows and columns"}).click()
  const sizer = page.locator(".qz-table-sizer")
  await sizer.waitFor()
  await page.keyboard.press("Escape")
  await sizer.waitFor({state: "detached"})
  // Escape may close the sizer only: the cell's input must still have the focus.
  await page.locator("td .qz-cell-input:focus").waitFor()
})

it("links to a heading of the document, or of another one", async () => {
  const open = async () => {
    await show("# One two\n\n## Three\n\n|")
    // The promise is dropped with void, because evaluate would wait for it while the dialog still
    // waits for a choice.
    await page.evaluate(() => void window.editor.insertReference("heading"))
    await dialog().waitFor()
  }
  await open()
  await page.keyboard.type("thr")
  await page.keyboard.press("Enter")
  await dialog().waitFor({state: "detached"})
  await expect.poll(text).toContain("[Three](#three)|")
  await open()
  await page.getByRole("button", {name: /another Markdown file/}).click()
  await page.getByRole("button", {name: "# Old"}).click()
  // The heading comes from another file, so its link holds the encoded path before the #.
  await page.waitForFunction(() => window.markedText().includes("Old"))
  expect(await text()).toContain("[Old](my%20%28old%29%20notes.md#old)|")
})

it("writes wiki links for those who like them, but not to a file that these can't name", async () => {
  await page.evaluate(() => window.editor.updatePreferences({referenceLinkFormat: "wiki"}))
  const insert = async (title: string, href: string) => {
    await show("|")
    // The function runs in the page and can't see this scope, so title and href are passed as an
    // argument.
    await page.evaluate(
      ([title, href]) => {
        window.host.pickFile = async () => ({title, href})
        return window.editor.insertReference("file")
      },
      [title, href] as const,
    )
    return text()
  }
  // The wiki link has the decoded path, with the title behind the bar. The second path decodes to
  // one with a #, which would set off a heading in a wiki link, so an ordinary link is written.
  expect(await insert("a.md", "notes/a%20b.md")).toBe("[[./notes/a b.md|a.md]]|")
  expect(await insert("a.md", "C%23%20notes/a.md")).toBe("[a.md](C%23%20notes/a.md)|")
})
