/*
 * Drives the tools of code blocks with clicks and keys in a browser page and compares the editor's
 * text afterwards. In the marked text, "|" stands for the caret, both in what is shown at first
 * and in what is expected. Where the editor answers later, by a timer or after loading a language,
 * a test polls or waits before it goes on.
 */
import {expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {page, press, show, text, useMenusPage} from "../../../testing/editor-page"

useMenusPage(clipboardAccess)

/**
 * A locator searches again at each use, so it also finds the field of a panel that was rebuilt.
 */
const field = () => page.getByRole("combobox", {name: "Code language"})

it("writes a block's language while it is typed, and undoes it as one word", async () => {
  const code = "```js\ngraph LR\na-->b|\n```"
  await show(code)
  // A click selects the old word.
  await field().click()
  await page.keyboard.type("merma")
  expect(await text()).toBe(code.replace("js", "merma"))
  // Enter takes the suggestion that "merma" has left, which completes the word to "mermaid".
  await press("Enter")
  expect(await text()).toBe(code.replace("js", "mermaid"))
  // The source stays open beside the drawing.
  await page.locator(".qz-drawn-source").waitFor()
  await page.locator(".cm-content:focus").waitFor()
  // One step takes back the letters and the completion together, from "mermaid" to "js".
  await press("Control+z")
  expect(await text()).toBe(code)
})

it("shows the language of the block with the caret, and takes back at Escape what was typed", async () => {
  await show("```js\na|\n```\n\n```\nb\n```")
  // The panel is refreshed by a timer after the caret has moved, so the value may come late.
  await expect.poll(() => field().inputValue()).toBe("js")
  await page.locator(".cm-line", {hasText: /^b$/}).click()
  await expect.poll(() => field().inputValue()).toBe("")
  const before = await text()
  await field().click()
  await page.keyboard.type("pyth")
  expect(await text()).toContain("```pyth")
  await press("Escape")
  expect(await text()).toBe(before)
  expect(await field().inputValue()).toBe("")
  // The first Escape took back "pyth" and kept the focus in the field. With nothing typed any
  // more, this one leads back to the text and must not undo anything further.
  await press("Escape")
  await page.locator(".cm-content:focus").waitFor()
  expect(await text()).toBe(before)
})

it("makes another block of a formula, and changes nothing around it", async () => {
  const formula = "> a\n>\n> $$\n> x^2|\n> $$\n>\n> b\n\nend"
  await show(formula)
  await field().click()
  await press("Control+a")
  await page.keyboard.type("yaml")
  await press("Enter")
  // Given a string, `replace` changes the first match: the first call turns the opening "$$" into
  // a fence, the second finds the closing one.
  const code = formula.replace("$$", "```yaml").replace("$$", "```")
  expect(await text()).toBe(code)
  await press("Control+z")
  expect(await text()).toBe(formula)
})

it("copies and deletes a block in a quote without the quote's marks", async () => {
  await show("> ```js\n> a|\n> b\n> ```\n>\n> end")
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  await page.getByRole("button", {name: "Copy text"}).click()
  await expect.poll(copied).toBe("a\nb")
  await page.getByRole("button", {name: "Copy block"}).click()
  await expect.poll(copied).toBe("```js\na\nb\n```")
  await page.getByRole("button", {name: "Delete block"}).click()
  // The quote's mark in front of the block stays, and the caret stands behind it.
  expect(await text()).toBe("> |\n>\n> end")
})

it("moves, deletes, indents and comments lines within the block", async () => {
  await show("> ```js\n> a\n> b|\n> ```")
  await page.waitForFunction(() => window.hasLanguage())
  // The text carries over from call to call, so each expectation starts from the result before it.
  const after = async (...keys: string[]) => {
    await press(...keys)
    return text()
  }
  expect(await after("Control+/")).toBe("> ```js\n> a\n> // b|\n> ```")
  // The first key takes the comment away again and the second moves "b" above "a". The third finds
  // the fence above and must leave the block as it is.
  expect(await after("Control+/", "Alt+ArrowUp", "Alt+ArrowUp")).toBe("> ```js\n> b|\n> a\n> ```")
  expect(await after("Control+]", "Shift+Alt+ArrowDown")).toBe("> ```js\n>   b\n>   b|\n> a\n> ```")
  // The first press deletes the lower copy of "b", the second deletes "a".
  expect(await after("Control+Shift+K", "Control+Shift+K")).toBe("> ```js\n>   b|\n> ```")
})

it.each(["", "> ", "  "])("indents code between braces that is typed behind %j", async prefix => {
  // The prefix of two spaces stands for code in a list item: the last `replace` makes the first
  // line's spaces "- ", and the other lines keep theirs as indentation.
  const block = (...lines: string[]) =>
    ["```js", ...lines, "```"]
      .map(line => prefix + line)
      .join("\n")
      .replace(/^ {2}/, "- ")
  await show(block("if (a)|"))
  await page.waitForFunction(() => window.hasLanguage())
  for (const key of [" {", "Enter", "b", "Enter", "}", "Enter", "c"])
    await (key === "Enter" ? press(key) : page.keyboard.type(key))
  // Enter behind the brace indents "b" by two columns, and typing "}" takes that indentation back.
  expect(await text()).toBe(block("if (a) {", "  b", "}", "c|"))
})

it.each(["vue", "jsx", "xml"])("writes just the tags that are typed as %s", async language => {
  await show(`\`\`\`${language}\n|\n\`\`\``)
  const typed = () => text().then(text => text.split("\n")[1])
  // An opening tag is closed once the language has loaded.
  await expect
    .poll(async () => {
      // Each round selects what the last one typed and writes over it, until the closing tag comes
      // by itself.
      await press("Control+a")
      await page.keyboard.type("<p>")
      return typed()
    })
    .toBe("<p>|</p>")
  // The typed "</p>" must take the place of the one that was added, not stand beside it.
  await page.keyboard.type("a</p>")
  expect(await typed()).toBe("<p>a</p>|")
})

it("offers languages behind an opening fence, and closes it", async () => {
  await show("|")
  await page.keyboard.type("```yam")
  await page.locator(".cm-tooltip-autocomplete").waitFor()
  await press("Tab")
  expect(await text()).toBe("```yaml\n|\n```")
})

it("keeps the lines of a completion in their quote", async () => {
  await show("> ```latex\n> |\n> ```")
  await page.keyboard.type("\\cas")
  await page.keyboard.type("e")
  await page.locator(".cm-tooltip-autocomplete").waitFor()
  await press("Tab")
  await page.keyboard.type("x")
  // The template brings line breaks without "> ", which has to be added to its second and third
  // line. The "x" goes into its field between them.
  expect(await text()).toBe("> ```latex\n> \\begin{cases}\n> x|\n> \\end{cases}\n> ```")
})
