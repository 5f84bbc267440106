/*
 * Drives the editor in a browser page: the tests show a document, open the menu by a right click
 * or by keys, choose entries and read the text back. In what show takes and text returns, "|" is
 * the caret and a pair of them a selection, so an expectation checks both at once. The clipboard
 * is the browser's own, which is why the page is set up with access to it. Pasting ends some time
 * after the click, so those tests wait for the text before they compare it.
 */
import {expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {movePointerTo, page, press, show, text, useMenusPage} from "../../../testing/editor-page"

useMenusPage(clipboardAccess)

const menu = () => page.locator(".qz-context-menu").first()
/**
 * The role follows createItem: an entry with a defined isActive is a menuitemradio. The pattern
 * finds such entries by a leading H or a digit, so "Heading 2" is one and "Bold" is not.
 */
const entry = (name: string) => page.getByRole(/^H|\d/.test(name) ? "menuitemradio" : "menuitem", {name})

async function openOn(word: string) {
  // Presses near the word's left edge instead of its middle, so that the caret comes to stand
  // before it.
  await page
    .locator(".qz-cmeditor")
    .getByText(word)
    .first()
    .click({button: "right", position: {x: 4, y: 8}})
  // The menu's code loads on the first opening, so it may show later than the click returns.
  await menu().waitFor()
}

it("formats, turns and copies what it was opened on", async () => {
  await show("|one| two")
  await openOn("one")
  await entry("Text format").hover()
  await entry("Bold").click()
  expect(await text()).toBe("**|one|** two")
  await press("Control+z")
  await openOn("one")
  await entry("Paragraph").click()
  await entry("Heading 2").click()
  expect(await text()).toBe("## |one| two")

  await openOn("one")
  await entry("Cut").click()
  expect(await text()).toBe("## | two")
  await openOn("two")
  // A name matches as a part, so "Paste" finds "Paste as plain text" too; the first is the one
  // meant.
  await entry("Paste").first().click()
  await page.waitForFunction(() => window.markedText().includes("one"))
  // The cut left two spaces before "two", and the caret went between them and the word, so both
  // stand before "one".
  expect(await text()).toBe("##  one|two")
})

it("keeps a submenu open for who goes straight into it, across other entries", async () => {
  await show("|one")
  await openOn("one")
  await entry("Paragraph").hover()
  // The way leads over other entries. Were one of them to count as hovered for 120 ms, its opening
  // would remove "Heading 1" before the click.
  await movePointerTo(entry("Heading 1"))
  await entry("Heading 1").click()
  expect(await text()).toBe("# |one")

  await openOn("one")
  await entry("Paragraph").hover()
  await entry("Heading 1").waitFor()
  // Here the pointer rests on the other entry, and the first submenu has to go.
  await entry("Insert").hover()
  await entry("Heading 1").waitFor({state: "detached"})
  await press("Escape")
})

it("offers no headings for a task, nor the way back from one", async () => {
  await show("- [ ] |one")
  await openOn("one")
  await entry("Paragraph").hover()
  for (const name of ["Text", "Heading 1"])
    expect(await page.getByRole("menuitemradio", {name}).isDisabled()).toBe(true)
  await press("Escape")
})

it("opens on a drawing, wherever the last click was", async () => {
  await show("$$\na\n$$\n\n|one")
  // Without focus and selection, only the press itself can tell the menu its place.
  await page.evaluate(() => {
    ;(document.activeElement as HTMLElement).blur()
    getSelection()!.removeAllRanges()
  })
  await page.locator(".katex").first().click({button: "right"})
  await menu().waitFor()
  await press("Escape")
})

it("puts the caret where the pointer is, though marks come to be seen there", async () => {
  await show("one <u>underlined</u> two|")
  await page.getByText("underlined").click({button: "right"})
  await menu().waitFor()
  // The click hits the middle of ten letters, after the fifth. A caret one letter earlier passes
  // as well.
  expect(await text()).toMatch(/<u>under?\|/)
  await press("Escape")
  await show("one\n\n---\n\ntwo|")
  await page.locator(".qz-hr").click({button: "right"})
  await menu().waitFor()
  expect(await text()).toBe("one\n\n|---|\n\ntwo")
  await press("Escape")
})

it("merges all marked cells, whichever of them it was opened on", async () => {
  await show("<table><tr><td>one</td><td>two</td></tr><tr><td>three</td><td>four</td></tr></table>")
  await page.getByText("one").click()
  await page.getByText("four").click({modifiers: ["Shift"]})
  // A right click inside the range must leave it as it is, or there would be one cell and nothing
  // to merge.
  await openOn("one")
  await entry("Table").hover()
  await entry("Merge cells").click()
  expect(await text()).toContain('rowspan="2" colspan="2"')
})

it("cuts a drawing", async () => {
  await show("$$\na\n$$\n\n|one")
  await page.locator(".katex").first().click({button: "right"})
  await entry("Cut").click()
  // Only the drawing's three lines go; the two line breaks after them stay.
  expect(await text()).toBe("|\n\none")
  // What is copied is the Markdown source, not the rendered formula.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("$$\na\n$$")
})

it("pastes as the key does: into code in a quote, every line with the quote's mark", async () => {
  await page.evaluate(() => navigator.clipboard.writeText("b\nc"))
  await show("> ```js\n> |a\n> ```")
  await openOn("a")
  await entry("Paste as plain text").click()
  await page.waitForFunction(() => window.markedText().includes("c"))
  // The second pasted line gets "> " in front; without it the line would fall out of the quote.
  expect(await text()).toBe("> ```js\n> b\n> c|a\n> ```")
})

it("opens for the line below the last block, from the room under it", async () => {
  await page.evaluate(() => navigator.clipboard.writeText("pasted"))
  await show("|one\n\n```js\na\n```")
  const {x, y, height} = (await page.locator(".qz-virtual-tail").boundingBox())!
  // Presses 20 pixels below the tail element, where no block stands.
  await page.mouse.click(x + 40, y + height + 20, {button: "right"})
  await entry("Paste").first().click()
  await page.waitForFunction(() => window.markedText().includes("pasted"))
  expect(await text()).toBe("one\n\n```js\na\n```\n\npasted|")
})

it("is led by keys, and changes a block's language", async () => {
  await show("```js\n|a\n```")
  await openOn("a")
  // Goes to the language entry, into its list, to the last name there, and chooses it.
  await press("ArrowDown", "ArrowRight", "End", "Enter")
  expect(await text()).toBe("```zsh\n|a\n```")
  expect(await menu().isVisible()).toBe(false)
})

it("leads to the colours by keys, too", async () => {
  await show("|one|")
  // Up from the first entry, along the row, into the palette and to its second row.
  await press("ContextMenu", "ArrowDown", "ArrowUp", "ArrowLeft", "Enter", "ArrowRight", "ArrowDown", "Enter")
  expect(await text()).toMatch(/^<span style="color: ?#\w+;?">\|?one\|?<\/span>/)
  await page.getByRole("menu").waitFor({state: "detached"})
  // Along the entries, the arrows lead round.
  await press("ContextMenu", "ArrowUp")
  // With nothing highlighted yet, ArrowUp has to reach the last entry and pass over the header's
  // buttons.
  const active = page.locator("[data-highlighted]")
  expect(await active.count()).toBe(1)
  expect(await active.getAttribute("role")).toBe("menuitem")
  await press("Escape")
})

it("colours each of several paragraphs", async () => {
  await show("|one\n\ntwo|")
  await openOn("one")
  await page.locator("[data-style-control=color]").click()
  await page.getByTitle("#ff0000").click()
  const red = '<span style="color:#ff0000">'
  // Each paragraph needs a span of its own, since inline markup can't reach across a blank line.
  expect(await text()).toBe(`${red}|one</span>\n\n${red}two|</span>`)
})

it("closes when the user or the application turns to something else", async () => {
  // One way for each kind of listener: keys, presses outside the menu, and the event by which the
  // application hides it.
  const ways = [
    () => press("Escape"),
    () => page.mouse.click(600, 700),
    () => page.evaluate(() => window.editor.view.dom.dispatchEvent(new CustomEvent("qz-block-actions-hide"))),
  ]
  await show("one|")
  for (const close of ways) {
    await openOn("one")
    await close()
    await menu().waitFor({state: "detached"})
  }
})
