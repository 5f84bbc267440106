/*
 * Drives a real browser with clicks, drags and keys in the visual mode and compares the note
 * afterwards with what is expected. Notes are written with their selection in them: `|` is the
 * caret, and `‹›` enclose selected text. Each test begins with `open`, since all share one page,
 * and calls `settle` where the editor has to catch up before anything is read. Points to press
 * come from `edgeOf`, which measures the words as drawn, so hidden marks take up no room in them.
 */
import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
// Tests are collected before hooks run, so `page` is still unset while the tables of `it.each` are
// built.
beforeAll(() => {
  page = editor.page
})

/** Where a word begins or ends in the window. */
const edgeOf = (word: string, edge: "start" | "end") =>
  page.evaluate(
    ([word, edge]) => {
      // This runs in the browser, where the test's scope doesn't exist: `word` and `edge` come in
      // as arguments, and only plain data can go back.
      const nodes = document.createTreeWalker(visual.view.contentDOM, NodeFilter.SHOW_TEXT)
      const range = document.createRange()
      while (nodes.nextNode()) {
        const node = nodes.currentNode as Text
        // A word has to stand in one text node as a whole, and only its first occurrence there is
        // tried.
        const at = node.data.indexOf(word)
        if (at < 0) continue
        range.setStart(node, at)
        range.setEnd(node, at + word.length)
        const {left, right, top, height} = range.getBoundingClientRect()
        // Text without a height isn't shown, so the search goes on in the next node.
        if (height) return {x: edge === "start" ? left : right, y: top + height / 2}
      }
      throw new Error(`"${word}" isn't there`)
    },
    [word, edge] as const,
  )

async function drag(from: string, to: string, isBackward = false) {
  // Both ends are measured before the press, as marks that come into view could move the text.
  // Backwards, the drag goes from the end of `from` to the start of `to`.
  const [start, end] = [
    await edgeOf(from, isBackward ? "end" : "start"),
    await edgeOf(to, isBackward ? "start" : "end"),
  ]
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  await page.mouse.move((start.x + end.x) / 2, (start.y + end.y) / 2, {steps: 3})
  await page.mouse.move(end.x, end.y, {steps: 3})
  await page.mouse.up()
  await settle()
}

describe("marks that don't show", () => {
  it("go along with the text that a drag covers", async () => {
    await open("|a **bold [link](b.md)** c")
    // The bold text ends in a link, so its content ends at 21 but its shown text at 14, behind
    // `link`. A head at 14 therefore covers it, and `expandToInlineNode` widens the selection to
    // 2–23.
    await drag("bold", "link")
    expect(await text()).toBe("a ‹**bold [link](b.md)**› c")
    await open("|a **bold** c")
    // The drag begins at 5, behind the `b`, while the shown text begins at 4: it isn't covered, so
    // the marks stay out.
    await drag("old", "bold")
    expect(await text()).toBe("a **b‹old›** c")
    await drag("c", "bold", true)
    expect(await text()).toBe("a ‹**bold** c›")
  })

  it.each([
    ["a **bold** c", "end", "a **bold**x| c"],
    ["a `bold` c", "end", "a `bold`x| c"],
    ["a `bold` c", "start", "a x|`bold` c"],
    ["a [`bold`](b.md)", "end", "a [`bold`](b.md)x|"],
  ] as const)("are left behind by a click beside them: %s, %s", async (note, edge, result) => {
    await open(`|${note}`)
    const {x, y} = await edgeOf("bold", edge)
    // One pixel is within the tolerance of `nearestInlineBoundary`. Where code and link end at the
    // same place, the widest construct wins, which puts the `x` behind the link.
    await page.mouse.click(edge === "end" ? x + 1 : x - 1, y)
    // A caret inside the marks can look the same as one outside, so a typed letter shows where it
    // is.
    await page.keyboard.type("x")
    expect(await text()).toBe(result)
  })

  it.each([
    ["a *it* c", "a *‹it›* c"],
    ["a [it](b.md) c", "a [‹it›](b.md) c"],
  ])("don't lead a double click astray: %s", async (note, result) => {
    await open(`|${note}`)
    const {x, y} = await edgeOf("it", "start")
    // The first click may bring the marks into view and move the word, so `wordSelection` starts
    // from the place kept in `firstPress`.
    await page.mouse.dblclick(x + 3, y)
    expect(await text()).toBe(result)
  })
})

describe("the edge of a line's text", () => {
  const clickBeside = async (word: string, edge: "start" | "end") => {
    // 60 pixels are beyond the tolerance, but past the edge of a line's text
    // `nearestInlineBoundary` counts any distance as 0.
    const {x, y} = await edgeOf(word, edge)
    // Further in front of the text stands the block's handle.
    await page.mouse.click(edge === "end" ? x + 60 : x - 2, y)
  }
  const ways: Record<string, (edge: "start" | "end") => Promise<void>> = {
    "a click": edge => clickBeside("word", edge),
    "End or Home": async edge => {
      await press("ArrowDown", edge === "end" ? "End" : "Home")
    },
    "an arrow key": async edge => {
      await press(edge === "end" ? "End" : "Home", "ArrowDown")
    },
  }

  it.each(
    ["**word**", "[word](b.md)", "`word`", "<u>word</u>", "[**word**](b.md)"].flatMap(format =>
      Object.keys(ways).map(way => [format, way] as const),
    ),
  )("is outside of %s, come there by %s", async (format, way) => {
    for (const edge of ["end", "start"] as const) {
      await open(`first line|\n\n${format}`)
      await ways[way]!(edge)
      await page.keyboard.type("x")
      expect(await text()).toBe(`first line\n\n${edge === "end" ? `${format}x|` : `x|${format}`}`)
    }
  })

  it.each(["", "- ", "> "])("is outside of a picture that a click goes beside, behind %j", async prefix => {
    const picture = `${prefix}![](data:image/gif;base64,R0lGODlhPAAeAPAAAAAA/wAAACH5BAAAAAAALAAAAAA8AB4AAAIqhI+py+0Po5y02ouz3rz7D4biSJbmiabqyrbuC8fyTNf2jef6zvf+LyoAADs=)`
    await open(`|# first\n\n${picture}\n\nlast`)
    const box = (await page.locator(".qz-image img").boundingBox())!
    // Near or far makes no difference, as `besidePicture` only compares the press with the
    // picture's left edge. Control+Home moves the caret away in between, so the second click can't
    // pass on the result of the first.
    for (const distance of [3, 300]) {
      await page.mouse.click(box.x + box.width + distance, box.y + box.height / 2)
      expect(await text()).toBe(`# first\n\n${picture}|\n\nlast`)
      await press("Control+Home")
    }
  })

  it("is where a click goes into a note that hasn't had the keyboard yet", async () => {
    await open("|**word** a")
    await page.evaluate(() => visual.view.contentDOM.blur())
    await settle()
    await clickBeside("**", "start")
    await page.keyboard.type("x")
    expect(await text()).toBe("x|**word** a")
  })
})

describe("a selection that ends in a table", () => {
  const note = "one\n\n| aa | bb |\n| --- | --- |\n| cc | dd |\n\ntwo"

  it("leaves the table whole when it is deleted or typed over", async () => {
    await open(`|${note}`)
    await drag("one", "aa")
    await press("Backspace")
    // The cell is emptied, but its pipes and the row stay.
    expect(await text()).toBe("|\n\n|  | bb |\n| --- | --- |\n| cc | dd |\n\ntwo")
    await press("Control+z")
    await drag("dd", "two")
    await page.keyboard.type("x")
    await settle()
    // Given a string, `toMatch` looks for it literally, so the pipes aren't read as a pattern.
    expect(await text()).toMatch("| cc | x |")
    expect(await text()).not.toMatch("two")
  })

  it("is made with Shift and a click, too", async () => {
    await open(note.replace("o", "o|"))
    // One pixel into the cell is in front of `cc`, so the selection empties the cells before it
    // and leaves `cc` alone.
    await page.getByText("cc").click({modifiers: ["Shift"], position: {x: 1, y: 5}})
    await page.keyboard.type("x")
    expect(await text()).toBe("ox|\n\n|  |  |\n| --- | --- |\n| cc | dd |\n\ntwo")
  })
})

it("takes a line break into what is drawn while the mouse is pressed", async () => {
  await open("$x$ y\n\nword|")
  await page.getByText("word").hover()
  await page.mouse.down()
  // Position 2 is between `x` and the closing `$`, so the blank line breaks up the formula while
  // decorations are held back.
  await page.evaluate(() => visual.view.dispatch({changes: {from: 2, insert: "\n\n"}}))
  await page.mouse.up()
  await settle()
  expect((await editor.shown()).replace(/\s+/g, " ")).toContain("$x $ y word")
})

it("keeps what is clicked under the pointer when the text above it gets shorter", async () => {
  const link = `[link](https://example.com/${"long/".repeat(60)})`
  // The paragraphs around leave room to scroll: at the very top, `holdPressed` does nothing.
  await open(`${"above\n\n".repeat(18)}a ${link}|\n\nword\n\n${"below\n\n".repeat(30)}`)
  await press("ArrowLeft")
  const word = page.getByText("word", {exact: true})
  await word.evaluate(element => element.scrollIntoView({block: "center"}))
  await settle()
  const top = async () => (await word.boundingBox())!.y
  const before = await top()
  await word.click()
  await settle()
  expect(Math.abs((await top()) - before)).toBeLessThan(2)
})

it.each(["| a | b |\n| --- | --- |\n| word | c |", "<table><tr><td>word</td></tr></table>"])(
  "a double click selects a word at the window's end, without moving the page: %j",
  async table => {
    await open(`|one\n\n${"two\n\n".repeat(20)}${table}${"\n\nthree".repeat(30)}`)
    const word = page.getByText("word")
    await word.evaluate(element => element.scrollIntoView({block: "end"}))
    await settle()
    const top = () => page.evaluate(() => visual.view.scrollDOM.scrollTop)
    const before = await top()
    await word.dblclick()
    await settle()
    // A cell has a small editor of its own, so the browser is asked for the selection.
    expect(await page.evaluate(() => getSelection()!.toString())).toBe("word")
    expect(await top()).toBe(before)
  },
)

it.each(["今天学习极限，再学导数", "```\n今天学习极限，再学导数\n```"])(
  "a double click selects one word of Chinese, and Ctrl with arrows goes over one: %j",
  async note => {
    await open(`|${note}`)
    for (const edge of ["start", "end"] as const) {
      const {x, y} = await edgeOf("极限", edge)
      // Three pixels inside the word, the nearest position is still the boundary it shares with
      // its neighbour. The side of the pointer decides which word is meant.
      await page.mouse.dblclick(edge === "end" ? x - 3 : x + 3, y)
      expect(await text()).toBe(note.replace("极限", "‹极限›"))
    }
    // ArrowRight drops the selection and leaves the caret behind `极限`; the two steps back then go
    // over `极限` and `学习`.
    await press("ArrowRight", "Control+ArrowLeft", "Control+ArrowLeft")
    expect(await text()).toBe(note.replace("学习", "|学习"))
    await press("Control+Shift+ArrowRight")
    expect(await text()).toBe(note.replace("学习", "‹学习›"))
    await press("ArrowRight", "Control+Delete")
    expect(await text()).toBe(note.replace("极限", "|"))
  },
)

it("so it is in the cell of a table", async () => {
  await open("|\n\n| 今天学习极限，再学导数 | b |\n| --- | --- |")
  const {x, y} = await edgeOf("极限", "end")
  await page.mouse.dblclick(x - 3, y)
  await settle()
  expect(await page.evaluate(() => getSelection()!.toString())).toBe("极限")
  await press("ArrowRight", "Control+ArrowLeft", "Control+ArrowLeft", "x")
  await expect.poll(text).toMatch("| 今天x学习极限，再学导数 | b |")
})

it("a double click that opens what is drawn selects the word that it hits, not one from a click before", async () => {
  const note = "first words\n\n> | a | b |\n> |---|---|\n> | last | c |"
  await open(`|${note}`)
  // This leaves a place in `firstPress`, which `pressedFirst` must turn down for the later double
  // click, being more than 3 pixels away.
  await page.getByText("first").click({position: {x: 8, y: 10}})
  await page.getByText("last").dblclick()
  await settle()
  expect(await text()).toBe(note.replace("last", "‹last›"))
})
