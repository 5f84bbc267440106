/*
 * Drives the editor in a real browser page and compares its text after key presses, input method
 * events and commands with what is expected. In most of these texts a bar marks the caret, and a
 * pair of bars the ends of a selection. Ordinary keys go through Playwright's keyboard, while
 * compositions go through a protocol session that is opened once, before the tests. The tests
 * share one page, so they put their own text into it first, and what they change beyond the text
 * has to be set back.
 */
import type {CDPSession} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {page, show, text, useTypingPage} from "../../testing/editor-page"
import {eventually} from "../../testing/eventually"
import {markdownShortcutDefinitions} from "../shortcuts"

useTypingPage()
let input: CDPSession
beforeAll(async () => {
  // The application's page has a listener that hears of what is typed before the editor does.
  await page.addInitScript(() => addEventListener("input", () => {}, true))
  // An init script runs only in documents that load after it was added, so the page that is open
  // already has to load again to get the listener.
  await page.reload()
  // The reload drops the old `window.editor`; until the page has made a new one, nothing below
  // could reach it.
  await page.waitForFunction(() => window.editor)
  // Playwright's keyboard can't compose step by step. The protocol's `Input.imeSetComposition`
  // can, with a caret inside the unfinished phrase.
  input = await page.context().newCDPSession(page)
})
/**
 * Needed for the types only: the functions that are handed to `page.evaluate` keep their record on
 * the page's window, since they can't reach variables of the test.
 */
declare global {
  interface Window {
    seen: string[]
  }
}

const undo = () => page.keyboard.press("Control+z")

/** Presses keys in turn, typing what stands after a quote mark, and answers the text after each. */
async function press(...keys: string[]) {
  // Has one text for each entry of `keys`, also where an entry types several letters. Callers that
  // only want the end take the last one.
  const texts: string[] = []
  for (const key of keys) {
    // `'# Plan` loses its quote mark and is typed as six characters, while `Enter` or `Shift+Tab`
    // is pressed as the name of a key.
    if (key.startsWith("'")) await page.keyboard.type(key.slice(1))
    else await page.keyboard.press(key)
    texts.push(await text())
  }
  return texts
}

/** Keys in an empty document, each with the end of the text after it, and whether it is undone with the next one. */
const session: [key: string, text: string, joined?: "joined"][] = [
  ["'# Plan", "# Plan|"],
  ["Enter", "# Plan\n\n|"],
  ["'first", "# Plan\n\nfirst|"],
  ["Shift+Enter", "# Plan\n\nfirst  \n|"],
  ["'line", "# Plan\n\nfirst  \nline|"],
  ["Enter", "line\n\n|"],
  ["'1. one", "line\n\n1. one|"],
  ["Enter", "1. one\n2. |"],
  ["'two", "1. one\n2. two|"],
  ["Enter", "1. one\n2. two\n3. |"],
  ["Tab", "1. one\n2. two\n   1. |"],
  ["'deep", "1. one\n2. two\n   1. deep|"],
  ["Enter", "   1. deep\n   2. |"],
  ["Shift+Tab", "2. two\n   1. deep\n3. |"],
  ["Backspace", "   1. deep\n\n   |"],
  ["Enter", "   1. deep\n\n3. |"],
  ["Enter", "   1. deep\n\n|"],
  ["'- [ ] task", "\n\n- [ ] task|"],
  ["Enter", "- [ ] task\n- [ ] |"],
  ["Enter", "- [ ] task\n\n|"],
  ["'> - said", "\n\n> - said|"],
  ["Enter", "> - said\n> - |"],
  ["Enter", "> - said\n>\n> |"],
  ["'so", "> - said\n>\n> so|"],
  ["Enter", "> so\n> \n> |"],
  ["Backspace", "> so|"],
  ["Enter", "> so\n> \n> |"],
  ["Enter", "> so\n\n|"],
  ["'```js", "> so\n\n```js|"],
  ["Enter", "```js\n|\n```"],
  ["'if (a) {", "```js\nif (a) {|\n```"],
  ["Enter", "if (a) {\n  |\n```", "joined"],
  ["'```", "````js\nif (a) {\n  ```|\n````"],
  ["Control+Enter", "  ```\n````\n\n|"],
  ["'end", "````\n\nend|"],
  ["Enter", "````\n\nend\n\n|"],
  ["'- ```js", "end\n\n- ```js|"],
  ["Enter", "- ```js\n  |\n  ```"],
  ["'if (a) {", "- ```js\n  if (a) {|\n  ```"],
  ["Enter", "- ```js\n  if (a) {\n    |\n  ```", "joined"],
  ["'```", "- ````js\n  if (a) {\n    ```|\n  ````"],
  ["Enter", "- ```js\n  if (a) {\n  ```\n\n  |"],
  ["'so", "  ```\n\n  so|"],
]

describe("in the real browser", () => {
  // Keeps three records: `seen` has the text after every key that was let go, `texts` the text
  // after each entry that must be a step of its own, and `steps` the text after each undo. Every
  // undo has to lead to something in `seen`, and every one of `texts` but the last has to turn up
  // in `steps`.
  it("writes a document key by key, and takes it back step by step", async () => {
    // The grammar of a language loads on its first use, and until then nothing in it is indented.
    await eventually(async () => {
      // The text is set again on each attempt, because a failed one has left its own line break in
      // the code.
      await show("```js\nif (a) {|\n```")
      expect(await press("Enter")).toEqual(["```js\nif (a) {\n  |\n```"])
    })
    await show("|")
    // Listens in the page, because `press` reads the text only after a whole entry. An undo may
    // stop in the middle of a typed word, and that text is known only from the keyup of the single
    // letter.
    await page.evaluate(() => {
      window.seen = ["|"]
      window.editor.view.contentDOM.addEventListener("keyup", () => window.seen.push(window.markedText()))
    })
    // Starts with the empty text, so the undoing has to come all the way back to it.
    const texts = ["|"]
    for (const [key, expected, joined] of session) {
      const [after] = await press(key)
      // A joined entry goes away together with the one after it, so undo needn't stop there. The
      // Enter after `if (a) {` is such a case: its text isn't asked for among the steps.
      if (!joined) texts.push(after!)
      // The table gives only the end of the text. For `line\n\n|` the last seven characters are
      // compared, whatever stands above them.
      expect(after!.slice(-expected.length), key).toBe(expected)
    }
    // Taken before the first undo: the listener also hears the keyup of Control+z, and would
    // otherwise count each undone text as seen before.
    const seen = await page.evaluate(() => [...window.seen])
    const steps: string[] = []
    // Ends at the empty text, or when two undos in a row give the same text, so that a history
    // which ends too early fails the test instead of looping for ever.
    do {
      await undo()
      steps.push(await text())
      expect(seen, "a step back leads to what was there before").toContain(steps.at(-1))
    } while (steps.at(-1) !== "|" && steps.at(-1) !== steps.at(-2))
    // The last text is left out because undoing starts from it: no step back leads to it.
    const skipped = texts.slice(0, -1).filter(text => !steps.includes(text))
    expect(skipped, "every key is a step of its own").toEqual([])
  })

  it("stays in the cells of a table that shows its bars, after Home and End", async () => {
    // The bars belong to the table here, so the caret is set by number instead of by a mark: 5 is
    // right behind the `a` in `> | a | b |`.
    await page.evaluate(() => {
      const {editor} = window
      editor.setContent("> | a | b |\n> | --- | --- |\n> | c | d |")
      editor.focus()
      editor.view.dispatch({selection: {anchor: 5}})
    })
    // End goes from the first cell to behind the `b` of the last one, and Home from there to the
    // front of `a`. Neither may leave the cells for the bars or the quote mark.
    await press("End", "'x", "Home", "'y")
    expect(await page.evaluate(() => window.editor.view.state.doc.line(1).text)).toBe("> | ya | bx |")
  })

  it("renumbers a long list in one step", async () => {
    // Both ends are included: `list(2, 4)` gives the items 2, 3 and 4.
    const list = (from: number, to: number) =>
      Array.from({length: to - from + 1}, (_, index) => `${from + index}. item`).join("\n")
    // The new item becomes number 2, so all the items from 2 to 1500 have to move up by one, to 3
    // to 1501.
    const before = `1. item|\n${list(2, 1500)}`
    await show(before)
    await press("Enter")
    const after = `1. item\n2. |\n${list(3, 1501)}`
    // Waits in the page until the whole list has its new numbers. The text is passed as an
    // argument because the function runs there and can't see the test's variables.
    await page.waitForFunction(after => window.markedText() === after, after)
    await undo()
    // A single undo has to take back the new item and the numbers of all the others.
    expect(await text()).toBe(before)
    await page.keyboard.press("Control+y")
    // Only the text has to return with a redo; where the caret lands is left open by taking out
    // the bar.
    expect((await text()).replace("|", "")).toBe(after.replace("|", ""))
    // Another Enter follows the redone one. The first undo takes back the new one and the second
    // the redone one, each with its numbers, which leads to the beginning again.
    expect((await press("Enter", "Control+z", "Control+z")).at(-1)!.replace("|", "")).toBe(
      before.replace("|", ""),
    )
  })

  describe.each(["start", "end"])("an input method that keeps the caret at its text's %s", side => {
    /** Composes letter by letter. The browser begins anew when the node in which it composes leaves the page. */
    const compose = async (marked: string, result = "你好") => {
      await show(marked)
      // A handle keeps the counter in the page, where the listener raises it, and lets the test
      // read it later. Each call has a counter of its own, so listeners of earlier calls don't
      // disturb it.
      const begun = await page.evaluateHandle(() => {
        const count = {begun: 0}
        addEventListener("compositionstart", () => count.begun++, true)
        return count
      })
      // Each part takes the place of the whole phrase so far instead of being added to it.
      for (const part of ["n", "ni", "ni h", "ni hao"]) {
        // Counted within the phrase, not the document: for `ni h` it is 0 or 4.
        const caret = side === "start" ? 0 : part.length
        await input.send("Input.imeSetComposition", {text: part, selectionStart: caret, selectionEnd: caret})
      }
      // More than one start would mean that the editor replaced the node in which the browser was
      // composing.
      expect((await begun.jsonValue()).begun, "composed without a break").toBe(1)
      // Ends the composition: the result takes the place of `ni hao`.
      await input.send("Input.insertText", {text: result})
      return text()
    }

    it("leaves a line's break alone when a phrase is given up", async () => {
      // The two blanks behind `b` are Markdown's line break. Composing replaces the `b`, and the
      // empty last part then gives the phrase up; the blanks must survive both.
      await show("a|b|  \n**c**")
      for (const part of ["n", "ni", "ni h", "ni hao", ""]) {
        const caret = side === "start" ? 0 : part.length
        await input.send("Input.imeSetComposition", {text: part, selectionStart: caret, selectionEnd: caret})
        await text()
      }
      await expect.poll(text).toBe("a|  \n**c**")
    })

    it("writes letters in front of the same ones", async () => {
      // In `a niis` the letters alone don't tell which `i` is new. The caret's mark does: it has
      // to stand behind the first one.
      expect(await compose("a |is", "ni")).toBe("a ni|is")
    })

    // Each pair runs for both caret sides. Text in an empty line right below other text gets a
    // blank line in front, as in `a\n|`, which becomes `a\n\n你好|`. A selection that crosses a
    // format's end leaves the format closed: `a **b|old**c| d` becomes `a **b你好|** d`.
    it.each([
      ["- |", "- 你好|"],
      ["- one\n- |two", "- one\n- 你好|two"],
      ["**|粗**体", "**你好|粗**体"],
      ["**粗|**体", "**粗你好|**体"],
      ["**粗**|体", "**粗**你好|体"],
      ["`a`|体", "`a`你好|体"],
      ["[a](b)|体", "[a](b)你好|体"],
      ["- |old| word", "- 你好| word"],
      ["# |old| word", "# 你好| word"],
      ["> - [ ] |old| word", "> - [ ] 你好| word"],
      ["a **|old| word**", "a **你好| word**"],
      ["a **|old|**, b", "a **你好|**, b"],
      ["a **b|old**c| d", "a **b你好|** d"],
      ["[|old| word](b)", "[你好| word](b)"],
      ["- a\n- |old\n- b|c", "- a\n- 你好|c"],
      ["a\n|", "a\n\n你好|"],
      ["- a\n|", "- a\n\n你好|"],
      ["```js\na\n```\n|", "```js\na\n```\n\n你好|"],
      ["---\na: b\n---\n|", "---\na: b\n---\n\n你好|"],
      ["```js\n|```", "```js\n你好|\n```"],
      ["|---", "你好|\n\n---"],
      ["|# b", "# 你好|b"],
      ["# |a<br>b", "# 你好|a<br>b"],
      ["# [|a](b) c|", "# [你好|](b)"],
      ["# a|[|b](c)", "# a你好|[b](c)"],
      ["|a **b**|", "你好|"],
      ["|a $x^2$|", "你好|"],
      ["|$$\nx\n$$\n\na|", "你好|"],
      ["a |b\n\n$$\nx\n$$\n\nc| d", "a 你好| d"],
      ["a|b\n\n|[c](d)", "a你好|\n\n[c](d)"],
      ["|[toc]\n\na", "你好|\n\n[toc]\n\na"],
      ["[toc]|\n\na", "[toc]\n\n你好|\n\na"],
      ["a\n\n<p>b</p>|", "a\n\n<p>b</p>\n\n你好|"],
      ["![](b)|\n\na", "![](b)你好|\n\na"],
      ["> |[nine](b)", "> 你好|[nine](b)"],
      ["|a|[toc]", "你好|[toc]"],
      ["a\n\n<p>b|c</p>", "a\n\n<p>b你好|c</p>"],
      ["a\n\n[**|b**](c) d|<br>\ne", "a\n\n[**你好|**](c)<br>\ne"],
    ])("writes in %j", async (before, after) => {
      expect(await compose(before)).toBe(after)
      // One undo has to take back the phrase together with what it replaced and any blank lines
      // added for it.
      await undo()
      expect((await text()).replaceAll("|", "")).toBe(before.replaceAll("|", ""))
    })
  })

  // Each row has the end of the test's name, the text before, the keys and the text after. With
  // `## b|c`, Home and then `x` give `## x|bc`: Home stops behind the heading's mark, not in front
  // of it.
  it.each([
    [
      "below code that it has just begun",
      "a|",
      // In a list of languages the arrow would go to the next one.
      ["Enter", "'```own", "ArrowDown", "'b"],
      "a\n\n```own\n\n```\n\nb|",
    ],
    [
      "a closing tag over the one that came with the opening one",
      "a|",
      ["Enter", "'<details>", "Enter", "'b", "Enter", "'</details>"],
      "a\n\n<details>\nb\n</details>|",
    ],
    [
      "it also where text stands between blank lines",
      "a|\n\nc",
      ["Enter", "'<details>", "Enter", "Enter", "'b", "Enter", "'</details>"],
      "a\n\n<details>\n\nb\n\n</details>|\n\nc",
    ],
    [
      "a closing tag above that of another element",
      "<div>\n\n<div>\n\na|\n\n</div>",
      ["Enter", "'</div>"],
      "<div>\n\n<div>\n\na\n\n</div>|\n\n</div>",
    ],
    [
      "a comment at the end, then behind and below it",
      "a|",
      ["Enter", "'<!-- b --> cd", "Enter", "'e"],
      "a\n\n<!-- b --> cd\n\ne|",
    ],
    [
      "a comment of two lines above a text",
      "a|\n\nd",
      ["Enter", "'<!-- b", "Enter", "'c -->", "Enter", "'**e**", "Enter", "'f"],
      "a\n\n<!-- b\nc -->\n\n**e**\n\nf|\n\nd",
    ],
    [
      "below code that shows Markdown, closing its fence",
      "|",
      ["'```md", "Enter", "'a", "Enter", "'```", "Enter", "'b"],
      "```md\na\n```\n\nb|",
    ],
    [
      "below such code with fences of its own",
      "|",
      ["'````md", "Enter", "'```", "Enter", "'a", "Enter", "'```", "Enter", "'````", "Enter", "'b"],
      "````md\n```\na\n```\n````\n\nb|",
    ],
    [
      "below a diagram whose source it has opened, closing the fence",
      "a|\n\n```mermaid\ngraph TD\nA-->B\n```\n\nc",
      ["ArrowDown", "Enter", "ArrowDown", "End", "Enter", "'```", "Enter", "'b"],
      "a\n\n```mermaid\ngraph TD\nA-->B\n```\n\nb|\n\nc",
    ],
    [
      "below a formula whose source it has opened, closing it",
      "a|\n\n$$\nx\n$$\n\nc",
      ["ArrowDown", "Enter", "End", "Enter", "'$$", "'b"],
      "a\n\n$$\nx\n$$\n\nb|\n\nc",
    ],
    [
      "code that is indented as the rest of it",
      "```js\nif (a) {\n    b()|\n}\n```",
      ["Enter", "'if (c) {", "Enter", "'d", "Enter", "Tab", "'e"],
      "```js\nif (a) {\n    b()\n    if (c) {\n        d\n            e|\n}\n```",
    ],
    ["at the end of a line in front of its break", "|a\\\nb", ["End", "'c"], "ac|\\\nb"],
    ["another line there", "|a  \nb", ["End", "'c", "Shift+Enter", "'d"], "ac  \nd|\\\nb"],
    ["there after a step back from the next line", "a  \n|b", ["ArrowLeft", "'c"], "ac|  \nb"],
    ["over such a line", "a\\\n|b\\\nc", ["Shift+End", "Delete", "'d"], "a\\\nd|\\\nc"],
    ["below a rule that it came to", "a|\n\n---\nb", ["ArrowDown", "'cd"], "a\n\n---\n\ncd|\n\nb"],
    ["below a formula", "a|", ["Enter", "'$$", "Control+End", "'b"], "a\n\n$$\n$$\n\nb|"],
    ["below a rule", "---\n\na\n\n|", ["'---", "Enter", "'b"], "---\n\na\n\n***\n\nb|"],
    ["below front matter in a short text", "|\n\nb", ["'---", "ArrowDown", "'c"], "---\n\n---\n\nbc|"],
    ["beside a fence that the file leaves open", "a|\n\n```js\nb\n", ["'c"], "ac|\n\n```js\nb\n"],
    ["in code that the file leaves open", "```js\nb|", ["'c", "Enter", "'d"], "```js\nbc\nd|"],
    ["behind a hidden marker after Home", "a\n- b|c", ["Home", "Home", "'x"], "a\n- x|bc"],
    ["behind a footnote's label after Home", "[^1]: a\n[^2]: b|c", ["Home", "'x"], "[^1]: a\n[^2]: x|bc"],
    ["over an item's beginning", "a\n- b|c", ["Shift+Home", "'x"], "a\n- x|c"],
    ["behind a heading's mark after Home", "## b|c", ["Home", "'x"], "## x|bc"],
    ["what was deleted up to a blank", "- |old milk", ["Control+Delete", "'new"], "- new| milk"],
    [
      "at the start of quoted code",
      "> ```\n> a|\n> ```",
      ["Home", "ArrowLeft", "ArrowLeft", "'b"],
      "> ```\n> b|a\n> ```",
    ],
    [
      "at the start of a line of quoted code",
      "> ```\n> a\n> b|\n> ```",
      ["Home", "Home", "'c"],
      "> ```\n> a\n> c|b\n> ```",
    ],
    ["in an empty item whose line break it took back", "- |", ["Shift+Enter", "Backspace", "'a"], "- a|"],
    [
      "in empty code that it came to from below",
      "a\n\n```\n```\n\nb|",
      ["ArrowUp", "'c"],
      "a\n\n```\nc|\n```\n\nb",
    ],
    [
      "in front of an item's second paragraph once the first is gone",
      "1. |a|\n\n   b\n2. c",
      ["Delete", "Backspace", "'d"],
      "1. d|b\n2. c",
    ],
    ["below a list that ends the text", "- a|\n", ["ArrowDown", "'b"], "- a\n\nb|"],
    [
      "over the edge of code",
      "```\na|\n```\n\nb",
      ["Shift+ArrowRight", "Delete", "'c"],
      "```\nac|\n```\n\nb",
    ],
    ["over a line's end and what is drawn behind it", "a\n\n|<br>b", ["Shift+ArrowLeft", "'c"], "ac|<br>b"],
    [
      "over what Tab leaves alone: selected text",
      "## |a\n\nb",
      ["Shift+ArrowDown", "Tab", "'c"],
      "## c|\n\nb",
    ],
    [
      "bold text that was begun in front of a blank",
      "so|",
      ["Control+b", "' bold", "Control+b", "' more"],
      "so **bold** more|",
    ],
    [
      "in what is left of two formats that waited",
      "so |",
      ["Control+b", "Control+i", "Control+b", "'x"],
      "so *x|*",
    ],
    [
      "over two words, one of them bold",
      "see a **b** c|",
      ["Control+Shift+ArrowLeft", "Control+Shift+ArrowLeft", "'d"],
      "see a **d|**",
    ],
    [
      "behind links and notes that it passed word by word",
      "|a [b](c) d[^1]\n\ne f",
      [...Array(6).fill("Control+ArrowRight"), "'g"],
      "a [b](c) d[^1]\n\neg| f",
    ],
    ["behind underlined text", "a | b", ["Control+u", "'c", "ArrowRight", "' d"], "a <u>c</u> d| b"],
    [
      "on in underlined text that it had parted",
      "a <u>b|c</u>",
      ["Enter", "Backspace", "'d"],
      "a <u>bd|c</u>",
    ],
    ["on between bold words that it had parted", "- **a| b**", ["Enter", "Backspace", "'c"], "- **ac| b**"],
    [
      "on in a task whose line break it took back",
      "- [ ] a|\n- [ ] b",
      ["Shift+Enter", "Backspace", "'c"],
      "- [ ] ac|\n- [ ] b",
    ],
    [
      "an italic word within bold text",
      "|",
      ["Control+b", "'a ", "Control+i", "'b", "Control+i", "' c", "Control+b", "' d"],
      "**a *b* c** d|",
    ],
    ["italic letters in a bold word", "**a|b**", ["Control+i", "'c"], "**a*c|*b**"],
    ["on after Escape and Tab", "- a\n- |b", ["Escape", "Tab", "'c"], "- a\n  - c|b"],
  ])("writes %s", async (_name, before, keys, after) => {
    await show(before)
    // Only the text after the last key counts; what the keys before it lead to isn't compared.
    expect((await press(...keys)).at(-1)).toBe(after)
  })

  it("goes to the last line of a long note that was opened just now", async () => {
    const isInText = await page.evaluate(() => {
      window.setMarkedText("|")
      const {contentDOM} = window.editor.view
      window.editor.setContent("A line of a long note.\n\n".repeat(6000))
      const key = {key: "End", code: "End", keyCode: 35, ctrlKey: true, bubbles: true, cancelable: true}
      // Sent in the same task as `setContent`, so its handlers run before the browser can draw the
      // new note. A key press from the test would arrive later.
      contentDOM.dispatchEvent(new KeyboardEvent("keydown", key))
      return document.activeElement === contentDOM
    })
    expect(isInText).toBe(true)
  })

  // `gap` is what has to come between the block and the phrase: a blank line below the first two,
  // but nothing behind an image, which can share its line with text.
  it.each([
    ["<p>b</p>", "\n\n"],
    ["[toc]", "\n\n"],
    ["![b](c.svg)", ""],
  ])("composes below or behind %s that an arrow key came to, as one step", async (block, gap) => {
    await show(`a|\n\n${block}\n\nc`)
    await press("ArrowRight")
    await input.send("Input.imeSetComposition", {text: "ni", selectionStart: 2, selectionEnd: 2})
    await input.send("Input.insertText", {text: "你"})
    await expect.poll(text).toBe(`a\n\n${block}${gap}你|\n\nc`)
    // The gap and the phrase go in one step, and the caret returns to where the arrow key had put
    // it.
    await undo()
    expect(await text()).toBe(`a\n\n${block}|\n\nc`)
  })

  it.each(["$$\nx\n$$", "<p>b</p>", "![b](c.svg)"])(
    "writes over %s, all that the document has",
    async block => {
      await show(`${block}|`)
      await press("ArrowDown", "Control+a", "'new")
      expect(await text()).toBe("new|")
      // The three letters and the removal of the block are one step, so a single undo brings the
      // block back.
      await undo()
      expect((await text()).replaceAll("|", "")).toBe(block)
    },
  )

  it("leaves nothing behind when a phrase is given up", async () => {
    // Writing in this line needs a blank line in front, which is added with the phrase. Giving the
    // phrase up has to take that away too.
    await show("- a\n|")
    await input.send("Input.imeSetComposition", {text: "ni", selectionStart: 2, selectionEnd: 2})
    await input.send("Input.imeSetComposition", {text: "", selectionStart: 0, selectionEnd: 0})
    await expect.poll(text).toBe("- a\n|")
    await press("'b")
    await input.send("Input.imeSetComposition", {text: "ni", selectionStart: 2, selectionEnd: 2})
    await input.send("Input.imeSetComposition", {text: "", selectionStart: 0, selectionEnd: 0})
    await expect.poll(text).toBe("- a\n\nb|")
    // Goes straight back to the text before `b`: the phrases that were given up mustn't leave
    // empty steps in the history.
    await undo()
    await expect.poll(text).toBe("- a\n|")
  })

  it("brings the only line of an alert back where it was, however often", async () => {
    const alert = "> [!note]\n> |word|\n\n# b"
    await show(alert)
    await press("Delete")
    // A second round shows whether the redo holds all that the first deletion did, since the next
    // undo is made from it.
    for (let count = 0; count < 2; count++) {
      await undo()
      expect((await text()).replaceAll("|", "")).toBe(alert.replaceAll("|", ""))
      await press("Control+y")
    }
  })

  it("goes on when the browser forgets to end a composition", async () => {
    // Only the start is sent, never an end, and the answer tells whether the editor believes that
    // a composition is going on.
    const begin = () =>
      page.evaluate(() => {
        const {contentDOM} = window.editor.view
        contentDOM.dispatchEvent(new CompositionEvent("compositionstart", {bubbles: true}))
        return window.editor.isComposing
      })
    await show("a|")
    expect(await begin()).toBe(true)
    // Ordinary keys have to work as usual although the composition was never ended.
    expect(await press("Enter", "'b")).toEqual(["a\n\n|", "a\n\nb|"])
    await begin()
    // Leaving the text is the second way out of such a composition.
    await page.evaluate(() => window.editor.view.contentDOM.blur())
    await page.waitForFunction(() => !window.editor.isComposing)
    await begin()
    // The third way out: `prepare` has to answer with the text instead of waiting for an end that
    // never comes.
    expect(await page.evaluate(() => window.editor.prepare())).toBe("a\n\nb")
    await page.evaluate(() => window.editor.resume())
  })
})

it("takes keys with Caps Lock for what they are otherwise", async () => {
  await show("a|")
  // Typing and undoing leaves something to redo, which is what the key below has to do.
  await press("'b")
  await undo()
  // Control and Shift are held, yet the key is a small `z`, as Caps Lock turns Shift's capital
  // around. It still has to redo, as Control+Shift+Z does.
  const key = {key: "z", code: "KeyZ", windowsVirtualKeyCode: 90, modifiers: 2 + 8}
  await input.send("Input.dispatchKeyEvent", {type: "rawKeyDown", ...key})
  await input.send("Input.dispatchKeyEvent", {type: "keyUp", ...key})
  expect(await text()).toBe("ab|")
})

describe("formatting commands", () => {
  const changedKey = "Shift-Alt-j"
  const places: [name: string, marked: string][] = [
    ["a caret", "one\n\ntwo wo|rds\n\nthree"],
    ["a word", "one\n\ntwo |words|\n\nthree"],
    ["several blocks", "one\n\n- tw|o\n- [ ] three\n\n> fo|ur\n\nfive"],
  ]
  /** The same key as a real keyboard sends it, where Shift changes the character. */
  const pressed = (key: string) =>
    key
      .replace("Mod", "Control")
      .replace(/[a-z]$/, letter => `Key${letter.toUpperCase()}`)
      .replace(/\d$/, "Digit$&")
      .replaceAll("-", "+")

  it.each(markdownShortcutDefinitions)("$id", async ({id, defaultKey}) => {
    const results: string[][] = []
    for (const way of ["key", "changed key", "command"]) {
      // Spreading `false` adds nothing, so for the other two ways this sets an empty object and
      // removes the changed key of the round before.
      await page.evaluate(overrides => window.editor.setShortcutOverrides(overrides), {
        ...(way === "changed key" && {[id]: changedKey}),
      })
      const texts: string[] = []
      for (const [name, marked] of places) {
        await show(marked)
        // The command is run in the page by its id, past the keyboard. Keys go through `pressed`,
        // which makes `Shift+Alt+KeyJ` of `Shift-Alt-j`.
        if (way === "command") await page.evaluate(id => window.editor.runCommand(id), id)
        else await page.keyboard.press(pressed(way === "key" ? defaultKey : changedKey))
        texts.push(await text())
        // A command that does nothing at this place has made no step that could be undone.
        if (texts.at(-1) === marked) continue
        await undo()
        expect(await text(), `${id} on ${name}, undone`).toBe(marked)
      }
      results.push(texts)
    }
    // The default key's results are the measure: the changed key and the command have to give the
    // same texts and selections at all the places.
    expect(results[1]).toEqual(results[0])
    expect(results[2]).toEqual(results[0])

    const code = "```js\nlet |a| = 1\n```"
    await show(code)
    await page.keyboard.press(pressed(changedKey))
    await page.evaluate(() => window.editor.setShortcutOverrides({}))
    await page.keyboard.press(pressed(defaultKey))
    // The marks are compared as well, so the selection has to stay along with the code.
    expect(await text()).toBe(code)
  })
})
