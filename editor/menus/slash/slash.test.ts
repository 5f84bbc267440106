/*
 * Drives the slash menu in a browser page by keyboard and pointer, and checks the resulting text,
 * the visible entries and the item announced as active. In the marked texts, | is the caret, both
 * going in and coming out. The tests share one page, so stored choices are cleared before each,
 * and show sets a new text where one is needed. The last test looks at the PlantUML templates as
 * plain strings.
 */
import {beforeEach, describe, expect, it} from "vitest"
import {movePointerTo, page, press, show, text, useMenusPage} from "../../../testing/editor-page"
import {plantumlTemplates} from "./plantuml-templates"

useMenusPage()
// Choices remembered in one test would otherwise change the recent entries that the next one
// finds.
beforeEach(() => page.evaluate(() => localStorage.clear()))

const menu = () => page.locator(".qz-slash-suggest-menu")
const rows = () => menu().locator(".qz-single-submenu-item:visible .qz-slash-item-title").allInnerTexts()

/** Types a command into a text and chooses the first entry that fits. */
async function insert(marked: string, command: string) {
  await show(marked)
  await page.keyboard.type(`/${command}`)
  // Enter pressed before a row is active might break the line and choose nothing.
  await menu().locator(".qz-single-submenu-item.active").waitFor()
  await press("Enter")
  await menu().waitFor({state: "hidden"})
  return text()
}

describe("an entry takes the place of what was typed, and leaves the text around it alone", () => {
  it.each([
    ["a code block before text", "|Hello", "codeblock", "```text\n|\n```\n\nHello"],
    ["a code block in a quote", "> |Hello", "codeblock", "> ```text\n> |\n> ```\n>\n> Hello"],
    ["a code block in a list item", "- a\n\n  |\n- b", "codeblock", "- a\n\n  ```text\n  |\n  ```\n- b"],
    ["a heading before text", "|Hello", "heading2", "## |Hello"],
    ["a task list in a quote", "> |", "task", "> - [ ] |"],
  ])("%s", async (_name, marked, command, result) => {
    // The typed command must be gone, and the new lines must carry the quote marks or the indent
    // of their surroundings.
    expect(await insert(marked, command)).toBe(result)
    // One undo takes back the insertion but not the typing: "> |" with "task" comes back as ">
    // /task|".
    await press("Control+z")
    expect(await text()).toBe(marked.replace("|", `/${command}|`))
    // The restored command would pass for a query, yet undo must not open the menu.
    expect(await menu().isVisible()).toBe(false)
  })

  it.each(["|", "  |", "a\n\n  |\n\nb"])("a table, whose first cell takes the keyboard: %j", async marked => {
    await insert(marked, "table")
    // Typing without a click shows that the first cell has the keyboard, and Tab must lead to the
    // second. The third column stays empty.
    await page.keyboard.type("a")
    await press("Tab")
    await page.keyboard.type("b")
    expect(await page.evaluate(() => window.editor.getContent())).toContain("| a | b |  |\n")
  })

  it("a table above more text, ready to be written in", async () => {
    await insert("> |\n> Hello", "table")
    await page.keyboard.type("a")
    await press("Escape")
    const content = await page.evaluate(() => window.editor.getContent())
    // Only the two ends are compared, so the rows between them are left open. The quote has to go
    // on through the table and through the blank line before "Hello".
    expect(content.split("\n").slice(0, 2)).toEqual(["> | a |  |  |", "> | --- | --- | --- |"])
    expect(content.split("\n").slice(-2)).toEqual([">", "> Hello"])
  })
})

it("opens only where a block can begin, and stays closed when the user has closed it", async () => {
  const opens = async (marked: string, typed = "/") => {
    await show(marked)
    await page.keyboard.type(typed)
    // The menu opens from a microtask, so by the next frame it shows if it is going to. Waiting
    // for the menu itself would never end where it rightly stays closed.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    return menu().isVisible()
  }
  expect(await opens("|")).toBe(true)
  await press("Escape")
  expect(await menu().isVisible()).toBe(false)
  // Escape dismissed "/". The new letter changes the text and lifts that, so "/h" opens the menu,
  // and the space then ends the query.
  await page.keyboard.type("h")
  await menu().waitFor()
  await page.keyboard.type(" ")
  await menu().waitFor({state: "hidden"})
  // An empty list item refuses the menu, although a later paragraph within an item accepts it, as
  // the code block case above shows.
  for (const marked of ["- |", "a |", "```\n|\n```", "# |"]) expect(await opens(marked)).toBe(false)
  expect(await opens("|", "//")).toBe(false)
})

it("opens for what an input method has written, once it is done", async () => {
  await show("|")
  // The keyboard API can't compose text, so protocol messages play the input method.
  const client = await page.context().newCDPSession(page)
  await page.keyboard.type("/")
  await menu().waitFor()
  // Starting to compose closes the menu and dismisses "/", although the slash is still there.
  await client.send("Input.imeSetComposition", {text: "biao", selectionStart: 4, selectionEnd: 4})
  await menu().waitFor({state: "hidden"})
  // Ends the composition. The query is now "/表格", which finds both kinds of table.
  await client.send("Input.insertText", {text: "表格"})
  await menu().waitFor()
  await expect.poll(rows).toEqual(["Table", "HTML table"])
  await press("Escape")
})

it("stays at its slash while the text scrolls", async () => {
  // With a fixed height the text scrolls inside the editor, which is the case that follow handles.
  // It is reset at the end for the tests that share the page.
  await page.evaluate(() => (window.editor.view.dom.style.height = "500px"))
  await show(`${"above\n\n".repeat(8)}|${"\n\nbelow".repeat(60)}`)
  await page.keyboard.type("/")
  await menu().waitFor()
  const distance = () =>
    page.evaluate(() => {
      const {view} = window.editor
      const {top} = document.querySelector(".qz-slash-suggest-menu")!.getBoundingClientRect()
      // Both values are window coordinates, so an equal distance before and after means that the
      // menu moved as far as the text. Rounding hides fractions of a pixel.
      return Math.round(top - view.coordsAtPos(view.state.selection.main.head)!.bottom)
    })
  const before = await distance()
  const scrolled = await page.evaluate(() => {
    const {scrollDOM} = window.editor.view
    scrollDOM.scrollTop += 90
    return scrollDOM.scrollTop
  })
  // On a text that can't scroll, the comparison below would hold without proving anything.
  expect(scrolled).toBeGreaterThan(0)
  await expect.poll(distance).toBe(before)
  await press("Escape")
  await page.evaluate(() => (window.editor.view.dom.style.height = ""))
})

it("opens at its top, wherever it was left", async () => {
  const scrollTop = () => menu().evaluate(element => element.scrollTop)
  await show("|")
  await page.keyboard.type("/")
  await menu().waitFor()
  await menu().evaluate(element => element.scrollBy(0, 50))
  // Makes sure that there is a position to lose; otherwise the 0 at the end would mean nothing.
  expect(await scrollTop()).toBeGreaterThan(0)
  // Escape closes the menu, and Backspace removes the slash so that the next one is typed anew.
  await press("Escape", "Backspace")
  await page.keyboard.type("/")
  await menu().waitFor()
  expect(await scrollTop()).toBe(0)
  await press("Escape")
})

it("finds entries by their words, and remembers the last choices", async () => {
  await show("|")
  await page.keyboard.type("/tab")
  await expect.poll(rows).toEqual(["Table", "HTML table"])
  await press("ArrowDown", "Enter")
  await show("|")
  await page.keyboard.type("/")
  const chips = menu().locator(".qz-slash-recent [role=option]")
  // The list begins as mind map, to-do and table. The choice goes to the front and only three are
  // kept, so the plain table drops out.
  await expect.poll(() => chips.allInnerTexts()).toEqual(["HTML table", "Mind map", "Task list"])
  // The Chinese word finds an entry that shows an English title.
  await page.keyboard.type("数学")
  await expect.poll(rows).toEqual(["Math equation"])
  await page.keyboard.type("x")
  await page.getByText("No matching commands").waitFor()
  // With no entry left, the menu closes and lets Enter through: the typed text stays and a new
  // paragraph begins.
  await press("Enter")
  expect(await text()).toBe("/数学x\n\n|")
  await show("|")
  await page.keyboard.type("/流程图")
  await expect.poll(rows).toEqual(["Mermaid", "Flowchart"])
  await show("|")
  await page.keyboard.type("/h2")
  await expect.poll(rows).toEqual(["Heading 2"])
  await press("Enter")
  expect(await text()).toBe("## |")
})

it("leads by keys through its groups, and into the lists beside them", async () => {
  await show("|")
  await page.keyboard.type("/")
  const active = () =>
    page.evaluate(() => {
      // The focus stays in the text, so the active item is looked up by the id that a screen
      // reader would follow.
      const id = document.activeElement!.getAttribute("aria-activedescendant")
      return id && document.getElementById(id)!.textContent
    })
  await menu().waitFor()
  expect(await active()).toBe("Mind map")
  // The recent entries come first. Two steps reach the third of them, and the third step leaves
  // the group for the next one.
  await press("ArrowRight", "ArrowRight", "ArrowRight")
  expect(await active()).toBe("H1")
  await press("End", "ArrowDown")
  // Compared by a part, since a row's text also holds its description and shortcut.
  expect(await active()).toContain("References")
  // The first key enters the side list at its first entry, the second moves on to the next.
  await press("ArrowRight", "ArrowDown")
  expect(await active()).toBe("Heading reference")
  // Only the side list closes, and its row becomes active again.
  await press("Escape")
  expect(await active()).toContain("References")
  // ArrowUp leads back into the headings, and Home to the first of them.
  await press("ArrowUp", "Home", "Enter")
  expect(await text()).toBe("# |")
})

it("keeps a side list open for who goes straight into it, across other rows", async () => {
  await show("|")
  await page.keyboard.type("/")
  await menu().waitFor()
  const row = menu().locator('[aria-haspopup="listbox"]').first()
  await row.hover()
  // The last option lies farthest down, so the way to it is the likeliest to cross other rows.
  const last = page.locator(".qz-simple-select:visible [role=option]").last()
  await last.waitFor()
  await movePointerTo(last)
  await page.locator(".qz-simple-select:visible .active").waitFor()
  expect(await last.getAttribute("aria-selected")).toBe("true")
  await press("Escape")
})

it("begins and ends every PlantUML template as its kind asks for", () => {
  for (const {code} of plantumlTemplates) {
    const [, kind] = /^@start(\w+)\n/.exec(code)!
    expect(code.endsWith(`\n@end${kind}`)).toBe(true)
  }
})
