import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})

const doc = () => page.evaluate(() => visual.view.state.doc.toString())

/** The open cell's text with the caret in it. */
const cell = () =>
  page.evaluate(() => {
    const input = document.querySelector(".qz-cell-input")
    const selection = getSelection()!
    if (!input?.contains(selection.focusNode)) return
    const range = document.createRange()
    range.selectNodeContents(input)
    range.setEnd(selection.focusNode!, selection.focusOffset)
    const before = range.toString()
    return `${before}|${input.textContent.slice(before.length)}`
  })

const clickCell = async (text: string) => {
  await page.click(`[data-qz-table] >> text="${text}"`)
  await settle()
}

const type = async (text: string) => {
  await page.keyboard.type(text)
  await settle()
}

const lines = (...rows: string[]) => rows.join("\n")
const table = lines("| a | b |", "| --- | --- |", "| c | d |")
const around = (text: string) => `above\n\n${text}\n\nbelow`

describe("by keys alone", () => {
  it("a table is filled, grows behind its end and is taken back", async () => {
    await open("a|")
    await press("Control+t")
    const steps = [await doc()]
    expect(await cell()).toBe("|")
    for (const text of ["one", "two", "[[x|y", "`", "`", "four|", "", "", "eight", "nine"]) {
      await type(text)
      steps.push(await doc())
      await press("Tab")
      steps.push(await doc())
    }
    expect(steps.at(-1)).toBe(
      `a\n\n${lines(
        "| one | two | [[x\\|y |",
        "| --- | --- | --- |",
        "| \\` | \\` | four\\| |",
        "|  |  | eight |",
        "| nine |  |  |",
      )}`,
    )
    const back: string[] = []
    do {
      await press("Control+z")
      back.push(await doc())
    } while (back.length < 30 && back.at(-1) !== "a")
    expect(back).toEqual([...new Set(steps)].reverse().slice(1).concat("a"))
  })

  it("leads into a table and out of it on every side", async () => {
    await open(around(table).replace("above", "|above"))
    await press("ArrowDown")
    expect(await cell()).toBe("|a")
    await press("ArrowLeft")
    expect(await editor.text()).toBe(around(table).replace("above", "above|"))
    await press("ArrowRight", "ArrowRight", "ArrowRight")
    expect(await cell()).toBe("|b")
    await press("ArrowDown", "End", "ArrowRight")
    expect(await editor.text()).toBe(around(table).replace("below", "|below"))
    await press("ArrowUp")
    expect(await cell()).toBe("|c")
  })

  it("moves, adds and removes rows and columns", async () => {
    await open(around(table))
    await clickCell("c")
    await press("Control+Alt+ArrowDown", "ArrowDown")
    await type("x")
    expect(await doc()).toBe(around(`${table}\n| x |  |`))
    await press("Shift+ArrowUp")
    expect(await doc()).toBe(around(lines("| a | b |", "| --- | --- |", "| x |  |", "| c | d |")))
    await press("Shift+ArrowRight", "Control+Alt+ArrowLeft", "!")
    expect(await doc()).toBe(
      around(lines("| b |  | a |", "| --- | --- | --- |", "|  | ! | x |", "| d |  | c |")),
    )
    // The head stays where it is: the keys select text there.
    await press("ArrowUp", "ArrowLeft", "Shift+ArrowUp", "y")
    expect((await doc()).split("\n")[2]).toBe("| y |  | a |")
  })

  it("parts a cell into paragraphs and lines and joins them again", async () => {
    await open(around(table))
    await clickCell("c")
    await press("End", "Enter", "e", "Shift+Enter", "f")
    expect(await doc()).toContain("| <p>c</p><p>e<br>f</p> | d |")
    await press("Home", "Backspace", "Home", "Backspace", "Backspace")
    expect(await doc()).toContain("| <p>ef</p> | d |")
  })

  it("takes in composed text once it is whole", async () => {
    await open("a|")
    await press("Control+t")
    const empty = await doc()
    const client = await page.context().newCDPSession(page)
    const compose = (text: string) =>
      client.send("Input.imeSetComposition", {text, selectionStart: text.length, selectionEnd: text.length})
    for (const text of ["n", "ni", "ni h", "ni hao"]) {
      await compose(text)
      await settle()
      expect(await doc()).toBe(empty)
    }
    await client.send("Input.insertText", {text: "你好"})
    await settle()
    expect(await doc()).toBe(empty.replace("|  |", "| 你好 |"))
    await type("!")
    await press("Control+z")
    expect(await doc()).toBe(empty)
    // Given up again, it leaves nothing behind.
    await compose("shi")
    await compose("")
    await settle()
    await type("x")
    expect(await doc()).toBe(empty.replace("|  |", "| x |"))
  })

  it("removes a table that is empty, and only then", async () => {
    await open("a|")
    await press("Control+t", "x", "Backspace")
    expect(await doc()).toContain("|  |  |  |")
    await press("Backspace")
    expect(await doc()).toMatch(/^a\s*$/)
    await type("b")
    expect(await doc()).toMatch(/^a\s*b$/)
  })
})

const html = `<table>
<tfoot><tr><td>sum</td><td>5</td></tr></tfoot>
<!-- all -->
<tr><th colspan="2">head</th></tr>
<tr><td>a</td><td rowspan="2">b</td></tr>
<tr><td>c</td></tr>
</table>`

describe("an HTML table", () => {
  it("is written in cell by cell, and nothing else in it changes", async () => {
    await open(around(html))
    await clickCell("head")
    await press("End")
    await type(" x")
    expect(await doc()).toBe(around(html.replace("head", "head x")))
    await press("Tab", "1", "ArrowDown", "2", "ArrowDown", "3")
    expect(await doc()).toBe(
      around(
        html
          .replace("head", "head x")
          .replace(">a<", ">1a<")
          .replace(">c<", ">c2<")
          .replace(">sum<", ">su3m<"),
      ),
    )
    for (let count = 0; count < 4; count++) await press("Control+z")
    expect(await doc()).toBe(around(html))
  })

  it("formats what is selected, and takes it back", async () => {
    await open(around(html))
    await clickCell("head")
    await press("Home", "Shift+ArrowRight", "Shift+ArrowRight", "Control+b")
    expect(await doc()).toContain("<strong>he</strong>ad")
    await press("Control+b")
    expect(await doc()).toBe(around(html))
  })
})
