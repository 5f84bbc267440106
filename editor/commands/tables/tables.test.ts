/*
 * Drives the visual editor in a real page with keys, mouse, clipboard events and an input method,
 * and checks what becomes of tables in the document. The usual path is that show or open sets a
 * source, a click or keys lead into a cell, press and type act on it, and the result is read back
 * from the page. There doc gives the whole source and cell the open cell's text. A bar in the text
 * given to open, and in what cell returns, stands for the caret. The tests share one page, so each
 * sets its own text before it works in a table.
 */
import {readFileSync} from "node:fs"
import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage(clipboardAccess)
const {open, press, settle} = editor
/**
 * The helpers read this variable when they are called, not when they are declared, so it is enough
 * that beforeAll fills it before the first test.
 */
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
    // Answers undefined where no cell is open or the caret is elsewhere; a test below relies on
    // that to see that a cell stayed closed.
    if (!input?.contains(selection.focusNode)) return
    const range = document.createRange()
    range.selectNodeContents(input)
    // The range runs from the start of the input to the focus of the selection, so its length is
    // the caret's offset in the text. With the caret behind the a of "ab", before is "a" and the
    // result "a|b". Of a selection it shows the end that moves.
    range.setEnd(selection.focusNode!, selection.focusOffset)
    const before = range.toString()
    return `${before}|${input.textContent.slice(before.length)}`
  })

const clickCell = async (text: string) => {
  // Quotes make Playwright match the whole text exactly, so "a" doesn't hit a cell that holds
  // "head". The click goes to the middle of the element, which is why tests press Home or End
  // before they count on a caret position.
  await page.click(`[data-qz-table] >> text="${text}"`)
  await settle()
}

/** Shows a text with the caret at its start. */
const show = (text: string) => open(`|${text}`)

const type = async (text: string) => {
  await page.keyboard.type(text)
  await settle()
}

/** Spells a word with an input method, and chooses what it stands for. */
async function compose(spelled: string, word: string) {
  const client = await page.context().newCDPSession(page)
  // The composition grows letter by letter, as h, hu, hui and so on for huiyi, with the caret at
  // its end. The word sent last takes the place of the whole composition. Nothing waits after
  // that, so callers poll for the result.
  for (let length = 1; length <= spelled.length; length++) {
    const text = spelled.slice(0, length)
    await client.send("Input.imeSetComposition", {text, selectionStart: length, selectionEnd: length})
    await settle()
  }
  await client.send("Input.insertText", {text: word})
}

const lines = (...rows: string[]) => rows.join("\n")
const table = lines("| a | b |", "| --- | --- |", "| c | d |")
/**
 * The foot stands first in the source but is drawn last, a comment lies between the rows, and two
 * cells span columns or rows. The order of the source is therefore not the order in which keys go
 * through the cells.
 */
const html = `<table>
<tfoot><tr><td>sum</td><td>5</td></tr></tfoot>
<!-- all -->
<tr><th colspan="2">head</th></tr>
<tr><td>a</td><td rowspan="2">b</td></tr>
<tr><td>c</td></tr>
</table>`
const around = (text: string) => `above\n\n${text}\n\nbelow`

describe("by keys alone", () => {
  it("a table is filled, grows behind its end and is taken back", async () => {
    await open("a|")
    await press("Control+t")
    const steps = [await doc()]
    expect(await cell()).toBe("|")
    // Three columns take ten texts: the head gets the first three, two rows the next six, and
    // "nine" stands alone in the last row. Bars and backticks have to come out escaped, or they
    // would part cells or begin code.
    for (const text of ["one", "two", "[[x|y", "`", "`", "four|", "", "", "eight", "nine"]) {
      // In one go: on a busy machine letters come too late to be undone together.
      if (text) await page.keyboard.insertText(text)
      await settle()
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
    // Steps that changed nothing, such as most presses of Tab, appear twice and are dropped by the
    // set. Reversed, the first entry is the state in which undo begins, so it goes too. Steps s0,
    // s1, s1, s2 would thus expect s1, s0 and then "a", the text before the table. The limit of 30
    // ends the loop if "a" is not reached.
    expect(back).toEqual([...new Set(steps)].reverse().slice(1).concat("a"))
  })

  it("comes from bars and dashes that are typed as text", async () => {
    await show("")
    await type("| a | b |")
    await press("Enter")
    await type("|---|:-:|")
    const before = await doc()
    await press("Enter")
    await type("c")
    await press("Tab")
    await type("d")
    expect(await doc()).toBe(lines("| a | b |", "| --- | :-: |", "| c | d |"))
    // The steps are the d, the c and the change into a table; Tab adds none. What comes back is
    // the text as it was typed, before it was written anew with padding.
    for (let step = 0; step < 3; step++) await press("Control+z")
    expect(await doc()).toBe(before)
  })

  it("leads into a table and out of it on every side", async () => {
    await show(around(table))
    await press("ArrowDown")
    expect(await cell()).toBe("|a")
    await press("ArrowLeft")
    expect(await editor.text()).toBe(around(table).replace("above", "above|"))
    // The first press enters the table in front of the a, the second passes the letter, and the
    // third goes on to the next cell.
    await press("ArrowRight", "ArrowRight", "ArrowRight")
    expect(await cell()).toBe("|b")
    await press("ArrowDown", "End", "ArrowRight")
    expect(await editor.text()).toBe(around(table).replace("below", "|below"))
    // The caret comes from the left edge of the text below, so it lands in the first column of the
    // last row and not in the last cell.
    await press("ArrowUp")
    expect(await cell()).toBe("|c")
    await press("Escape")
    expect(await editor.text()).toBe(around(table).replace("above", "above|"))
  })

  it("is left with Escape where no text stands above it", async () => {
    await show(`${table}\n\nbelow`)
    await clickCell("c")
    await press("Escape")
    expect(await editor.text()).toBe(`${table}\n\n|below`)
    await show(table)
    await clickCell("c")
    await press("Escape")
    // With no text on either side of the table, what is typed after Escape begins a paragraph of
    // its own behind it, parted by an empty line.
    await type("x")
    expect(await doc()).toBe(`${table}\n\nx`)
  })

  it("moves, adds and removes rows and columns", async () => {
    await show(around(table))
    await clickCell("c")
    // The caret stays in c when a row is added below it, so ArrowDown is needed to reach the new
    // row.
    await press("Control+Alt+ArrowDown", "ArrowDown")
    await type("x")
    expect(await doc()).toBe(around(`${table}\n| x |  |`))
    await press("Shift+ArrowUp")
    expect(await doc()).toBe(around(lines("| a | b |", "| --- | --- |", "| x |  |", "| c | d |")))
    // The first column moves behind the second together with the caret. A column is then put in
    // front of it, and here the caret stands in the new cell, where the exclamation mark lands.
    await press("Shift+ArrowRight", "Control+Alt+ArrowLeft", "!")
    expect(await doc()).toBe(
      around(lines("| b |  | a |", "| --- | --- | --- |", "|  | ! | x |", "| d |  | c |")),
    )
    // The head stays where it is: the keys select text there.
    await press("ArrowUp", "ArrowLeft", "Shift+ArrowUp", "y")
    // Index 2 is the head, after "above" and an empty line. Shift+ArrowUp has selected the b
    // there, and the y replaced it.
    expect((await doc()).split("\n")[2]).toBe("| y |  | a |")
  })

  it.each([
    ["a row", "c", "Shift+ArrowDown"],
    ["a column", "c", "Shift+ArrowRight"],
    ["a row that was moved up", "e", "Shift+ArrowUp"],
    ["an added row", "f", "Tab"],
  ])("keeps the caret in its cell while undo and redo move it: %s", async (_name, text, key) => {
    const rows = `${table}\n| e | f |`
    await show(around(rows))
    await clickCell(text)
    await press("End", key)
    // For the moves this is the same text with the caret at its end; for Tab it is the empty cell
    // of the new row. Undo has to lead back to the cell of before, and redo to this one.
    const moved = await cell()
    await press("Control+z")
    expect([await doc(), await cell()]).toEqual([around(rows), `${text}|`])
    await press("Control+y")
    expect(await cell()).toBe(moved)
    await press("Control+z")
    // Typing shows that the caret is not only drawn in the right cell: the letter also has to
    // reach the source at that place.
    await type("!")
    expect(await doc()).toBe(around(rows.replace(text, `${text}!`)))
  })

  it("links what is selected in a cell", async () => {
    await show(around(table))
    await clickCell("c")
    await press("Control+a", "Control+k")
    // The blank is written as %20, since a bare one would end the address in Markdown.
    await type("https://a.org/x y")
    await press("Enter")
    expect(await doc()).toContain("| [c](https://a.org/x%20y) | d |")
    // The caret stands behind the link afterwards, so further text doesn't become part of it.
    await type("!")
    expect(await doc()).toContain("| [c](https://a.org/x%20y)! | d |")
  })

  it("loses marks that got no text when it is left", async () => {
    await show(around(table))
    await clickCell("c")
    await press("Home", "Control+b", "Tab")
    expect(await doc()).toBe(around(table))
    // Tab has led to d. The blank typed last is gone from the result, and the marks close right
    // behind the x.
    await press("End", "Control+i", "x", "Space", "Tab")
    expect(await doc()).toContain("| c | d*x* |")
  })

  it.each([
    ["in a cell of nothing but blanks", "<td>\n  </td>", ["x"], "<td>x</td>"],
    [
      "bold, and then plain",
      "<td></td>",
      ["Control+b", "x", "Control+b", "y"],
      "<td><strong>x</strong>y</td>",
    ],
    ["over code without its looks", "<td><code>b</code> c</td>", ["Control+a", "x"], "<td>x</td>"],
    ["behind a format that got no text", "<td></td>", ["Control+b", "Shift+Tab"], "<td></td>"],
    ["above an empty line", "<td></td>", ["Control+Delete", "x", "Enter"], "<td>x<div><br></div></td>"],
  ])("writes %s", async (_name, cell, keys, written) => {
    await show(`<table><tr><td>a</td>${cell}</tr></table>`)
    await clickCell("a")
    // The cell under test may be empty and offer no text to click, so the way into it is Tab from
    // its neighbour. The keys are then pressed one by one, and the whole source is compared, so
    // that leftovers of a format would show.
    await press("Tab", ...keys)
    expect(await doc()).toBe(`<table><tr><td>a</td>${written}</tr></table>`)
  })

  it("copies a part of formatted text with its marks, and pastes it between others", async () => {
    // This test uses the real clipboard through Control+c and Control+v, which the page needs
    // leave for. Tests further down send clipboard events of their own instead.
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
    await show(around(table.replace("c", "c **de** f").replace("d |", "**gh** |")))
    await clickCell("de")
    await press("Home", "ArrowRight", "Shift+End", "Control+c", "Tab", "Home")
    // The three steps pass both asterisks and the g, so the paste lands inside the bold text. Its
    // marks are closed in front of what is pasted and opened again behind it, which leaves g and h
    // bold on their own.
    await press("ArrowRight", "ArrowRight", "ArrowRight", "Control+v")
    expect(await doc()).toContain("| **g** **de** f**h** |")
  })

  it("parts a cell into paragraphs and lines and joins them again", async () => {
    await show(around(table))
    await clickCell("c")
    await press("End", "Enter", "e", "Shift+Enter", "f")
    expect(await doc()).toContain("| <p>c</p><p>e<br>f</p> | d |")
    // From the start of the line f, the first Backspace takes away the line break, which gives
    // "ef". At the start of that paragraph the second one joins it to the c, and the third deletes
    // the c.
    await press("Home", "Backspace", "Home", "Backspace", "Backspace")
    expect(await doc()).toContain("| <p>ef</p> | d |")
    // Formats don't reach from one paragraph to the next.
    await press("End", "Control+b", "g", "Enter", "h")
    expect(await doc()).toContain("| <p>ef**g**</p><p>h</p> | d |")
    // One key formats both paragraphs, yet each gets its own pair of marks. In the first they go
    // around the bold g as well, hence the three asterisks at its end.
    await press("Control+a", "Control+i")
    expect(await doc()).toContain("| <p>*ef**g***</p><p>*h*</p> | d |")
  })

  it.each([table, html])("takes in no paragraph that undo and redo bring back beside it: %#", async text => {
    await show(`above\n\n${text}`)
    await press("Control+End")
    await type("below")
    await press("Control+z")
    await press("Control+y", "End")
    // After redo the caret must be in the paragraph and not in the table. If the table had taken
    // the paragraph in, the mark would end up in a cell or the empty line between them would be
    // lost.
    await type("!")
    expect(await doc()).toBe(`above\n\n${text}\n\nbelow!`)
    await show(`above\n\n${text}`)
    await page.evaluate(() =>
      visual.view.dispatch({changes: {from: 0, to: "above\n\n".length}, userEvent: "delete"}),
    )
    await clickCell("a")
    await press("Control+z", "End")
    await type("!")
    // Whether the exclamation mark lands in the paragraph or in the cell is left open. What counts
    // is that the paragraph is back, with an empty line between it and the table.
    expect(await doc()).toMatch(/^above!?\n\n[|<]/)
  })

  it("takes in composed text once it is whole", async () => {
    await open("a|")
    await press("Control+t")
    const empty = await doc()
    const client = await page.context().newCDPSession(page)
    const compose = (text: string) =>
      client.send("Input.imeSetComposition", {text, selectionStart: text.length, selectionEnd: text.length})
    // The source may not change while the word is still being spelled, so it is compared after
    // each stage and not only at the end.
    for (const text of ["n", "ni", "ni h", "ni hao"]) {
      await compose(text)
      await settle()
      expect(await doc()).toBe(empty)
    }
    await client.send("Input.insertText", {text: "你好"})
    await settle()
    expect(await doc()).toBe(empty.replace("|  |", "| 你好 |"))
    await type("!")
    // The first undo takes back only the exclamation mark, the second the whole word: the stages
    // of the composition are no steps of their own.
    await press("Control+z")
    expect(await doc()).toBe(empty.replace("|  |", "| 你好 |"))
    await press("Control+z")
    expect(await doc()).toBe(empty)
    // Given up again, it leaves nothing behind.
    await compose("shi")
    // An empty composition is what the input method sends when the word is given up.
    await compose("")
    await settle()
    await type("x")
    expect(await doc()).toBe(empty.replace("|  |", "| x |"))
  })

  it("opens the clicked cell in its place, though a link's source makes all rows wrap otherwise", async () => {
    const text = "words that wrap ".repeat(12)
    const rows = Array.from(
      {length: 40},
      (_, row) => `| ${text} | x${row} | [link${row}](https://example.com) |`,
    )
    await show(around(lines("| a | b | c |", "| --- | --- | --- |", ...rows)))
    // hasText looks for a part of the text. Names with two digits fit one cell among rows 0 to 39,
    // while "x2" would also find x20 to x29. The clicks alternate between links and plain cells in
    // neighbouring rows, so the one that closes and the one that opens can both change the layout.
    for (const name of ["link20", "x20", "link21", "x22"]) {
      const target = page.locator("[data-qz-table] td", {hasText: name})
      await target.scrollIntoViewIfNeeded()
      const middle = async () => {
        const {x, y, height} = (await target.boundingBox())!
        return {x: x + 6, y: y + height / 2}
      }
      const {x, y} = await middle()
      await page.mouse.click(x, y)
      await expect.poll(cell).toContain(name)
      await settle()
      // The cell is measured again after it has opened. It may be up to three pixels off the place
      // where it was clicked; a row that wraps differently above it would move it much further.
      expect(Math.abs((await middle()).y - y)).toBeLessThan(3)
    }
  })

  it("keeps the cell in its place while it grows in a table higher than the window", async () => {
    const rows = Array.from({length: 100}, (_, number) => `| ${number} | row ${number} |`)
    await show(around(lines("| a | b |", "| --- | --- |", ...rows)))
    await page.locator('[data-qz-table] >> text="row 60"').scrollIntoViewIfNeeded()
    await clickCell("row 60")
    const place = () => page.evaluate(() => Math.round(document.activeElement!.getBoundingClientRect().top))
    const before = await place()
    // Each round adds a line to the open cell and notes where its top is. Equal places fall
    // together in the set, so a single entry that equals the first place means that the cell never
    // moved.
    const seen = new Set<number>()
    for (let line = 0; line < 3; line++) {
      await press("Shift+Enter", "x")
      seen.add(await place())
    }
    expect([...seen]).toEqual([before])
  })

  it.each([
    ["a Markdown", table, "你", (text: string) => text.replace("| c |", "| 你c |")],
    ["an HTML", html, "好", (text: string) => text.replace(">c<", ">好c<")],
  ])(
    "keeps what is composed in %s cell, whatever happens meanwhile",
    async (_name, source, typed, result) => {
      const client = await page.context().newCDPSession(page)
      const compose = () =>
        client.send("Input.imeSetComposition", {text: typed, selectionStart: 1, selectionEnd: 1})
      await show(around(source))
      await clickCell("c")
      await press("Home")
      await compose()
      // Another cell changes from elsewhere.
      await page.evaluate(() => {
        const {view} = visual
        // Finds the first b that begins a cell, behind a bar and a blank in Markdown or behind a
        // tag in HTML. The change goes straight to the editor while the word is still composed in
        // the cell c.
        const at = view.state.doc.toString().search(/(?<=\| )b|(?<=>)b/)
        view.dispatch({changes: {from: at, to: at + 1, insert: "x"}})
      })
      await client.send("Input.insertText", {text: typed})
      await settle()
      // The expected source holds both changes: the x from elsewhere and the composed letter in
      // front of the c. Losing either would mean that one had overwritten the other.
      const changed = result(source.replace(/(?<=\| )b|(?<=>)b(?=<)/, "x"))
      await expect.poll(doc).toBe(around(changed))
      // The user goes to another cell in the middle of a word.
      await press("End")
      await compose()
      await clickCell("x")
      // The click ends the second word unfinished. It is kept as it stood, so the cell now has the
      // letter on both sides of the c.
      await expect.poll(doc).toBe(around(changed.replace(`${typed}c`, `${typed}c${typed}`)))
      await type("y")
      // The click may put the caret on either side of the x.
      expect(await doc()).toMatch(/xy|yx/)
    },
  )

  it.each([
    ["align it", "|  a  |  b   |\n|-----|------|\n|  cc |  d   |"],
    ["add rows and columns", "| n | a | b |\n| - | - | - |\n| 1 | x | y |\n| 2 | cc | d |"],
    ["move the row", "| a | b |\n| --- | --- |\n| cc | d |\n| e | f |"],
    ["change the cell's own text", "| a | b |\n| --- | --- |\n| Cc | d |\n"],
  ])("keeps the caret in its cell while others %s", async (_, changed) => {
    // The caret's cell is in the last row and first column here. The cases below put it into the
    // first row under the head, into the second column, or change its text to Cc, so neither its
    // position nor its text alone stays the same throughout.
    await show(around("| a | b |\n| --- | --- |\n| e | f |\n| cc | d |"))
    await clickCell("cc")
    await press("End")
    await page.evaluate(text => visual.synchronizeContent(text), around(changed))
    await settle()
    await type("!")
    // Who writes in a table pads it anew.
    const withoutPadding = (text: string) => text.replace(/[ -]+/g, "")
    // Blanks and dashes are taken out on both sides, which makes differently padded tables equal.
    // The pattern ignores case and puts the mark behind cc or Cc, whichever the case has.
    expect(withoutPadding(await doc())).toBe(withoutPadding(around(changed.replace(/cc/i, "$&!"))))
  })

  it("can be written in from both ends while thousands of rows are still drawn", async () => {
    const rows = Array.from({length: 3000}, (_, row) => `| a${row} | b |`)
    const source = lines("| a | b |", "| --- | --- |", ...rows)
    await show(around(source))
    // A row that isn't drawn yet has empty cells, so only rows without an empty child are counted.
    // More than none but fewer than 3000 shows that drawing is still under way when the keys are
    // pressed.
    const shown = () =>
      page.evaluate(() => document.querySelectorAll("[data-qz-table] tr:not(:has(> :empty))").length)
    await expect.poll(shown).toBeGreaterThan(0)
    expect(await shown()).toBeLessThan(3000)
    await press("Control+End", "ArrowUp", "ArrowUp", "End")
    await type("x")
    // Rows are counted from 0, so a2999 is the last one, at the far end from where drawing has
    // been seen to begin.
    expect(await cell()).toBe("a2999x|")
    expect(await doc()).toBe(around(source.replace("a2999", "a2999x")))
    await press("Control+z")
    expect(await doc()).toBe(around(source))
  })

  it("redoes with Caps Lock as without", async () => {
    await show(table)
    await clickCell("d")
    await type("x")
    const written = await doc()
    await press("Control+z")
    expect(await doc()).toBe(table)
    const client = await page.context().newCDPSession(page)
    // The modifiers are the protocol's bits for Control (2) and Shift (8). With Caps Lock on,
    // Shift gives a small z, which press can't express, so the key event is sent by hand.
    const key = {key: "z", code: "KeyZ", windowsVirtualKeyCode: 90, modifiers: 2 + 8}
    await client.send("Input.dispatchKeyEvent", {type: "rawKeyDown", ...key})
    await client.send("Input.dispatchKeyEvent", {type: "keyUp", ...key})
    expect(await doc()).toBe(written)
  })

  it("goes on in another table", async () => {
    await show(`${table}\n\n${table.replaceAll(/[a-d]/g, letter => letter.toUpperCase())}`)
    // The letters jump to and fro between the two tables, so a cell of one has to close when a
    // cell of the other opens. If a table kept its cell open, an x could land in the wrong place.
    for (const letter of ["c", "D", "a", "B"]) {
      await clickCell(letter)
      await press("End")
      await type("x")
    }
    const written = ["| ax | b |", "| cx | d |", "| A | Bx |", "| C | Dx |"]
    // Only lines with a letter of the cells are compared, which leaves out the empty lines and the
    // rows of dashes.
    expect((await doc()).split("\n").filter(line => /[a-d]/i.test(line))).toEqual(written)
  })

  it("removes a table that is empty, and only then", async () => {
    await open("a|")
    // This Backspace deletes the x and leaves an empty table standing. Only the next one, pressed
    // at the very start of the first cell, removes the table.
    await press("Control+t", "x", "Backspace")
    expect(await doc()).toContain("|  |  |  |")
    await press("Backspace")
    expect(await doc()).toMatch(/^a\s*$/)
    // Typing shows that the caret is in the text again once the table is gone.
    await type("b")
    expect(await doc()).toMatch(/^a\s*b$/)
  })
})

describe("cells that are selected in the text", () => {
  // The selections are ranges of the source and cross the bars or tags between cells. The word
  // goes into the first cell that the range touches and the others are emptied, while the marks
  // between them stay: from b to c, the b becomes the word and the c nothing.
  it.each([
    [table, "| a | b", "| 会议 |  |"],
    [table, "b |\n| --- | --- |\n| c", "| a | 会议 |"],
    [html, 'a</td><td rowspan="2">b', '<td>会议</td><td rowspan="2"></td>'],
  ])("give way to a composed word without a break, as one step: %#", async (text, selected, row) => {
    const source = around(text)
    await show(source)
    const begun = await page.evaluateHandle(
      ([anchor, head]) => {
        visual.view.dispatch({selection: {anchor, head}})
        const count = {begun: 0}
        // Listening on the window in the capture phase counts each start, even if a handler
        // further in stops the event. A count of 1 at the end means that the input method wasn't
        // interrupted and begun again when the cell opened.
        addEventListener("compositionstart", () => count.begun++, true)
        return count
      },
      [source.indexOf(selected), source.indexOf(selected) + selected.length] as const,
    )
    await compose("huiyi", "会议")
    await expect.poll(doc).toContain(row)
    expect(await begun.jsonValue()).toEqual({begun: 1})
    await expect.poll(cell).toBe("会议|")
    // Emptying the cells and writing the word are one step, so a single undo brings back the whole
    // selection's text.
    await press("Control+z")
    expect(await doc()).toBe(source)
  })
})

it("a caret comes into a cell whose text has become another one and back", async () => {
  const source = around(table)
  await show(source)
  const from = source.indexOf("c |")
  const select = async (anchor: number) => {
    await page.evaluate(anchor => {
      visual.view.focus()
      visual.view.dispatch({selection: {anchor}})
    }, anchor)
    await settle()
  }
  await select(from)
  // Leads the caret out of the table, so that the cell is closed while its text changes.
  await select(0)
  for (const insert of ["x", "c"]) {
    const changes = {from, to: from + 1, insert}
    await page.evaluate(changes => visual.view.dispatch({changes}), changes)
    await settle()
  }
  // The source is now the same as when the cell was open before, though it has changed twice
  // since. The cell still has to open with the caret in it.
  await select(from)
  expect(await cell()).toBe("|c")
})

it("shows what a search has found in a long table in the middle of the window", async () => {
  const rows = Array.from({length: 60}, (_, number) => `| ${number} | row ${number} |`)
  const source = around(lines("| a | b |", "| --- | --- |", ...rows))
  await show(source)
  const from = source.indexOf("row 30")
  // The match "row 30" is six characters long, and the caret is expected at its end.
  await page.evaluate(from => visual.goToFound(from, from + 6), from)
  await expect.poll(cell).toBe("row 30|")
  const isInMiddle = () =>
    page.evaluate(() => {
      const {top, height} = visual.view.scrollDOM.getBoundingClientRect()
      // The top of the open cell as a part of the visible height: 0 is the upper edge and 1 the
      // lower one. It is polled, since scrolling may go on after the cell has opened.
      const place = (document.activeElement!.getBoundingClientRect().top - top) / height
      return place > 0.3 && place < 0.7
    })
  await expect.poll(isInMiddle).toBe(true)
})

describe("a Markdown cell", () => {
  // Where the selection begins with formatted text, the composed word takes over its marks, even
  // those of a link inside bold, and even if a blank behind them is selected too. In the last case
  // it begins with plain text, so the word is plain and the marks go away with the b.
  it.each([
    ["**ab**", ["ArrowLeft", "Shift+Home"], "**会议**"],
    ["**ab** c", ["ArrowLeft", "Shift+Home"], "**会议**c"],
    ["**[ab](u)**", ["ArrowLeft", "Shift+Home"], "**[会议](u)**"],
    ["a **b** c", ["Shift+Home"], "会议"],
  ])("writes what is composed over a part of %s, as one step", async (text, keys, written) => {
    const source = around(table.replace("| c |", `| ${text} |`))
    await show(source)
    // The first td is the cell that stood for c, as the head's cells are no td. Text with marks is
    // spread over several elements, so it can't be found by its whole text.
    await page.click("[data-qz-table] td")
    await press("End", ...keys)
    await compose("huiyi", "会议")
    await expect.poll(doc).toBe(source.replace(text, written))
    await press("Control+z")
    expect(await doc()).toBe(source)
  })

  it("shows the marks of a picture while the caret is in it, and never a picture's data", async () => {
    await show(around(table.replace("| c |", "| ![e](data:image/png;base64,AAAA) f |")))
    await page.click("[data-qz-table] td", {position: {x: 4, y: 8}})
    await press("End")
    expect(await cell()).toBe("e f|")
    await press("Home")
    // Only the marks matter here, so the caret's bar is taken out. The brackets for the address
    // are empty: the data is left out of what is shown, though it stays in the source.
    expect((await cell())?.replace("|", "")).toBe("![e]() f")
  })

  it("opens where its formula is clicked", async () => {
    await show(around(table.replace("| c |", "| c $x^2+y^2$ |")))
    const {x, y, width, height} = (await page.locator("[data-qz-table] .katex-html").boundingBox())!
    await page.mouse.click(x + width / 2, y + height / 2)
    await settle()
    // The middle of the formula is near its plus sign, so the pattern lets the caret stand on
    // either side of it. The rest of the source has to be there with its dollar signs.
    expect(await cell()).toMatch(/^c \$x\^2.?\|.?y\^2\$$/)
  })

  it("stays closed when the card of an embed is clicked, which changes the embed alone", async () => {
    // The first embed is only code that looks like one. Deleting by the card must take away the
    // second and leave the code, which also leaves two blanks in front of the f.
    await show(around(table.replace("| c |", "| `![[e]]` ![[e]] f |")))
    await page.locator("[data-qz-table] .qz-reference-body").click()
    await settle()
    expect(await cell()).toBeUndefined()
    await page.locator('[data-qz-table] [data-action="delete"]').click()
    expect(await doc()).toBe(around(table.replace("| c |", "| `![[e]]`  f |")))
  })
})

it("tells the assistant what is selected now: text of a cell, or the cells that were marked last", async () => {
  const selected = () => page.evaluate(() => visual.getSelectionContext()?.markdown)
  await show(around(table))
  await page.dblclick('[data-qz-table] >> text="c"')
  expect(await selected()).toBe("c")
  const [from, to] = await Promise.all(
    ["c", "d"].map(async text => (await page.locator(`[data-qz-table] >> text="${text}"`).boundingBox())!),
  )
  await page.mouse.move(from!.x + 4, from!.y + 4)
  await page.mouse.down()
  // Moving in several steps makes the page see the pointer come over the next cell while the
  // button is down. That marks the cells, and letting go of the button hands them to the
  // assistant.
  await page.mouse.move(to!.x + 4, to!.y + 4, {steps: 3})
  await page.mouse.up()
  expect(await selected()).toContain("| c | d |")
  await clickCell("b")
  // A text selection made later replaces the cells that were remembered from the drag.
  await press("Home", "Shift+End")
  expect(await selected()).toBe("b")
})

describe("an HTML table", () => {
  it("is written in cell by cell, and nothing else in it changes", async () => {
    await show(around(html))
    await clickCell("head")
    await press("End")
    await type(" x")
    expect(await doc()).toBe(around(html.replace("head", "head x")))
    // Tab goes from the head, which fills both columns, to a. The arrows keep the caret's
    // horizontal place and not an edge: from behind the 1 it comes down behind the c, and from
    // there into the middle of "sum" in the foot, which is drawn last.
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
    // One undo for each of the four cells that were written in.
    for (let count = 0; count < 4; count++) await press("Control+z")
    expect(await doc()).toBe(around(html))
  })

  it("lets a column be dragged to another width, and no further than it can be read", async () => {
    await show(around("<table><tr><td>a</td><td>b</td></tr></table>"))
    const {x, y, width} = (await page.locator("[data-qz-table] td").first().boundingBox())!
    const drag = async (from: number, to: number) => {
      // The pointer first comes to the right border of the first cell and moves on it before the
      // button goes down, so that the border can be found by hovering.
      await page.mouse.move(from, y + 9)
      await page.mouse.move(from - 1, y + 10)
      await page.mouse.down()
      await page.mouse.move(to, y + 10, {steps: 3})
      await page.mouse.up()
      await settle()
    }
    await drag(x + width, x + 150)
    // The border is dropped 150 pixels from the cell's left edge. The pattern allows 140 to 159,
    // which leaves room for where exactly it was taken hold of.
    expect(await doc()).toMatch(/<col style="width: 1[45]\dpx;">/)
    await press("Control+z")
    expect(await doc()).toBe(around("<table><tr><td>a</td><td>b</td></tr></table>"))
  })

  it("shows the source of a wiki link while the caret is in it", async () => {
    await show(around("<table><tr><td>see [[folder/Note|this]] now</td></tr></table>"))
    const visible = async () => (await page.innerText("[data-qz-table] td")).trim()
    expect(await visible()).toBe("see this now")
    await page.click("[data-qz-table] td", {position: {x: 4, y: 10}})
    await press("Home")
    expect(await visible()).toBe("see this now")
    // Four steps pass "see" and the blank behind it, which brings the caret to the link, and its
    // source appears.
    for (let count = 0; count < 4; count++) await press("ArrowRight")
    expect(await visible()).toBe("see [[folder/Note|this]] now")
    await press("End", "!")
    expect(await visible()).toBe("see this now!")
    expect(await doc()).toContain("<td>see [[folder/Note|this]] now!</td>")
  })

  it("formats what is selected, and takes it back", async () => {
    await show(around(html))
    await clickCell("head")
    await press("Home", "Shift+ArrowRight", "Shift+ArrowRight", "Control+b")
    expect(await doc()).toContain("<strong>he</strong>ad")
    // The same key takes the element away again without a trace: the source has to be exactly what
    // it was, with no empty element and no split text.
    await press("Control+b")
    expect(await doc()).toBe(around(html))
    await press("End", "Enter", "x", "Control+a", "Control+b")
    expect(await doc()).toContain("><p><strong>head</strong></p><p><strong>x</strong></p><")
    // Each paragraph got a strong element of its own. Since all selected parts are bold now, the
    // key removes the format instead of adding it.
    await press("Control+a", "Control+b")
    expect(await doc()).toContain("><p>head</p><p>x</p><")
  })

  it("gets no empty line above a paragraph", async () => {
    await show(around(html))
    await clickCell("head")
    // At the start of the paragraph the first Shift+Enter does nothing. After one step to the
    // right the second makes a break behind the h.
    await press("Home", "Shift+Enter", "ArrowRight", "Shift+Enter")
    expect(await doc()).toBe(around(html.replace("head", "h<br>ead")))
  })
})

describe("the clipboard", () => {
  /** Sends a clipboard event to what has the focus and answers what was put on the clipboard. */
  const clipboard = (type: "copy" | "cut" | "paste", data: Record<string, string> = {}) =>
    page.evaluate(
      async ([type, data]) => {
        const clipboardData = new DataTransfer()
        for (const [name, text] of Object.entries(data)) clipboardData.setData(name, text)
        // An event made by a script sets off no clipboard action of the browser. What comes back
        // was therefore written by a handler, and what is pasted was inserted by one.
        const event = new ClipboardEvent(type, {clipboardData, bubbles: true, cancelable: true})
        document.activeElement!.dispatchEvent(event)
        await new Promise(requestAnimationFrame)
        return clipboardData.getData("text/plain")
      },
      [type, data] as const,
    )
  const paste = (data: Record<string, string>) => clipboard("paste", data)
  const spreadsheet = readFileSync("editor/commands/clipboard/fixtures/spreadsheet.html", "utf8")

  // Tables and text with tabs fill cells from d on, to the right and down, and replace the d. The
  // table grows as needed: three columns from the second one on make four. Anything else goes into
  // the text in front of the d, with line breaks for blocks and lines. The row of dashes in copied
  // cells isn't filled in as a row.
  it.each<[string, Record<string, string>, string[]]>([
    [
      "a spreadsheet's range",
      {"text/html": spreadsheet, "text/plain": "x"},
      [
        "| a | b |  |  |",
        "| --- | --- | --- | --- |",
        "| c | Month | Income | Costs |",
        "|  | January | 1200 | 800 |",
        "|  | February | 950 |  |",
      ],
    ],
    [
      "a web page's table",
      {
        "text/html":
          "<p></p><table><tr><td><b>1</b></td><td>*2*</td></tr><tr><td>3|4</td><td>https://a.org/b_c</td></tr></table>",
      },
      ["| a | b |  |", "| --- | --- | --- |", "| c | **1** | \\*2\\* |", "|  | 3\\|4 | https://a.org/b_c |"],
    ],
    [
      "text parted by tabs",
      {"text/plain": "1\t2\r\n3\t4\r\n"},
      ["| a | b |  |", "| --- | --- | --- |", "| c | 1 | 2 |", "|  | 3 | 4 |"],
    ],
    [
      "cells of a table",
      {"text/plain": "| 1 | x\\|y |\n| - | - |\n\n"},
      ["| a | b |  |", "| --- | --- | --- |", "| c | 1 | x\\|y |"],
    ],
    ["formatted text", {"text/html": "<b>x</b> y"}, ["| a | b |", "| --- | --- |", "| c | **x** yd |"]],
    [
      "blocks as lines",
      {"text/html": "<h2>x</h2><ul><li>y</li></ul><pre>a</pre>"},
      ["| a | b |", "| --- | --- |", "| c | x<br>- y<br>`a`d |"],
    ],
    ["text of several lines", {"text/plain": "x\r\ny"}, ["| a | b |", "| --- | --- |", "| c | x<br>yd |"]],
    ["a line with its end", {"text/plain": "x\r\n"}, ["| a | b |", "| --- | --- |", "| c | xd |"]],
  ])("puts %s into an open cell or from there on", async (_name, data, rows) => {
    await show(around(table))
    await clickCell("d")
    await press("Home")
    await paste(data)
    await settle()
    expect(await doc()).toBe(around(lines(...rows)))
  })

  // Control+Enter leaves the cell chosen but closed, so the paste replaces the d instead of
  // standing beside it. One line with a tab is enough to make every line a row; the shorter ones
  // leave their second cell empty.
  it.each<[string, Record<string, string>, string[]]>([
    ["text", {"text/plain": "7"}, ["| a | b |", "| --- | --- |", "| c | 7 |"]],
    ["formatted text", {"text/html": "<b>x</b> y"}, ["| a | b |", "| --- | --- |", "| c | **x** y |"]],
    [
      "lines with and without tabs",
      {"text/plain": "1\n2\t3\n4\n"},
      ["| a | b |  |", "| --- | --- | --- |", "| c | 1 |  |", "|  | 2 | 3 |", "|  | 4 |  |"],
    ],
  ])("puts %s in place of what a chosen cell holds", async (_name, data, rows) => {
    await show(around(table))
    await clickCell("d")
    await press("Control+Enter")
    expect(await clipboard("copy")).toBe("d")
    await paste(data)
    await settle()
    expect(await doc()).toBe(around(lines(...rows)))
    await press("Control+z")
    expect(await doc()).toBe(around(table))
  })

  it.each([
    [table, "d", "| c | d ef |"],
    [html, "head", ">head ef</th>"],
  ])("goes on with the text of a chosen cell when somebody types", async (text, cell, expected) => {
    await show(around(text))
    await clickCell(cell)
    await press("Control+Enter")
    // The first key is a blank, which counts as writing too. It opens the chosen cell with the
    // caret at its end, and the browser then puts the blank there, so nothing of the old text is
    // lost.
    await page.keyboard.type(" ef")
    await settle()
    expect(await doc()).toContain(expected)
  })

  it("puts new rows and columns beside a merged cell, not into it", async () => {
    const merged = '<td rowspan="2" colspan="2">a</td>'
    await show(around(`<table><tr>${merged}<td>b</td></tr><tr><td>c</td></tr></table>`))
    await clickCell("a")
    // The cell covers two rows and two columns. The row has to go below the second row and the
    // column behind the second column, which gives 2 + 1 + 1 = 4 cells in the last row.
    await press("Control+Alt+ArrowDown", "Control+Alt+ArrowRight")
    const rows = [`${merged}<td></td><td>b</td>`, "<td></td><td>c</td>", "<td></td>".repeat(4)]
    expect(await doc()).toContain(rows.map(row => `<tr>${row}</tr>`).join(""))
  })

  it("fills marked cells from the first of them on, whichever was touched last", async () => {
    await show(around(table))
    await clickCell("d")
    // Marks all four cells from the last back to the first. The four values then fit exactly from
    // the upper left on.
    await page.click('[data-qz-table] >> text="a"', {modifiers: ["Shift"]})
    await paste({"text/plain": "1\t2\n3\t4"})
    await settle()
    expect(await doc()).toBe(around(lines("| 1 | 2 |", "| --- | --- |", "| 3 | 4 |")))
  })

  // The caret stands between "he" and "ad". The first pasted paragraph joins the text before it
  // and the last one the text behind it, while one in the middle stays whole. Inline content parts
  // nothing, and escaped tags stay text. The plain version is passed over where there is HTML.
  it.each([
    ["<p>x</p><p>y</p>", "<p>hex</p><p>yad</p>"],
    ["<p>x</p><p>y</p><p>z</p>", "<p>hex</p><p>y</p><p>zad</p>"],
    ["<b>x</b> y", "he<strong>x</strong> yad"],
    ["<b>x</b> &lt;i&gt; *y*", "he<strong>x</strong> &lt;i&gt; *y*ad"],
  ])("parts the text of an HTML cell around %s", async (data, result) => {
    await show(around(html))
    await clickCell("head")
    await press("Home", "ArrowRight", "ArrowRight")
    await paste({"text/html": data, "text/plain": "plain"})
    await settle()
    expect(await doc()).toContain(`<th colspan="2">${result}</th>`)
  })

  it("keeps text with bars in its cell", async () => {
    await show(around(table))
    await clickCell("d")
    await press("End")
    await paste({"text/plain": "x|y"})
    await page.keyboard.type("z")
    await settle()
    expect(await doc()).toContain("| dx\\|yz |")
    await press("Control+Enter")
    // Two lines become two rows in the chosen cell's column, but the bars don't make columns. They
    // are escaped, inside code as well, since a bare bar would end the cell there too.
    await paste({"text/plain": "1|2\n`3|4`"})
    await settle()
    expect(await doc()).toBe(around(lines("| a | b |", "| --- | --- |", "| c | 1\\|2 |", "|  | `3\\|4` |")))
  })

  it.each([
    ["a Markdown", table, "| c | d![dot](pic.png)e f |"],
    ["an HTML", html, '>d<img src="pic.png" alt="dot">e f</td>'],
  ])(
    "puts a picture into %s cell once it is stored, while the user writes on",
    async (_name, text, expected) => {
      await page.evaluate(() => {
        // Storing the picture is replaced by a promise that stays open until the test calls
        // stored, so the moment at which the picture arrives is under control.
        Object.assign(visual.options, {
          onInsertImage: () =>
            new Promise(resolve =>
              Object.assign(window, {stored: () => resolve({src: "pic.png", alt: "dot"})}),
            ),
        })
      })
      // Gives the HTML table a cell d as well; the Markdown table has no such text and stays as it
      // is.
      await show(around(text.replace(">b<", ">d<")))
      await clickCell("d")
      await press("End")
      await page.evaluate(() => {
        const clipboardData = new DataTransfer()
        clipboardData.items.add(new File(["x"], "dot.png", {type: "image/png"}))
        const event = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
        document.activeElement!.dispatchEvent(event)
      })
      // The e is typed while the picture is still being stored. The picture must nevertheless come
      // in between the d and the e, where it was pasted, and the cell must go on taking text
      // afterwards.
      await type("e")
      await page.evaluate(() => (window as unknown as {stored(): void}).stored())
      await settle()
      await press("End")
      await type(" f")
      expect(await doc()).toContain(expected)
    },
  )

  it("takes the source along, of text and of cells", async () => {
    const source = lines("| a | **bold** |", "| --- | :-: |", "| c | d |")
    await show(around(source))
    await clickCell("bold")
    await press("Control+a")
    expect(await clipboard("cut")).toBe("**bold**")
    expect(await doc()).toBe(around(source.replace("**bold**", "").replace("|  |", "|  |")))
    await press("Control+z")
    await clickCell("c")
    await page.click('[data-qz-table] >> text="bold"', {modifiers: ["Shift"]})
    await settle()
    // All four cells are marked, so the copy is the whole table, with the bold marks and the row
    // that aligns the second column.
    expect(await clipboard("copy")).toBe(source)
    // Clears the texts only: rows, columns and alignment stay.
    await press("Delete")
    expect(await doc()).toBe(around(lines("|  |  |", "| --- | :-: |", "|  |  |")))
  })
})
