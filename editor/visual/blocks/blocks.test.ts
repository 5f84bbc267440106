/*
 * Drives the visual editor in a browser page and checks the blocks that it draws in place of their
 * source: formulas, pictures, HTML, tables and tables of contents. Each test opens a text of its
 * own with "|" for the caret, sends keys, clicks or scripts to the page, and then compares the
 * text with its caret, or what the page shows. The page is shared, so what a test adds to it
 * besides the text has to be taken away again.
 */
import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
// `editor.page` is read when the hooks run, not together with the functions above, which are taken
// while the module is still loading.
beforeAll(() => {
  page = editor.page
})

/** The formulas in the page; behind a "<" those that stand below their source. */
const formulas = () =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>(".qz-rendered-block")].map(
      block =>
        (block.dataset.renderEditing === "true" ? "<" : "") + block.querySelector("annotation")!.textContent,
    ),
  )

/** The formula that has the focus. */
const focused = () => page.evaluate(() => document.activeElement!.querySelector("annotation")?.textContent)

/**
 * The source may carry the caret: `formula("|b")` puts it at the start of the middle line. An
 * empty source leaves a blank line between the fences.
 */
const formula = (source: string) => `$$\n${source}\n$$`

it("draws formulas, but for empty ones", async () => {
  // The caret stays in "a", since a formula that holds it would show its source as well and be
  // listed with a "<".
  await open(`|a\n\n${formula("b")}\n\n\`\`\`latex\n\\sqrt c\n\`\`\`\n\n$$ d $$\n\n${formula("")}`)
  expect(await formulas()).toEqual(["b", "\\sqrt c", "d"])
})

it("numbers equations through the whole document, whichever of them are drawn", async () => {
  // Covers what makes counting hard: a row break at the end, a tag of one's own, a row without a
  // number, and row breaks inside inner environments, which do not count. The starred environment
  // has no numbers at all, which leaves five of the six formulas to compare.
  const lines = [
    "\\begin{align} a &= b \\\\ c &= \\frac{d}{e} \\\\ \\end{align}",
    "\\begin{gather} a \\tag{*} \\\\ b \\notag \\\\ \\begin{matrix} c \\\\ d \\end{matrix} \\end{gather}",
    "\\begin{align*} a \\\\ b \\end{align*}",
    "\\begin{equation} \\begin{aligned} a \\\\ b \\end{aligned} \\end{equation}",
    "\\begin{alignat}{2} a &= \\sum_{\\substack{b \\\\ c}} d \\end{alignat}",
  ].map(formula)
  await open(`|a\n\n${lines.join("\n\n")}\n\n- b\n\n  $$\n  \\begin{equation} a \\end{equation}\n  $$`)
  const numbers = await page.$$eval(".katex-display", formulas => {
    let count = 0
    return formulas.flatMap(formula => {
      // Taken before the formula's own numbers are added, as its counter has to start from those
      // above it. The two rows of the first formula give it 0 and the next one 2; the later starts
      // are 3, 4 and 5.
      const above = count
      const own = formula.querySelectorAll(".eqn-num").length
      count += own
      return own ? [[getComputedStyle(formula).counterReset, `katexEqnNo ${above}`]] : []
    })
  })
  expect(numbers).toHaveLength(5)
  for (const [shown, expected] of numbers) expect(shown).toBe(expected)
})

describe("a formula", () => {
  it("shows its source above it while the caret is in it", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    await page.locator(".qz-rendered-body").dblclick()
    await settle()
    expect(await text()).toBe(`a\n\n${formula("|b")}\n\nc`)
    expect(await formulas()).toEqual(["<b"])
    await page.keyboard.type("2")
    // The preview waits for a pause in typing before it draws again, so the result is polled for
    // instead of read at once.
    await expect.poll(formulas).toEqual(["<2b"])
    await press("ArrowDown")
    expect(await formulas()).toEqual(["2b"])
    await press("Control+z")
    // Undo takes back the typed "2" and also puts the caret back into the formula, which opens its
    // source again.
    expect(await formulas()).toEqual(["<b"])
    expect(await text()).toBe(`a\n\n${formula("|b")}\n\nc`)
  })

  it("lets the caret through in its column", async () => {
    const marked = `# Some text\n\nsome te|xt\n\n${formula("a")}\n\n$$ b $$\n\nother text`
    await open(marked)
    await press("ArrowDown")
    expect(await focused()).toBe("a")
    await press("ArrowDown", "ArrowDown")
    // The column is kept by its place on the screen, and letters differ in width, so the caret may
    // land a letter beside the one it left. The way back has to end exactly where it began.
    expect(await text()).toMatch(/other t?\|?e?\|?xt$/)
    await press("ArrowUp", "ArrowUp", "ArrowUp")
    expect(await text()).toBe(marked)
  })

  it("is stepped over from the end of a line to the start of the next", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    // The blank lines around the formula are no stops: one press leads from the end of "a" to the
    // block, the next to the start of "c".
    await press("ArrowRight")
    expect(await focused()).toBe("b")
    await press("ArrowRight")
    expect(await text()).toBe(`a\n\n${formula("b")}\n\n|c`)
    await press("ArrowLeft", "ArrowLeft")
    expect(await text()).toBe(`a|\n\n${formula("b")}\n\nc`)
  })

  it("goes with Delete and comes back with undo", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    await press("ArrowDown", "Delete")
    expect(await text()).toBe("a\n\n|\n\nc")
    // Moving the caret between undo and redo must not lose what can be redone.
    await press("Control+z", "ArrowUp", "ArrowDown", "Control+y")
    expect(await text()).toBe("a\n\n|\n\nc")
  })

  it("at the top keeps the focus when there is nothing above", async () => {
    await open(`${formula("a")}\n\nb|`)
    // The first press reaches the formula; the second finds no line above and must leave the focus
    // there.
    await press("ArrowUp", "ArrowUp")
    expect(await focused()).toBe("a")
  })
})

it.each([
  "![a](b.png)",
  "![[b]]",
  formula("b"),
  "```mermaid\ngraph LR\na-->b\n```",
  "<div>b</div>",
  "---\nb: 1\n---",
])("copies and cuts %j where it has the focus", async source => {
  // Front matter counts as such only at the very start of a document, so nothing may stand above
  // it.
  const above = source.startsWith("---") ? "" : "a\n\n"
  await open(`${above}${source}\n\n|c`)
  await press("ArrowUp")
  const run = (type: string) =>
    page.evaluate(type => {
      // The event carries a clipboard of the test's own. Handlers run during `dispatchEvent`, so
      // what they wrote can be read right after it, without the system's clipboard.
      const clipboardData = new DataTransfer()
      const event = new ClipboardEvent(type, {clipboardData, bubbles: true, cancelable: true})
      document.activeElement!.dispatchEvent(event)
      return clipboardData.getData("text/plain")
    }, type)
  // Copy has to come first, because cut removes the block that both are to read. The blank lines
  // around it stay.
  expect([await run("copy"), await run("cut")]).toEqual([source, source])
  expect((await text()).replace("|", "")).toBe(`${above}\n\nc`)
})

it("leads the caret through text that has a picture or an embed in it", async () => {
  await open("a|\n\nb ![c](d.png)\n\n![c](d.png) e\n\nf ![[g]] h")
  await press("ArrowRight", "ArrowRight")
  expect(await text()).toContain("b| ![c]")
  // From the end of the line, two presses pass "h" and the blank before it. The third takes the
  // embed as a whole, shown by the brackets ‹ ›, and one more leaves the caret in front of it.
  await press("ArrowDown", "ArrowDown", "End", "ArrowLeft", "ArrowLeft", "ArrowLeft")
  expect(await text()).toContain("f ‹![[g]]› h")
  await press("ArrowLeft")
  expect(await text()).toContain("f |![[g]] h")
})

it("leads from a table of contents to its headings, also to one of two that read the same", async () => {
  await open("|a\n\n[TOC]\n\n# One\n\n## Two\n\n# One\n\nb")
  const entries = page.locator(".qz-toc-widget a")
  expect(await entries.allTextContents()).toEqual(["1. One", "1.1. Two", "2. One"])
  // The last entry reads the same as the first, so a search by the heading's words would lead to
  // the wrong one. The "!" typed afterwards proves which heading was reached, and the entry has to
  // follow the change.
  await entries.last().click()
  await press("End", "!")
  expect(await text()).toMatch(/# One!\|\n\nb$/)
  expect(await entries.last().textContent()).toBe("2. One!")
})

it("shows HTML as it is rendered, but for what would not show", async () => {
  await open("|a\n\n<div><b>b</b> <a href='https://example.org'>c</a></div>\n\n<!-- d -->\n\n</div>")
  // The comment and the lone closing tag would draw nothing, so just one of the three pieces of
  // HTML becomes a widget.
  expect(await page.locator(".qz-html-widget .qz-rendered-body").allTextContents()).toEqual(["b c"])
  await page.locator(".qz-html-widget a").click()
  // A click on a link in rendered HTML must not take the page away from the editor.
  expect(page.url()).toContain("dev/visual")
  await page.locator(".qz-html-widget b").dblclick()
  await settle()
  expect(await page.locator(".qz-html-widget").count()).toBe(0)
  await press("Control+Home")
  expect(await page.locator(".qz-html-widget").count()).toBe(1)
})

it("shows what is in an element that ends in another block, and its marks where the caret is", async () => {
  await open(
    "|a\n\n<details>\n<summary>More</summary>\n\n**b**\n\n</details>\n\n<div align='center'>\n\nc\n\n</div><!-- d -->\n\n<details><summary>Less</summary>e</details>\n\n<!-- f",
  )
  expect(await page.locator("summary").allTextContents()).toEqual(["More", "Less"])
  // Only the element that opens and closes within one block is drawn as a whole. The first one has
  // its summary drawn and its content left as lines of the editor.
  expect(await page.locator("details").allTextContents()).toEqual(["Lesse"])
  expect(await editor.shown()).toBe("a\nb\n\n\nc\n<!-- d -->\n<!-- f")
  const isCentred = (text: string) =>
    page.locator(".cm-line", {hasText: text}).evaluate(line => getComputedStyle(line).textAlign === "center")
  // The alignment of the opening tag reaches the lines up to its closing tag: "c" is centred, the
  // text before the element and the comment behind it are not.
  expect([await isCentred("b"), await isCentred("c"), await isCentred("d")]).toEqual([false, true, false])
  await press("ArrowDown", "ArrowDown", "ArrowDown")
  // The third press puts the caret on the line of the closing tag, which then shows its source.
  expect(await editor.shown()).toBe("a\nb\n</details>\n\nc\n<!-- d -->\n<!-- f")
})

/**
 * The picture is part of the text itself, so that tests need neither a file nor a connection.
 */
const dot = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"

it("keeps the focus on a picture that is clicked below its open source", async () => {
  await open(`a\n\n![p|ic](${dot})\n\nb`)
  // Gives the picture an area that a click can hit. The style is removed at the end, or it would
  // change the pictures of later tests.
  const size = await page.addStyleTag({content: ".qz-image img { width: 100px; height: 80px }"})
  await page.locator(".qz-image img").click()
  await settle()
  await page.keyboard.type("c")
  // What is typed with the focus on the picture goes behind its source, not to where the caret was
  // inside it.
  expect((await text()).replace(dot, "")).toBe("a\n\n![pic]()c|\n\nb")
  await size.evaluate(element => (element as Element).remove())
})

it("gives pictures the size that the text names, and their form where there is less room", async () => {
  await open(
    `|a\n\n<img src="${dot}" width="100" height="20">\n\n<img src="${dot}" width="4000" height="400">`,
  )
  const ratios = page
    .locator(".qz-html-widget img")
    .evaluateAll(images =>
      images.map(({clientWidth, clientHeight}) => [
        clientWidth === 100,
        Math.round(clientWidth / clientHeight),
      ]),
    )
  // 100 by 20 fits and keeps its width, a ratio of 5. 4000 by 400 has to shrink, but its ratio
  // stays 10.
  expect(await ratios).toEqual([
    [true, 5],
    [false, 10],
  ])
})

/**
 * Thirty paragraphs, each with a formula below it, make a text long enough to scroll.
 */
const note = Array.from({length: 30}, (_, number) => `word ${number}\n\n${formula(`x_{${number}}`)}`).join(
  "\n\n",
)

it("keeps the tools of a small picture on the page", async () => {
  await open(`|a\n\n![](${dot}) text`)
  await page.locator(".qz-image .qz-rendered-block").focus()
  const leftOf = (selector: string) =>
    page
      .locator(selector)
      .first()
      .evaluate(element => element.getBoundingClientRect().left)
  const bar = ".qz-image .qz-block-tools"
  await page.locator(bar).waitFor()
  expect(await leftOf(bar)).toBeGreaterThanOrEqual(await leftOf(".cm-line"))
})

it("shows the tools of a picture that has room for them under the pointer", async () => {
  const wide = "data:image/gif;base64,R0lGODlhLAHIAAAAACwAAAAAAQABAAA="
  await open(`|a\n\n![](${wide})\n\nb`)
  const bar = page.locator(".qz-image .qz-block-tools")
  // CodeMirror puts buffer images of its own beside inline widgets; without the exclusion the
  // locator could match one of those.
  await page.locator(".qz-image img:not(.cm-widgetBuffer)").hover()
  await bar.waitFor()
  await page.getByText("b", {exact: true}).hover()
  await bar.waitFor({state: "hidden"})
})

it("keeps drawings when the text around them or the settings change", async () => {
  await open(`|a\n\n${note}`)
  // Handles refer to the elements themselves, so a block that was drawn anew would leave its old
  // handle unconnected, even if it looked the same.
  const drawings = await page.locator(".qz-rendered-body").elementHandles()
  await page.keyboard.type("b ")
  await page.evaluate(() => visual.updatePreferences({codeLineNumber: false}))
  await settle()
  for (const drawing of drawings) expect(await drawing.evaluate(element => element.isConnected)).toBe(true)
})

it("holds the text under the pointer when a block above it grows", async () => {
  await open(`|a\n\n${note}`)
  await page.mouse.move(400, 400)
  await page.mouse.wheel(0, 100)
  // Scrolling by wheel takes effect later, and the positions measured next are of use only once it
  // has.
  await expect.poll(() => page.evaluate(() => visual.view.scrollDOM.scrollTop)).toBe(100)
  const moved = await page.evaluate(async () => {
    const word = document.elementFromPoint(400, 400)!.closest(".cm-line, .qz-block-widget")!
    const top = word.getBoundingClientRect().top
    const blocks = [...document.querySelectorAll<HTMLElement>(".qz-block-widget")]
    // One is above the window's edge in part, one in the window.
    for (const block of blocks.slice(0, 3)) block.style.height = "200px"
    // Changed heights are measured in a frame of their own, so the scroll position is corrected
    // after the styles are set. The second frame leaves time for that.
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return word.getBoundingClientRect().top - top
  })
  expect(Math.abs(moved)).toBeLessThanOrEqual(1)
})

it.each(["heading", "found word", "caret"])("stays at a %s while the pictures above it come", async goal => {
  // The hundred paragraphs below give the heading room to be scrolled to, whichever way leads
  // there.
  await open(`|a\n\n${`![](${dot})\n\n`.repeat(3)}# b\n\n${"c\n\n".repeat(100)}`)
  const moved = await page.evaluate(async goal => {
    const frames = async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    }
    const from = visual.view.state.doc.toString().indexOf("# b")
    // With `from` at the "#", the found word is the "b" from `from + 2` to `from + 3`, and the
    // caret goes to the end of the heading.
    if (goal === "heading") visual.jumpToPosition(from)
    else if (goal === "found word") visual.goToFound(from + 2, from + 3)
    else visual.view.dispatch({selection: {anchor: from + 3}, scrollIntoView: true})
    await frames()
    // Between two frames, so that the framework sees it first.
    await new Promise(resolve => setTimeout(resolve))
    const heading = [...document.querySelectorAll(".cm-line")].find(({textContent}) => textContent === "# b")!
    const {top} = heading.getBoundingClientRect()
    for (const picture of document.querySelectorAll<HTMLElement>(".qz-image")) picture.style.height = "300px"
    visual.view.requestMeasure()
    await frames()
    return heading.getBoundingClientRect().top - top
  }, goal)
  // One pixel is allowed for rounding.
  expect(Math.abs(moved)).toBeLessThanOrEqual(1)
})

it("stays within a block that is all that shows while it grows at its end", async () => {
  await open(`|a\n\n${formula("x")}\n\nb`)
  const scrolled = (height: number) =>
    page.evaluate(async height => {
      document.querySelector<HTMLElement>(".qz-block-widget")!.style.height = `${height}px`
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
      return visual.view.scrollDOM.scrollTop
    }, height)
  await scrolled(5000)
  await page.evaluate(() => visual.view.scrollDOM.scrollTo(0, 2000))
  // The block reaches beyond both edges of the window, so no line is there to hold on to. Whether
  // it grows to 6000 or shrinks to 5500, the scroll position has to stay at 2000.
  expect([await scrolled(5000), await scrolled(6000), await scrolled(5500)]).toEqual([2000, 2000, 2000])
})

it.each(["$$\nb|\n$$", "- $$\n  b|\n  $$"])(
  "shows a last formula right below its source, above the line to go on with: %j",
  async source => {
    await open(source)
    // Picks what follows a source line without being one: first the drawing, then the line to go
    // on with, which has no formula in it.
    const isFormula = await page.$$eval(".cm-content > .cm-line ~ div:not(.cm-line)", below =>
      below.map(element => element.querySelector(".katex") !== null),
    )
    expect(isFormula).toEqual([true, false])
  },
)

it("draws tables in quotes and lists, and shows the source of the cell that is clicked", async () => {
  await open("|a\n\n> | b | c |\n> | - | - |\n> | d | > e |\n\n- | f |\n  | - |\n  | g |")
  const cells = () => page.locator(".qz-nested-table :is(th, td)").allInnerTexts()
  expect(await cells()).toEqual(["b", "c", "d", "> e", "f", "g"])
  await page.locator(".qz-nested-table td", {hasText: "d"}).click()
  await settle()
  // A click on one cell opens the source of its whole table, so the cells in the quote are gone
  // while the list's table stays drawn.
  expect(await cells()).toEqual(["f", "g"])
  await page.keyboard.type("2")
  expect(await text()).toContain("> | d2| | > e |")
})

it("draws formulas in quotes and lists, and shows the source of the one that is clicked above it", async () => {
  await open("|a\n\n> $$\n> b\n> $$\n\n- c\n\n  $$\n  d\n  + e\n  $$\n- $$f$$")
  const drawn = () => page.locator(".qz-nested-drawing annotation").allTextContents()
  // Fence lines are left out, so an empty list means that no formula shows its source.
  const source = () => page.locator(".qz-code-line:not(.qz-code-fence)").allTextContents()
  expect([await drawn(), await source()]).toEqual([["b", "d\n+ e", "f"], []])
  await page.locator(".qz-nested-drawing").nth(1).click()
  await page.keyboard.type("2")
  await settle()
  expect([await drawn(), await source()]).toEqual([
    ["b", "d\n+ e2", "f"],
    ["d", "+ e2"],
  ])
  // The first press reaches the closing fence, the second the formula of the next item, whose
  // source opens in its line.
  await press("ArrowDown", "ArrowDown")
  expect(await text()).toContain("- $$f|$$")
  await press("Control+Home")
  expect(await source()).toEqual([])
})
