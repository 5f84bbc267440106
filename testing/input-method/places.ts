/*
 * Provides the notes, and the ways to bring the keyboard to each kind of place where text can be
 * typed. An entry of places takes a running workbench, opens or clicks what it needs and leaves
 * the focus where typing is to begin; written then reads from the element that has the focus. The
 * workbench must have been started with these settings, since the entries look for their files by
 * name and for words in them. The tests run the entries one after another in the same workbench,
 * so each must find its way from where the last one ended.
 */
import type {Workbench, WorkbenchSettings} from "../workbench"

/**
 * The assistant is enabled because its field is one of the places. The long note has 6000
 * paragraphs of 24 characters with their line breaks, 144,000 in all.
 */
export const settings: WorkbenchSettings = {
  settings: {"plugins.installed": ["assistant"], "plugins.enabled": ["assistant"]},
  files: {
    "text.md": "---\ntitle: name\n---\n\n# heading\n\nparagraph with **bold**\n\n- [ ] task\n\n> quote\n",
    "table.md": "| cell | b |\n| --- | --- |\n| c | |\n\n<table><tr><td>html</td></tr></table>\n",
    "code.md": "```js\ncode\n```",
    "formula.md": "$$\nx\n$$\n",
    "source.md": "source\n",
    "long.md": "A line of a long note.\n\n".repeat(6000),
    "tree.md": "",
    "script.ts": "let script\n",
  },
}

/** Opens a note and puts the caret behind some of its words. */
const behind = (name: string, words: string) => async (workbench: Workbench) => {
  await workbench.open(name)
  // An exact match needs an element whose whole text is the word, so "bold" finds the bold word
  // and not its paragraph. End then goes to the end of the line, which is right behind that word.
  await workbench.text.getByText(words, {exact: true}).first().click()
  await workbench.page.keyboard.press("End")
}

/**
 * Control+End goes past the last block, so in a note that ends with a code block or formula the
 * caret comes to stand below it.
 */
const atEnd = (name: string) => async (workbench: Workbench) => {
  await workbench.open(name)
  await workbench.text.first().click()
  await workbench.page.keyboard.press("Control+End")
}

/** Each kind of place that text is written in, and how the keyboard comes there. */
export const places: Record<string, (workbench: Workbench) => Promise<unknown>> = {
  "a paragraph, behind a bold word": behind("text.md", "bold"),
  "a heading": behind("text.md", "heading"),
  "a task": behind("text.md", "task"),
  "a quote": behind("text.md", "quote"),
  "a property": async workbench => {
    await workbench.open("text.md")
    const {page} = workbench
    await page.locator('[data-front-matter-cell="value"] >> visible=true').click()
    await page.keyboard.press("End")
  },
  "a table's cell": behind("table.md", "cell"),
  "an empty cell": async workbench => {
    await workbench.open("table.md")
    // This counts td elements only, from zero, so a heading row made of th is passed over and
    // index 1 is the empty cell beside "c".
    await workbench.text.locator("td").nth(1).click()
  },
  "an HTML table's cell": behind("table.md", "html"),
  "a code block": behind("code.md", "code"),
  "the line below a code block": atEnd("code.md"),
  "the line below a formula": atEnd("formula.md"),
  "the end of a long note": atEnd("long.md"),
  "the find bar": async workbench => {
    await workbench.open("code.md")
    await workbench.text.first().click()
    await workbench.page.keyboard.press("Control+f")
    // Until the bar's field has the focus, typed text could still go into the note.
    await workbench.page.locator("input:focus").waitFor()
  },
  "the search panel": async ({page}) => {
    await page.locator(".activity-bar button").nth(1).click()
    await page.getByRole("tab", {name: "Content search"}).click()
    await page.locator(".search-field input").click()
  },
  "the assistant's field": async ({page}) => {
    await page.getByRole("tab", {name: "AI"}).click()
    await page.getByPlaceholder("Write a message").click()
  },
  "a new file's name": async ({page}) => {
    await page.locator(".activity-bar button").first().click()
    await page.getByRole("button", {name: "New File"}).click()
    await page.locator(".draft-name:focus").waitFor()
    // Whatever name the field suggests is selected, so that typing replaces it.
    await page.keyboard.press("Control+a")
  },
  "a note's row in the tree": async ({page}) => {
    // The entry before this one leaves a draft name open, and Escape gives it up.
    await page.keyboard.press("Escape")
    await page.locator('.file-tree-row[data-file-path$="/tree.md"]').click()
    // Typing before the tab is active could reach the document that was open earlier.
    await page.locator('.tab.active[data-tab-path$="/tree.md"]').waitFor()
  },
  "a source file": async ({page}) => {
    await page.locator('.file-tree-row[data-file-path$="/script.ts"]').click()
    await page.locator(".cm-content >> visible=true", {hasText: "script"}).click()
  },
  "a note's source": async workbench => {
    await workbench.open("source.md")
    await workbench.page.keyboard.press("Control+Shift+3")
    await workbench.page.locator(".markdown-source .cm-content >> visible=true").click()
    await workbench.page.keyboard.press("Control+End")
  },
}

/** The text of the field or document that has the keyboard. */
export const written = ({page}: Workbench) =>
  page.evaluate(() => {
    // Only form fields have a value; for an editable element it is undefined and its text is read
    // instead. With ?? an empty field still answers with its own empty string.
    const element = document.activeElement as HTMLInputElement
    return element.value ?? element.textContent
  })
