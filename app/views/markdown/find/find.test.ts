/*
 * Checks searching twice: as plain functions on short strings, then through the find bar of a
 * running workbench. The long test is a chain in which each step relies on the focus, the count
 * and the text that the one before left. The last one covers the time limit for expressions.
 */
import {describe, expect, it} from "vitest"
import {shareWorkbench} from "../../../../testing/shared-workbench"
import {countMatches, findMatches, matchAt, nextMatch, preserveCaseReplacement} from "./matches"

describe("matches", () => {
  const found = (text: string, query: string, options = {}) => {
    const matches = findMatches(text, {query, ignoreCase: true, isExpression: false, ...options})
    return Array.from({length: countMatches(matches)}, (_, index) => {
      const {from, to} = matchAt(matches, index)
      return text.slice(from, to)
    })
  }

  // A plain query has its special characters escaped, so "a.b" passes over "axb". With "^b$" the b
  // of "ab" is left out, as it doesn't begin its line.
  it.each([
    ["the very characters", "a.b axb A.B", "a.b", {}, ["a.b", "A.B"]],
    ["in their case", "a.b A.B", "a.b", {ignoreCase: false}, ["a.b"]],
    ["an expression", "a.b axb", "a.b", {isExpression: true}, ["a.b", "axb"]],
    ["an expression for whole lines", "ab\nb\nb", "^b$", {isExpression: true}, ["b", "b"]],
  ])("are %s", (_name, text, query, options, expected) => {
    expect(found(text, query, options)).toEqual(expected)
  })

  it("are gone through around the ends", () => {
    const matches = Uint32Array.of(3, 4, 6, 7, 9, 10)
    // The matches begin at 3, 6 and 9, and a start equal to the position doesn't count. Forwards,
    // 3 leads to index 1, and 9 wraps to 0; backwards, 3 wraps to 2.
    expect([-1, 3, 9].map(position => nextMatch(matches, position, false))).toEqual([0, 1, 0])
    expect([3, 9, Number.POSITIVE_INFINITY].map(position => nextMatch(matches, position, true))).toEqual([
      2, 1, 2,
    ])
  })

  it("are replaced in their case", () => {
    const replaced = ["WORD", "word", "Word", "wOrd"].map(matched =>
      preserveCaseReplacement("newTerm", matched),
    )
    // "wOrd" fits no pattern, so the replacement stays as written.
    expect(replaced).toEqual(["NEWTERM", "newterm", "NewTerm", "newTerm"])
  })
})

describe("the find bar", () => {
  const begin = shareWorkbench()

  it.each(["page", "source"])("finds and replaces in the %s, as one step to undo", async mode => {
    const text = "# Word\r\n\r\n**word** and word\r\n\r\n| word | b |\r\n| --- | --- |\r\n| a | b |\r\n"
    const workbench = await begin({"a.md": text})
    const {page} = workbench
    // As half a screen, with little room for the bar.
    await page.setViewportSize({width: 800, height: 700})
    await workbench.open("a.md")
    if (mode === "source") {
      await page.keyboard.press("Control+Shift+3")
      await page.locator(".markdown-source .cm-content >> visible=true").waitFor()
    }
    const count = page.locator(".find-bar output")
    await page.keyboard.press("Control+f")
    // The second "Match case" undoes the first, so the search below ignores case and also counts
    // the heading's "Word".
    for (const name of ["Match case", "Match case", "Next", "Previous"]) {
      await page.getByRole("button", {name, exact: true}).click()
      await page.locator("input[type=search]:focus").waitFor()
    }
    await page.getByRole("searchbox").fill("word")
    await count.getByText("1/4").waitFor()
    await page.keyboard.press("Shift+Enter")
    await count.getByText("4/4").waitFor()

    await page.getByRole("button", {name: "Toggle replace"}).click()
    const field = page.getByRole("textbox", {name: "Replace"})
    await field.and(page.locator(":focus")).waitFor()
    await page.keyboard.type("term")
    // The window remembers it.
    const preserveCase = page.getByRole("button", {name: "Preserve case", pressed: false})
    // The locator finds the button only while it is off, so a remembered setting isn't switched
    // off again.
    if (await preserveCase.count()) await preserveCase.click()
    await field.and(page.locator(":focus")).waitFor()
    if (mode === "page") await page.getByRole("button", {name: "Replace current match"}).click()
    else await field.press("Enter")
    // The fourth match, in the table, is replaced, and the search goes around to the first of the
    // three left.
    await count.getByText("1/3").waitFor()
    if (mode === "source") await field.and(page.locator(":focus")).waitFor()
    await page.getByRole("button", {name: "Replace all"}).click()
    await count.getByText("0/0").waitFor()
    const replaced = text.replaceAll("word", "term").replace("Word", "Term")
    await workbench.holds("a.md", replaced)
    await page.keyboard.press("Escape")
    await page.keyboard.press("Control+z")
    // One undo brings back all three of "Replace all"; the table's single replacement stays until
    // the next.
    await workbench.holds("a.md", text.replace("| word", "| term"))
    await page.keyboard.press("Control+z")
    await workbench.holds("a.md", text)
  })

  it("gives up an expression that never ends", async () => {
    const workbench = await begin({"a.md": `${"some ordinary prose ".repeat(50)}\n`})
    const {page} = workbench
    await workbench.open("a.md")
    await page.keyboard.press("Control+f")
    await page.getByRole("button", {name: "Use regular expression"}).click()
    // The text has no colon, so the nested repetition tries a vast number of splits before it
    // could fail.
    await page.getByRole("searchbox").fill("(\\w+\\s?)+:")
    await page.getByTitle("This expression takes too long").first().waitFor()
    // The slow search ended its worker, so this one needs a new worker; "prose" occurs once in
    // each of the 50 repeats.
    await page.getByRole("searchbox").fill("pr.se")
    await page.locator(".find-bar output").getByText("1/50").waitFor()
  })
})
