/*
 * Tests the visual editor as a whole, in a browser and with real keys, clicks, clipboard and
 * compositions. In the texts "|" stands for the caret and "‹›" encloses a selection; text answers
 * the source with them, while shown answers what can be read on the screen. The tests share one
 * page, so those that change its size or the preferences set them back, and those after them rely
 * on that.
 */
import type {CDPSession, Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {clipboardAccess} from "../../testing/browser"
import {useVisualPage} from "../../testing/visual-page"

const editor = useVisualPage(clipboardAccess)
const {open, press, settle, text, shown} = editor
let page: Page
/**
 * Gives access to the browser's own protocol, through which compositions are sent below.
 */
let session: CDPSession
beforeAll(async () => {
  page = editor.page
  session = await page.context().newCDPSession(page)
})

describe("marks", () => {
  // Each row has a name, a source with its caret and the text then to be seen. Blank lines between
  // blocks don't appear in the last one: "a", a blank line and a heading give "a\nTitle".
  it.each([
    ["show around the caret", "some **bo|ld** word", "some **bold** word"],
    ["show at a construct's edges", "some **bold**| word", "some **bold** word"],
    ["hide one step away", "some **bold** |word", "some bold word"],
    ["show with those around them", "**a *b| c* d**", "**a *b c* d**"],
    ["show of a heading", "# Ti|tle", "# Title"],
    ["hide of a heading", "|a\n\n# Title", "a\nTitle"],
    ["show a link's address", "a [li|nk](b.md)", "a [link](b.md)"],
    ["hide a link's address", "|a [link](b.md)", "a link"],
    ["show a link's text that is an address", "|a [https://a.org](https://a.org)", "a https://a.org"],
    ["show one in a link's bold text", "|a [b **me@a.org**](mailto:me@a.org 'c')", "a b me@a.org"],
    ["show a wiki link's target", "a [[No|te]]", "a [[Note]]"],
    ["hide a wiki link's target", "|a [[Note#Part]]", "a Note"],
    ["show inline HTML's tags", "a <u>b|c</u>", "a <u>bc</u>"],
    ["hide inline HTML's tags", "|a <u>bc</u> &amp;", "a bc &amp;"],
    ["never show of lists and quotes", "> - on|e", "•one"],
    ["stay text without an address", "|a [b] and [c][d]", "a [b] and [c][d]"],
    ["hide an address that goes on below", 'a|\n\n[b](c\n"d") e', "a\nb\n e"],
    ["hide an escape's backslash", "|a \\*b\\*", "a *b*"],
    ["stay in the definition of an address", "|a\n\n[b]: c", "a\n[b]: c"],
    ["stay where a path only looks like a mailbox", "|a @b/c@1.0.0", "a @b/c@1.0.0"],
    ["hide around brackets in a link's text", "|a [b(c[, d])](e)", "a b(c[, d])"],
    ["stay in brackets without an address", "|a [<u>b</u>][c] <u>d</u>", "a [<u>b</u>][c] d"],
    ["hide in an alert's head", "|a\n\n> [!NOTE]\n> b", "a\nNote\nb"],
    ["stay in an alert's head with text", "|a\n\n> [!NOTE] b", "a\n[!NOTE] b"],
    ["hide the names of emoji", "|a :+1: :t-rex: :none:", "a 👍 🦖 :none:"],
  ])("%s", async (_name, marked, expected) => {
    await open(marked)
    expect(await shown()).toBe(expected)
  })

  it("hide in a paragraph full of them, and show where somebody writes", async () => {
    // With 400 bold words the expected text has 801 characters. Only as much of the paragraph as
    // the expected text is long gets compared, so the later checks can look at its beginning
    // alone.
    await open(`|a\n\nb ${"**c** ".repeat(400)}`)
    const full = page.locator(".cm-line", {hasText: "b"})
    const begins = async (look: string) =>
      void (await expect.poll(async () => (await full.innerText()).slice(0, look.length)).toBe(look))
    await begins(`b${" c".repeat(400)}`)
    await page.keyboard.press("ArrowDown")
    // Home and two steps to the right put the caret behind "b ", so the "d" lands right before the
    // first bold word, whose marks must then show.
    for (const key of ["End", "Home", "ArrowRight", "ArrowRight", "d"]) await page.keyboard.press(key)
    expect(await text()).toMatch(/^a\n\nb d\|\*\*c\*\* \*\*c/)
    await begins("b d**c** c c")
  })

  it.each([
    "好的**重点**，看[链接](b)。好的[[笔记]]！好的`代码`，好的**重点**。",
    "好的$x$，看看这个$y+z$。好的$a$！好的$x$，好的看$b$，好的$x$，看看这个$y+z$。好的$a$！",
    "好（$x$）看这个（$x$）好的看（$x$）好（$x$）看这个好看（$x$）好看（$x$）看这个好的（$x$）",
  ])("leave the line's breaks as they are without them: %s", async line => {
    await open(`|a\n\n${line}`)
    // The widths lie 16 pixels apart, so that the breaks fall at different places in the line.
    for (const width of [300, 316, 332, 348, 364]) {
      await page.setViewportSize({width, height: 800})
      await settle()
      const wrong = await page.evaluate(() => {
        const {view} = visual
        const text = view.state.doc.toString()
        const margin = view.coordsAtPos(0)!.left
        // A closing sign within 8 pixels of the left margin was wrapped to the start of a line,
        // away from the text that it closes.
        const startsWithPunctuation = [...text.matchAll(/[，。！）]/g)].filter(
          ({index}) => view.coordsAtPos(index, 1)!.left < margin + 8,
        )
        // Here the opening bracket ends above the top of what follows the formula's source, so the
        // two stand on different lines and the bracket was left behind.
        const endsWithBracket = [...text.matchAll(/（\$x\$/g)].filter(
          ({0: {length}, index}) =>
            view.coordsAtPos(index, 1)!.bottom < view.coordsAtPos(index + length, 1)!.top + 8,
        )
        return [...startsWithPunctuation, ...endsWithBracket]
      })
      expect(wrong).toEqual([])
    }
    // Back to the usual size for the tests that follow.
    await page.setViewportSize({width: 1000, height: 800})
  })

  it("hide everywhere once the focus has left, and show again when it comes back", async () => {
    await open("some **bo|ld** word")
    // Moves the focus to a field outside the editor; the caret's position in the text isn't
    // touched.
    await page.evaluate(() => {
      const field = document.createElement("input")
      document.body.append(field)
      field.focus()
    })
    await settle()
    expect(await shown()).toBe("some bold word")
    await page.evaluate(() => visual.view.focus())
    await settle()
    expect(await shown()).toBe("some **bold** word")
  })

  it("don't move text under a pressed pointer", async () => {
    await open("|a\n\nsome **bold** word")
    const bold = await page.locator(".qz-strong").boundingBox()
    await page.mouse.move(bold!.x + 12, bold!.y + 8)
    // The press already puts the caret into the bold word. Showing its marks now would push the
    // text aside under the pointer, so they must wait for the release.
    await page.mouse.down()
    await settle()
    expect(await shown()).toBe("a\nsome bold word")
    await page.mouse.up()
    await settle()
    expect(await shown()).toBe("a\nsome **bold** word")
  })
})

/**
 * Mixes marks within a line, nested lists and quotes, an alert, HTML, code, a rule, a picture and
 * a footnote, with single and repeated blank lines, so that a walk crosses many kinds of borders.
 */
const everything = `# T

a **b** [l](u) $x$ [[n]] <u>h</u> :smile:[^1]\\
c

- i
  - j

  k
1. [x] t

> q
>
> > r

> [!TIP]
> s

<details>

t <img src="u.png"> v

</details>

\`\`\`
d
\`\`\`

---



![e](e.png)

[^1]: f`

it("shows pictures in HTML within a line", async () => {
  const picture = "data:image/gif;base64,R0lGODlhAQABAAAAACw="
  await open(
    `|a <img src="${picture}"> <a href="b"><picture><source srcset="${picture}"><img src="${picture}"></picture></a> <sub>![](${picture})</sub>`,
  )
  // One picture stands alone, one in a link and one in small text. CodeMirror puts img elements of
  // its own beside widgets, which must not count.
  expect(await page.locator(".cm-line img:not(.cm-widgetBuffer)").count()).toBe(3)
  expect((await shown()).trim()).toBe("a")
})

it("leads from addresses in the text to where they mean", async () => {
  await open("|a <me@a.org> me@b.org www.a.org https://a.org/b b@1.0")
  const addresses = page.$$eval("[data-href]", links => links.map(link => link.getAttribute("data-href")))
  expect(await addresses).toEqual([
    "mailto:me@a.org",
    "mailto:me@b.org",
    "http://www.a.org",
    "https://a.org/b",
  ])
})

it("lets the arrow keys walk from end to end and back, and changes nothing", async () => {
  await open(everything)
  /** Presses a key until the caret arrives; answers the text around it where it doesn't move on. */
  async function walk(key: string, step: 1 | -1) {
    // Starts beyond either end of the text, so that the first round counts as progress. The loop
    // ends only by returning.
    for (let last = step < 0 ? Infinity : -1; ; ) {
      const {head, inTail, inPicture} = await page.evaluate(() => ({
        head: visual.view.state.selection.main.head,
        inTail: document.activeElement!.matches(".qz-virtual-tail-input"),
        inPicture: document.activeElement!.closest(".qz-image") !== null,
      }))
      // Forwards the goal is the input below the last block, which has the focus while the
      // document's own caret stays put; backwards it is position 0.
      if (step > 0 ? inTail : head === 0) return "arrived"
      // The picture has the focus; the caret waits beside it.
      if (inPicture) last = head - step
      // Positive only for a move the right way: forwards from 5 to 7 gives 2, and so does 7 to 5
      // backwards. In a picture the last position was just set one step behind, which gives 1 and
      // lets the walk go on.
      if ((head - last) * step <= 0) return `stuck: ${everything.slice(0, head)}|`
      last = head
      await page.keyboard.press(key)
    }
  }
  for (const [forward, backward] of [
    ["ArrowRight", "ArrowLeft"],
    ["ArrowDown", "ArrowUp"],
  ] as const) {
    expect(await walk(forward, 1)).toBe("arrived")
    // Leaves the input below the last block, from where the way back begins.
    await press(backward)
    expect(await walk(backward, -1)).toBe("arrived")
  }
  expect(await text()).toBe(`|${everything}`)
})

it("moves between code and text in the same column, and never onto a fence", async () => {
  // Whatever the fonts: the characters of the text stand further apart than those of the code.
  const style = await page.addStyleTag({content: ".cm-line:not(.qz-code-line) {letter-spacing: 2em}"})
  for (const code of ["l|et a = 1", "let |a = 1", "let a| = 1"]) {
    const marked = `some text\n\n\`\`\`js\n${code}\n\`\`\`\n\nother text`
    await open(marked)
    // Once down and back, then once up and back: the caret has to return to its column both times,
    // although the letters have different widths.
    await press("ArrowDown", "ArrowUp", "ArrowUp", "ArrowDown")
    expect(await text()).toBe(marked)
  }
  await style.evaluate(element => (element as Element).remove())
  await open("some text\n\n```js\n|let a = 1\n```\n\nother text")
  // From the start of the code the caret goes straight to the end of the text above, past the
  // fence.
  await press("Home", "ArrowLeft")
  expect(await text()).toBe("some text|\n\n```js\nlet a = 1\n```\n\nother text")
  await open("```js\n|a\n```")
  // Nothing stands above this block, so the caret must stay at the start of the code, where the
  // "b" then shows it.
  await press("ArrowLeft", "ArrowUp", "b")
  expect(await text()).toBe("```js\nb|a\n```")
})

describe("a rule", () => {
  it("is text until Enter, and one thing from then on", async () => {
    await open("a\n\n|")
    await page.keyboard.type("---")
    expect(await shown()).toBe("a\n---")
    await press("Enter")
    expect(await text()).toBe("a\n\n---\n\n|")
    expect(await page.locator(".qz-hr").count()).toBe(1)
    // One step back turns the rule into three dashes of text again and takes the new line with it.
    await press("Control+z")
    expect(await shown()).toBe("a\n---")
    await press("Control+y", "b", "ArrowUp")
    // An arrow key selects the rule as a whole before the next one leaves it.
    expect(await text()).toBe("a\n\n‹---›\n\nb")
    await press("ArrowUp")
    expect(await text()).toBe("a|\n\n---\n\nb")
    await press("ArrowRight", "Delete")
    expect(await text()).toBe("a\n\n|\n\nb")
  })

  it("goes with Backspace on the line below it", async () => {
    await open("a\n\n---\n\n|b")
    await press("Backspace")
    expect(await text()).toBe("a\n\n|b")
  })
})

describe("below the last block", () => {
  it.each([
    ["a paragraph", "a", "a\n\nx|"],
    ["a list", "- a\n", "- a\n\nx|"],
    ["code", "```\na\n```", "```\na\n```\n\nx|"],
  ])("there is a line to go on after %s", async (_name, before, after) => {
    await open(before)
    await press("Control+End")
    // Control+End may already have reached the input below the block; another key is pressed only
    // if not.
    if (!(await page.locator(".qz-virtual-tail-input:focus").count())) await press("ArrowDown")
    await press("x")
    expect(await text()).toBe(after)
    // One undo takes the typed letter together with the blank line made for it.
    await press("Control+z")
    expect((await text()).replace("|", "")).toBe(before)
    // Redoing has to work from the input below the last block too.
    await press("Control+End", "ArrowDown", "Control+y")
    expect((await text()).replace("|", "")).toBe(after.replace("|", ""))
  })

  it("a diagram can be copied to, even one that isn't drawn yet", async () => {
    const diagram = "```mermaid\ngraph TD\nA --> B\n```"
    await open(`a|\n\n${diagram}\n\nb`)
    // The arrow key selects the diagram, and the paste goes into the input below the last block.
    // The result is polled, as it may come after the keys.
    await press("ArrowDown", "Control+c", "Control+End", "ArrowDown", "Control+v", "Control+Home")
    await expect.poll(text).toBe(`|a\n\n${diagram}\n\nb\n\n${diagram}`)
  })

  it.each([
    ["Control+Home", "x|one two\n\n- three"],
    ["Control+ArrowLeft", "one two\n\n- threex|"],
    ["Control+Backspace", "one two\n\n- threex|"],
    ["Control+Shift+Home", "x|"],
    ["PageUp", "x|one two\n\n- three"],
  ])("%s leads back from there", async (key, after) => {
    await open("one two\n\n- three|")
    // ArrowDown leads below the last block. The key under test then has to act on the document,
    // and the "x" shows where the caret went, or that it replaced a selection.
    await press("ArrowDown", key, "x")
    expect(await text()).toBe(after)
  })

  it.each([
    ["there is a line break", "a\n|"],
    ["a last line has lost its text", "a\nb|"],
  ])("text comes where the caret waits after %s", async (_name, marked) => {
    await open(marked)
    // Empties the last line, so that both rows wait on an empty one. Its height on the screen must
    // not change with the first letter.
    if (marked.endsWith("b|")) await press("Backspace")
    const top = () => page.evaluate(() => visual.view.coordsAtPos(visual.view.state.selection.main.head)!.top)
    const before = await top()
    await press("c")
    expect(await top()).toBe(before)
  })

  it("a click leads there", async () => {
    await open("|a")
    // Far below the only line, in the empty part of the page.
    await page.mouse.click(500, 600)
    await page.keyboard.type("b")
    await settle()
    expect(await text()).toBe("a\n\nb|")
  })
})

it("strikes out tasks and marks hard breaks only where there are some", async () => {
  const show = (preferences: object) =>
    page.evaluate(preferences => visual.updatePreferences(preferences), preferences)
  await open("|a\\\nb\n\n```sh\nc \\\n-d\n```\n\n- [x] e")
  const struck = page.locator(".qz-task-completed")
  expect(await struck.count()).toBe(1)
  await show({showHardBreaks: true, syntaxOptions: {extended: {items: {tasks: false}}}})
  await settle()
  // With tasks turned off "[x]" is plain text again. The break after "a" gets its sign, but the
  // backslash in the code doesn't, as it is no hard break.
  expect(await shown()).toMatch(/^a↵\nb\n+c \\\n-d\n+•\[x\] e$/)
  expect(await struck.count()).toBe(0)
  // Sets the preferences back for the tests that follow.
  await show({showHardBreaks: false, syntaxOptions: {}})
})

it("sets a comment apart from the text around it", async () => {
  await open("|a\n\nb <!-- c --> d\n\n<!-- e -->")
  const colours = await page.evaluate(() =>
    ["b", "c", "d", "e"].map(letter => {
      const text = document.createTreeWalker(visual.view.contentDOM, NodeFilter.SHOW_TEXT)
      // Walks to the first text node that has the letter; the colour is then read from the element
      // around it.
      while (text.nextNode() && !text.currentNode.textContent!.includes(letter));
      return getComputedStyle(text.currentNode.parentElement!).color
    }),
  )
  const [before, within, behind, alone] = colours
  expect(behind).toBe(before)
  expect(within).not.toBe(before)
  expect(alone).not.toBe(before)
})

it("shows all lines of a footnote alike", async () => {
  await open("|a[^n]\n\n[^n]: b\n    c\n\nd")
  const size = (text: string) =>
    page.locator(".cm-line", {hasText: text}).evaluate(line => getComputedStyle(line).fontSize)
  const [first, further, other] = [await size("[^n]: b"), await size("c"), await size("d")]
  expect(further).toBe(first)
  expect(other).not.toBe(first)
})

// The number is the distance in pixels from the left edge of the alert's ground to the text or
// table in it.
it.each([
  ["text", "> [!TIP]\n> last", 16],
  ["a heading", "> [!TIP]\n> ## last", 16],
  ["a list", "> [!TIP]\n> - last", 48],
  ["a quote", "> [!TIP]\n>\n> > last", 35],
  ["a table", "> [!TIP]\n>\n> | a |\n> |---|\n> | last |", 16],
  ["text, itself in a list", "- a\n\n  > [!TIP]\n  > last", 16],
])("an alert reaches around %s", async (_name, source, indent) => {
  await open(`|b\n\n${source}\n\nc`)
  // The ground is drawn by the line's "::before", which has no box to ask for. Its edges are
  // worked out from the line's box and the computed "left" and "bottom".
  const {left, below} = await page.getByText("last").evaluate(text => {
    const line = text.closest(".cm-line")!
    const [box, back] = [line.getBoundingClientRect(), getComputedStyle(line, "::before")]
    const inner = (text.closest("table") ?? text).getBoundingClientRect()
    const bottom = box.top + line.clientTop + line.clientHeight - parseFloat(back.bottom)
    return {left: inner.left - box.left - parseFloat(back.left), below: bottom - inner.bottom}
  })
  expect(Math.round(left)).toBe(indent)
  expect(below).toBeGreaterThan(5)
})

it("draws a quote that begins an item from its first line on, behind the item's sign", async () => {
  await open("|a\n\n- > b\n  > c\n\n1. > d")
  expect(await page.locator(".qz-quote-line").allTextContents()).toEqual(["•b", "c", "1.d"])
  const left = (text: string) =>
    page.evaluate(text => visual.view.coordsAtPos(`${visual.view.state.doc}`.indexOf(text), 1)!.left, text)
  expect(await left("b")).toBe(await left("c"))
})

it("ticks a task with a click, and puts the caret to the text with a click on a bullet", async () => {
  await open("|a\n\n- [ ] do\n- item")
  await page.locator(".qz-task-checkbox").click()
  // Ticking changes the source but leaves the caret at "a"; only the click on the bullet moves it.
  expect(await text()).toBe("|a\n\n- [x] do\n- item")
  await page.locator(".qz-list-bullet").click()
  expect(await text()).toBe("a\n\n- [x] do\n- |item")
})

const scrollTop = () => page.evaluate(() => visual.view.scrollDOM.scrollTop)

it("shows the page from its top when the caret returns to the start", async () => {
  await open(`# a\n\n${"b\n\n".repeat(100)}|`)
  // With a padding above the first line, showing just that line would leave the page scrolled by
  // some pixels; 0 is reached only if the padding is shown as well.
  await page.evaluate(() => (visual.view.contentDOM.style.paddingTop = "40px"))
  await press("ArrowLeft", "ArrowRight")
  expect(await scrollTop()).toBeGreaterThan(1000)
  await press("Control+Home")
  expect(await scrollTop()).toBe(0)
})

it.each([
  ["a\n\n- one **two**\n- b", "a\n\n- ‹one **two**›\n- b"],
  ["a\n\n## one two\n\nb", "a\n\n## ‹one two›\n\nb"],
])("selects the text of a line with three clicks: %j", async (before, after) => {
  await open(`|${before}`)
  await page.getByText("one").click({clickCount: 3, position: {x: 40, y: 15}})
  await settle()
  expect(await text()).toBe(after)
})

describe("an input method", () => {
  // Sends the steps of a composition, each replacing the one before, with the caret at its end.
  // The inserted text then takes the place of the last step.
  async function compose(steps: string[], result: string) {
    for (const step of steps) {
      const caret = {selectionStart: step.length, selectionEnd: step.length}
      await session.send("Input.imeSetComposition", {text: step, ...caret})
    }
    await session.send("Input.insertText", {text: result})
    await settle()
  }

  // The places are those where marks, bullets or widgets stand beside the caret, or where there is
  // no text yet.
  it.each([
    ["at a list item's start", "- one\n- |two"],
    ["at a list item's end", "- one|\n- two"],
    ["in an empty item", "- one\n- |"],
    ["in a task", "- [ ] |todo"],
    ["at a heading's start", "# |Title\n\na"],
    ["at a heading's end", "# Title|\n\na"],
    ["inside bold text", "a **bo|ld** b"],
    ["before a closing mark", "a **bold|** b"],
    ["behind a hidden mark", "a **bold** |b"],
    ["between two formulas", "$x$ | $y$"],
    ["behind a formula", "a $x$|b"],
    ["behind a wiki link", "[[Note]]|"],
    ["in a quote", "> |a"],
    ["in code", "```\na|\n```"],
    ["at the document's end", "# a\n\nlast|"],
    ["in an empty document", "|"],
  ])("writes once %s", async (_name, marked) => {
    await open(marked)
    await compose(["n", "ni", "ni h", "ni hao"], "你好")
    // Steps left in the text or a result written twice would show here.
    expect(await text()).toBe(marked.replace("|", "你好|"))
    // The whole composition is one step for undo, not one for each of its parts.
    await press("Control+z")
    expect((await text()).replace("|", "")).toBe(marked.replace("|", ""))
  })

  it("writes below the last block", async () => {
    await open("- a|")
    await press("ArrowDown")
    // The first composition begins in the input below the list and makes a paragraph; the second
    // goes on in it. Undo must take back only the second.
    await compose(["n", "ni"], "你")
    await compose(["h", "hao"], "好")
    await expect.poll(text).toBe("- a\n\n你好|")
    await press("Control+z")
    expect(await text()).toBe("- a\n\n你|")
  })
})

describe("a long note whose blocks become known", () => {
  // Makes 48,000 characters behind the part under test, which gives the worker more to read.
  const end = "text\n\n".repeat(8000)
  const blocks = "| a | b |\n| --- | --- |\n| c | d |\n\ntext\n\n".repeat(40)
  const isRead = () => page.evaluate(() => visual.currentVisualDocument() !== undefined)
  const caretTop = () =>
    page.evaluate(() => visual.view.coordsAtPos(visual.view.state.selection.main.head)!.top)

  /** Puts the caret before "here", so far below the top, and answers where it stands before the blocks are known. */
  const show = (text: string, distance: number) =>
    page.evaluate(
      ([text, distance]) => {
        visual.setContent(text)
        const {view} = visual
        view.focus()
        const anchor = text.indexOf("here")
        view.dispatch({selection: {anchor}})
        // At once: the worker that reads the blocks has not answered yet.
        for (let step = 0; step < 5; step++) {
          // Heights of lines not drawn yet are estimates that change with each measuring, so
          // scrolling and measuring are repeated. A negative value, as with a target near the top,
          // scrolls to 0.
          view.scrollDOM.scrollTop = view.lineBlockAt(anchor).top - distance
          ;(view as unknown as {measure(): void}).measure()
        }
        // Read in the same call as the scrolling, because the worker's answer can't come in before
        // the script has ended.
        return {top: view.coordsAtPos(anchor)?.top, isRead: visual.currentVisualDocument() !== undefined}
      },
      [text, distance] as const,
    )

  it("keeps the caret where it is on the screen", async () => {
    // The forty tables above the caret can change their heights when they become known, which must
    // not push it away.
    const before = await show(`${blocks}here\n\n${end}`, 150)
    expect(before).toEqual({top: expect.any(Number), isRead: false})
    await expect.poll(isRead).toBe(true)
    await settle()
    expect(Math.abs((await caretTop()) - before.top!)).toBeLessThan(3)
  })

  it("goes on showing its start", async () => {
    // The target is nearer to the top than 400 pixels, so the page stands at its start and has to
    // stay there.
    expect((await show(`---\na: 1\nb: 2\n---\n\n# here\n\n${end}`, 400)).isRead).toBe(false)
    await expect.poll(isRead).toBe(true)
    await settle()
    expect(await page.evaluate(() => visual.view.scrollDOM.scrollTop)).toBe(0)
  })

  it("shows its lines as before while one writes", async () => {
    const aligned = '<div align="center">\n\nmiddle\n\n</div>'
    await open(`${aligned}\n\n[^1]: foot|\n\n${end}`)
    await expect.poll(isRead).toBe(true)
    await settle()
    /** How the lines look right after an edit, before their text is read anew. */
    const write = (insert: string) =>
      page.evaluate(insert => {
        const {view} = visual
        view.dispatch(view.state.replaceSelection(insert))
        // An element without text gives an empty array, which flatMap leaves out of the list.
        const find = (selector: string) =>
          [...view.contentDOM.querySelectorAll(selector)].flatMap(found => found.textContent || [])
        const isRead = visual.currentVisualDocument() !== undefined
        // False here means that the edit has outdated what was read. The lines must keep their
        // looks all the same until the next answer.
        return [isRead, find(".qz-aligned-center"), find(".qz-footnote-line")]
      }, insert)
    expect(await write("note")).toEqual([false, ["middle"], ["[^1]: footnote↩"]])
    // The text after the blank line is a new paragraph, so it must not count among the footnote's
    // lines.
    expect(await write("\n\ntext")).toEqual([false, ["middle"], ["[^1]: footnote↩"]])
  })
})
