import {describe, expect, it} from "vitest"
import {page, press, show, text, useMenusPage} from "../../../testing/editor-page"

useMenusPage()

const options = () => page.locator(".cm-tooltip-autocomplete li .cm-completionLabel").allInnerTexts()

async function offered(marked: string, typed: string) {
  await show(marked)
  await page.keyboard.type(typed)
  await page.waitForFunction(() => window.completionStatus() === "active")
  await page.locator(".cm-tooltip-autocomplete:not(.cm-tooltip-autocomplete-disabled) li").first().waitFor()
  return options()
}

async function offersNothing(marked: string, typed: string) {
  await show(marked)
  await page.keyboard.type(typed)
  await press("Control+Space")
  await page.waitForFunction(() => window.completionStatus() === null)
}

describe("links", () => {
  it.each([
    ["files", "see |", "[[no", ["notes.md", "my (old) notes.md"], "see [[notes.md]]|"],
    ["headings", "|", "[[notes#se", ["Setup", "Setup"], "[[notes#Setup]]|"],
    ["headings below one", "|", "[[notes#Guide#", ["Setup", "Setup"], "[[notes#Guide#Setup]]|"],
    ["blocks", "|", "[[notes#^", ["^first"], "[[notes#^first]]|"],
    ["files in a Markdown link", "|", "[a](my", ["my (old) notes.md"], "[a](my%20%28old%29%20notes.md)|"],
    ["its headings", "# One two\n\n[a](|)", "#on", ["One two"], "# One two\n\n[a](#one-two|)"],
    ["the second of two", "|", "[a](notes.md#setup-", ["Setup"], "[a](notes.md#setup-1)|"],
    [
      "a whole new target",
      "[a](no|thing.md) b",
      "t",
      ["notes.md", "my (old) notes.md", "C# notes.md"],
      "[a](notes.md|) b",
    ],
  ])("offer %s", async (_name, marked, typed, labels, result) => {
    expect(await offered(marked, typed)).toEqual(labels)
    await press("Enter")
    expect(await text()).toBe(result)
  })

  it("offer nothing where there is no link, or none to a file of ours", async () => {
    const places: [string, string][] = [
      ["`|`", "[[no"],
      ["|", "\\[[no"],
      ["|", "![a](no"],
      ["|", "[a](https://no"],
      ["|", "[[C#"],
    ]
    for (const [marked, typed] of places) await offersNothing(marked, typed)
  })
})

it("completes emoji, words of code and formulas, whose fields Tab walks through", async () => {
  expect(await offered("|", ":rock")).toEqual([":rocket:"])
  expect(await offered("```js\nlet counter\n|\n```", "cou")).toContain("counter")
  expect(await offered("> $$\n> |\n> $$", "\\fr")).toContain("\\frac")
  await press("Tab")
  await page.keyboard.type("a")
  await press("Tab")
  await page.keyboard.type("b")
  expect(await text()).toBe("> $$\n> \\frac{a}{b|}\n> $$")
  await offersNothing("$$\n% |\n$$", "\\fr")
})

it("offers the snippets of a block's language, each once, and keeps offering them in a quote", async () => {
  await show("> ```js\n> let a = 1; |\n> let b = 2\n> ```")
  await page.waitForFunction(() => window.hasLanguage())
  for (const letter of "for") {
    await page.keyboard.type(letter)
    await expect.poll(options).toContain("for")
  }
  expect(await options()).toEqual(["for", "for"])
  await press("Escape")
})

it("breaks a line of code with Enter, unless the user has gone to a completion", async () => {
  const code = "```js\ncounter\n|\n```"
  await offered(code, "cou")
  await press("Enter")
  expect(await text()).toBe("```js\ncounter\ncou\n|\n```")
  await offered(code, "cou")
  await press("ArrowDown", "Enter")
  expect(await text()).toBe("```js\ncounter\ncounter|\n```")
})

it("takes no emoji at Enter where letters behind a colon may mean themselves", async () => {
  for (const typed of ["size:s", "level:warning", "ok :p"]) {
    await offered("|", typed)
    await press("Enter")
    expect(await text()).toBe(`${typed}\n\n|`)
  }
  await offered("|", "ok :smi")
  await press("Enter")
  expect(await text()).toBe("ok :smile:|")
  await offersNothing("|", "light:on")
})

it("goes on in the next line of the source behind a fence's language", async () => {
  await page.evaluate(() => window.editor.setMode("source"))
  for (const [typed, language] of [
    ["```py", "python"],
    ["```css", "css"],
    // Rust, not the "rscript" that begins so.
    ["```rs", "rs"],
  ] as const) {
    await offered("|", typed)
    await press("Enter")
    await page.keyboard.type("x")
    expect(await text()).toBe(`\`\`\`${language}\nx|`)
  }
  await page.evaluate(() => window.editor.setMode("visual"))
})

describe("keys that come before the list", () => {
  /** Types while the files are being looked for, then lets them come. */
  async function typeAhead(marked: string, typed: string, keys: string[], more: string) {
    await show(marked)
    await page.evaluate(() => {
      const {findFiles} = window.host
      const waiting: (() => void)[] = []
      window.host.findFiles = async names => {
        await new Promise<void>(resolve => waiting.push(resolve))
        return names
      }
      window.addEventListener(
        "files-found",
        () => {
          window.host.findFiles = findFiles
          for (const resolve of waiting) resolve()
        },
        {once: true},
      )
    })
    await page.keyboard.type(typed)
    await press(...keys)
    await page.keyboard.type(more)
    await page.evaluate(() => window.dispatchEvent(new Event("files-found")))
  }

  it.each([
    ["choose the first file", "a |", "[[no", ["Enter"], "", "a [[notes.md]]|"],
    ["choose the second", "|\n\nb", "[[no", ["ArrowDown", "Enter"], "", "[[my (old) notes.md]]|\n\nb"],
    ["choose where they were pressed", "> |", "[[no", ["Enter"], " and", "> [[notes.md]] and|"],
    ["break the line when nothing is found", "- |", "[[none", ["Enter"], "b", "- [[none\n- b|"],
    ["choose an emoji", "|", ":rock", ["Enter"], "!", ":rocket:!|"],
    ["choose a language", "|", "```yam", ["Tab"], "a", "```yaml\na|\n```"],
  ])("%s", async (_name, marked, typed, keys, more, result) => {
    await typeAhead(marked, typed, keys, more)
    await page.waitForFunction(result => window.markedText() === result, result)
  })
})
