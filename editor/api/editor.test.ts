/*
 * Runs the whole editor on its development page and checks its interface from outside. Each test
 * has a page of its own and works through real keys and clicks or through calls inside the page.
 * Many tests compare the editor's file text with a copy that is built from the reported changes
 * alone, so a missing or wrong report shows as a difference. The others cover states that outlive
 * a call: swapped documents, switches during composition, waiting saves, revisions, and the
 * outline.
 */
import type {Page} from "playwright-core"
import {afterEach, beforeEach, expect, it} from "vitest"
import type {} from "../../dev/editor/main"
import {clipboardAccess, openPage} from "../../testing/browser"

let page: Page
beforeEach(async () => {
  // The clipboard permission is needed by the test that copies and pastes with real keys.
  page = await openPage("dev/editor/index.html", clipboardAccess)
})
// Closing the context also ends its page, so no text, focus or permission reaches the next test.
afterEach(() => page.context().close())

/** The editor's file text, and the copy that only hears of the changes. */
const texts = () => page.evaluate(async () => [await window.editor.getContent(), window.copy()])

const setText = (text: string) => page.evaluate(text => window.openText(text), text)

it("reports every edit exactly, however the text is changed", async () => {
  await page.click(".cm-content >> text=Then LF")
  await page.keyboard.type("typed ")
  await page.keyboard.press("Enter")
  // Copies the whole document and pastes it behind itself, so that the keys below act after one
  // large insertion.
  await page.keyboard.press("Control+a")
  await page.keyboard.press("Control+c")
  await page.keyboard.press("Control+End")
  await page.keyboard.press("Control+v")
  for (const key of ["Backspace", "Control+z", "Control+z", "Control+y", "Enter", "Tab"]) {
    await page.keyboard.press(key)
    // Compared after each key and not just at the end, where a later undo could hide a wrong
    // report.
    const [content, copy] = await texts()
    expect(copy).toBe(content)
  }
})

it("keeps text and reports together over thousands of random edits", async () => {
  const differences = await page.evaluate(async () => {
    const {editor} = window
    const {view} = editor
    // Layout takes most of the time, and text that isn't shown needs none.
    view.dom.parentElement!.hidden = true
    // A fixed start makes each run take the same steps, so a failing step can be found again. The
    // first draw gives 11 * 48271 = 530981, and `random(4)` answers 1. The products stay far below
    // the limit for exact integers in a double.
    let seed = 11
    const random = (limit: number) => {
      seed = (seed * 48271) % 2147483647
      return seed % limit
    }
    // Keys that are listed more than once come up more often: undo has three of the thirteen
    // places.
    const keys = [
      "Enter",
      "Enter",
      "Backspace",
      "Backspace",
      "Delete",
      "Tab",
      "z",
      "z",
      "z",
      "y",
      "b",
      "1",
      "ArrowUp",
    ]
    // Mostly beginnings and ends of Markdown constructs. Put in at random places, they keep
    // opening, closing and breaking blocks around the caret.
    const pieces = [
      "a",
      "*",
      "`",
      "-",
      "- ",
      "> ",
      "# ",
      "\n",
      "$$",
      "```\n",
      "1. ",
      "x y",
      "[ ] ",
      "|",
      "---",
      "<b>",
      "中",
    ]
    const pick = <T>(list: T[]) => list[random(list.length)]!
    const found: string[] = []
    // Ends at the first difference, as all later ones would only follow from it.
    for (let step = 0; step < 2000 && !found.length; step++) {
      const {length} = view.state.doc
      if (random(4) === 0) {
        const anchor = random(length + 1)
        // Two times out of three this is a mere caret, otherwise a selection of up to 19
        // characters, cut off at the document's end.
        view.dispatch({selection: {anchor, head: random(3) ? anchor : Math.min(length, anchor + random(20))}})
      }
      // Of ten values, 0 to 4 type a piece, 5 to 8 press a key, and 9 pastes.
      const action = random(10)
      if (action < 5) {
        const {from, to} = view.state.selection.main
        const insert = pick(pieces)
        // The user event marks the change as typing, which a plain dispatch wouldn't say.
        view.dispatch({
          changes: {from, to, insert},
          selection: {anchor: from + insert.length},
          userEvent: "input.type",
        })
      } else if (action < 9) {
        const key = pick(keys)
        // Names of one character are meant as shortcuts, such as Ctrl+Z; Enter, Tab and the other
        // named keys go without Ctrl.
        const ctrlKey = key.length === 1
        view.contentDOM.dispatchEvent(
          new KeyboardEvent("keydown", {key, ctrlKey, bubbles: true, cancelable: true}),
        )
      } else {
        const clipboardData = new DataTransfer()
        // One of the texts has a Windows line end, so pasted line ends have to agree in text and
        // copy as well.
        clipboardData.setData("text/plain", pick(["one\r\ntwo", "- a\n- b", "plain"]))
        view.contentDOM.dispatchEvent(
          new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true}),
        )
      }
      // Compares after every tenth step only. The timeout before it gives the page a turn, so that
      // reports still under way can arrive.
      if (step % 10 > 0) continue
      await new Promise(resolve => setTimeout(resolve))
      const content = await editor.getContent()
      if (content !== window.copy()) found.push(JSON.stringify({step, content, copy: window.copy()}))
    }
    return found
  })
  expect(differences).toEqual([])
}, 60_000)

it("shows documents again as they were left", async () => {
  // Paragraphs grow from no added word to 39 and then start again, so they wrap to different
  // heights. A scroll position that was restored from an assumed line height would end up at
  // another line.
  await setText(
    Array.from({length: 400}, (_, line) => `Line ${line} ${"long ".repeat(line % 40)}`).join("\r\n\r\n"),
  )
  const state = () =>
    page.evaluate(() => {
      const {view} = window.editor
      const top = view.scrollDOM.getBoundingClientRect().top
      // The line at the upper edge of the visible part. The subtraction turns the edge's place on
      // the screen into a height within the document.
      const line = view.lineBlockAtHeight(top - view.documentTop)
      return [view.state.doc.lineAt(line.from).text, view.state.selection.main.head, view.state.doc.lines]
    })
  await page.evaluate(() => window.editor.jumpToPosition(9000))
  await page.keyboard.type("typed")
  const left = await state()
  await page.click("#swap")
  expect(await page.textContent(".cm-content")).toContain("Another note")
  await page.click("#swap")
  // Polled, because the layout may still settle after the swap. Line at the top, caret and number
  // of lines must all be as they were.
  await expect.poll(state).toEqual(left)
  // The click on the button took the focus, and the undo key has to reach the editor. That it
  // removes "typed" shows that the history came back with the document.
  await page.evaluate(() => window.editor.focus())
  await page.keyboard.press("Control+z")
  const [content, copy] = await texts()
  expect(content).not.toContain("typed")
  expect(copy).toBe(content)
})

it("switches everything live, but not under an input method", async () => {
  const shown = () =>
    page.evaluate(() => {
      const {dom, contentDOM} = window.editor.view
      return {
        mode: dom.dataset.qzMode,
        theme: dom.dataset.documentTheme,
        dark: dom.classList.contains("qz-dark"),
        language: contentDOM.lang,
        editable: contentDOM.contentEditable,
        lineNumbers: dom.querySelector(".cm-lineNumbers") !== null,
      }
    })
  const switchAll = () =>
    page.evaluate(() => {
      const {editor} = window
      editor.setMode("source")
      editor.setTheme("github-dark")
      editor.updatePreferences({locale: "en"})
      editor.setReadOnly(true)
    })
  const before = await shown()
  const after = {
    mode: "source",
    theme: "github-dark",
    dark: true,
    language: "en",
    editable: "false",
    lineNumbers: true,
  }
  expect(before).toEqual({
    mode: "visual",
    theme: "github-light",
    dark: false,
    language: "zh-CN",
    editable: "true",
    lineNumbers: false,
  })

  await page.click(".cm-content >> text=Then LF")
  await page.keyboard.press("End")
  const input = await page.context().newCDPSession(page)
  // Starts a composition as an input method does. The text in it is provisional, and changing the
  // editor's setup meanwhile could break it off.
  await input.send("Input.imeSetComposition", {text: "ni", selectionStart: 2, selectionEnd: 2})
  await switchAll()
  // The composition goes on after the switches were requested, and none of them may show yet.
  await input.send("Input.imeSetComposition", {text: "nihao", selectionStart: 5, selectionEnd: 5})
  expect(await shown()).toEqual(before)
  // Commits the final characters, which ends the composition. Only now may the held back switches
  // take effect, and they do so a little later, hence the poll.
  await input.send("Input.insertText", {text: "你好"})
  await expect.poll(shown).toEqual(after)
  const [content, copy] = await texts()
  expect(content).toContain("Then LF,你好\n")
  expect(copy).toBe(content)
})

it("hands the text over only when everything has arrived", async () => {
  const result = await page.evaluate(async () => {
    const {editor} = window
    const {view} = editor
    const log: string[] = []
    let answer = () => {}
    // The report stays unanswered until `answer` is called, like a slow save.
    editor.setOnChangeSet(() => new Promise<void>(resolve => (answer = resolve)))
    view.dispatch({changes: {from: 0, insert: "x"}})
    // Not awaited here: it can't finish before the report of "x" is answered. The order in the log
    // proves it, with "read-only: true" before "prepared".
    const prepared = editor.prepare().then(text => log.push(`prepared ${text.slice(0, 3)}`))
    await new Promise(resolve => setTimeout(resolve, 30))
    log.push(`read-only: ${view.state.readOnly}`)
    answer()
    await prepared
    // A successful `prepare` leaves the editor read-only, and `resume` gives it back to the user.
    editor.resume()
    log.push(`read-only: ${view.state.readOnly}`)

    const failing = async () => Promise.reject(new Error("disk full"))
    editor.setOnChangeSet(failing)
    view.dispatch({changes: {from: 0, insert: "y"}})
    const message = (error: Error) => log.push(error.message)
    // The handler's error reaches whoever waits, here `whenDocumentSettled` first and then
    // `prepare`.
    await editor.whenDocumentSettled().catch(message)
    await editor.prepare().catch(message)
    // After a failed `prepare` the user can go on writing without `resume`.
    log.push(`read-only: ${view.state.readOnly}`)
    await editor.prepare()
    // New content ends the read-only state of the `prepare` before it, also without `resume`.
    editor.setContent("z")
    log.push(`read-only: ${view.state.readOnly}`)
    editor.setOnChangeSet(() => new Promise<void>(resolve => (answer = resolve)))
    view.dispatch({changes: {from: 0, insert: "y"}})
    const interrupted = editor.prepare().catch(message)
    // Replaces the text while `prepare` still waits. The late answer mustn't let it succeed, as
    // the text that it was to hand over is gone.
    editor.setContent("other")
    answer()
    await interrupted
    return log
  })
  expect(result).toEqual([
    "read-only: true",
    "prepared x# ",
    "read-only: false",
    "disk full",
    "disk full",
    "read-only: false",
    "read-only: false",
    "Document changed during prepare",
  ])
})

it("binds documents at their revisions", async () => {
  const errors = await page.evaluate(() => {
    const {editor} = window
    const attempt = (binding: Parameters<typeof editor.bindDocument>[0]) => {
      try {
        editor.bindDocument(binding)
        return "ok"
      } catch (error) {
        return (error as Error).message
      }
    }
    const first = attempt({documentId: "a", revision: 5, content: "one\r\ntwo"})
    // Saved while "a" stands at revision 5; the attempts below offer this state under other ids
    // and revisions.
    const state = editor.saveState()
    editor.view.dispatch({changes: {from: 0, insert: "x"}})
    // The attempts run in this order, and each meets what the last successful one left. "a" can't
    // be bound at 5 again after the edit, "b" can't take a state of "a", and a state from revision
    // 5 doesn't fit revision 6. When state and content are both given, the content wins.
    return [
      first,
      attempt({documentId: "a", revision: 5, content: ""}),
      attempt({documentId: "b", revision: 0, content: ""}),
      attempt({documentId: "b", state}),
      attempt({documentId: "a", revision: 6, state}),
      attempt({documentId: "", content: ""}),
      attempt({documentId: "a", state, content: "one\ntwo\n"}),
      editor.saveState().raw,
      editor.saveState().bindingRevision,
    ]
  })
  expect(errors).toEqual([
    "ok",
    "Stale document revision",
    "ok",
    "Snapshot belongs to a different document",
    "Snapshot belongs to a stale document revision",
    "Invalid document ID",
    "ok",
    "one\ntwo\n",
    undefined,
  ])
})

it("closes front matter for the user, and undoes it as one step", async () => {
  const text = () => page.evaluate(() => window.editor.getContent())
  await setText("\n\nfirst\n\nlast")
  await page.evaluate(() => window.editor.jumpToPosition(0))
  await page.keyboard.type("---")
  // Enter behind the opening line adds the closing one, with the caret between them for "a: 1".
  await page.keyboard.press("Enter")
  await page.keyboard.type("a: 1")
  expect(await text()).toBe("---\na: 1\n---\n\nfirst\n\nlast")
  // Typing may be grouped into several undo steps, so this goes back until the first text is
  // reached, nine times at most.
  for (let step = 0; step < 9 && (await text()) !== "\n\nfirst\n\nlast"; step++)
    await page.keyboard.press("Control+z")
  expect(await text()).toBe("\n\nfirst\n\nlast")

  await page.keyboard.type("---")
  // Leaving the unfinished opening line closes it too. The single undo after it takes back just
  // the added lines and keeps the typed "---".
  await page.click(".cm-content >> text=last")
  expect(await text()).toBe("---\n\n---\n\nfirst\n\nlast")
  await page.keyboard.press("Control+z")
  expect(await text()).toBe("---\n\nfirst\n\nlast")
})

it("finds carets at soft line wraps and scrolls them into view through all boxes", async () => {
  const result = await page.evaluate(() => {
    const {caretRect, scrollRectIntoView} = window
    const outer = document.createElement("div")
    // Two boxes scroll here, one in the other. At 6ch each word has a line of 20 pixels for
    // itself, and the tall spacers keep the inner box out of sight at first.
    outer.innerHTML = `<div style="height: 300px"></div>
      <div id="inner" style="height: 60px; overflow: auto; width: 6ch; font: 16px/20px monospace">
        <div id="input" contenteditable style="white-space: pre-wrap">aaaaa bbbbb ccccc ddddd eeeee</div>
      </div><div style="height: 300px"></div>`
    outer.style.cssText = "position: fixed; inset: 0 auto auto 0; height: 100px; overflow: auto; z-index: 9"
    document.body.append(outer)
    const input = outer.querySelector<HTMLElement>("#input")!
    const inner = outer.querySelector("#inner")!
    const text = input.firstChild!
    const caretAt = (offset: number, direction: -1 | 0 | 1) => {
      getSelection()!.collapse(text, offset)
      return Math.round(caretRect(input, direction)!.top - input.getBoundingClientRect().top)
    }
    const wrap = [caretAt(6, 1), caretAt(6, -1), caretAt(8, 0)].map(top => Math.abs(Math.round(top / 20)))
    // Offset 20 is in the fourth word, below the three lines that the inner box shows, so both
    // boxes have to scroll. The second call finds nothing left to do and answers false.
    getSelection()!.collapse(text, 20)
    const scrolled = [
      scrollRectIntoView(input, () => caretRect(input)),
      scrollRectIntoView(input, () => caretRect(input)),
    ]
    const caret = caretRect(input)!
    const isVisible = [outer, inner].every(box => {
      const {top, bottom} = box.getBoundingClientRect()
      return caret.top >= top && caret.bottom <= bottom
    })
    // An empty field has no character to measure, but the caret must still have about the height
    // of a line. `closeTo(20, -1)` allows a difference of less than 5.
    input.innerHTML = "<br>"
    getSelection()!.collapse(input, 0)
    return {wrap, scrolled, isVisible, empty: caretRect(input)!.height}
  })
  expect(result).toEqual({
    wrap: [1, 0, 1],
    scrolled: [true, false],
    isVisible: true,
    empty: expect.closeTo(20, -1),
  })
})

it("tells the window of the visible document's headings and goes to them", async () => {
  await setText("# One\n\ntext\n\n## Two\n\nend")
  const headings = await page.evaluate(async () => {
    const {editor, subscribeQzEditorOutline, jumpToQzEditorOutline} = window
    const heard: string[] = []
    // Notes the top headings only. "Two" is nested under "One", so it never shows up in what is
    // heard.
    const stop = subscribeQzEditorOutline(({children}) => heard.push(children.map(({text}) => text).join()))
    editor.focus()
    editor.view.dispatch({changes: {from: 5, insert: " more"}})
    // The window is told after a delay, so the test waits before it looks. After `stop` the added
    // "Zero" must not be heard, though the outline itself has it.
    await new Promise(resolve => setTimeout(resolve, 400))
    stop()
    editor.view.dispatch({changes: {from: 0, insert: "# Zero\n\n"}})
    await new Promise(resolve => setTimeout(resolve, 400))
    // With "Zero" in front, the second top heading is "One more", and its first child is "Two".
    jumpToQzEditorOutline(editor.getOutline().children[1]!.children[0]!.id)
    return {heard: heard.at(-1), line: editor.view.state.doc.lineAt(editor.getSelectionRange().head).text}
  })
  expect(headings).toEqual({heard: "One more", line: "## Two"})
  await page.evaluate(() => window.moveQzEditorCursorToEnd())
  await page.keyboard.type("last")
  // Line breaks may be added between the old end and the typed word.
  expect((await texts())[0]).toMatch(/end\n*last$/)
})

it("isn't changed by a change that is only computed", async () => {
  await setText(`# One\n\n${"text ".repeat(8000)}`)
  const headings = () =>
    page.evaluate(() => window.editor.currentVisualDocument()?.blocks.map(({heading}) => heading))
  // The blocks may not be ready as soon as the text is set, and until then there is nothing to
  // compare.
  await page.waitForFunction(() => window.editor.currentVisualDocument())
  expect(await headings()).toEqual(["One"])
  const computed = await page.evaluate(() => {
    // Asking a transaction for its `state` computes the new document without dispatching it. Code
    // that keeps blocks outside the state could take them over by mistake here, and the editor
    // would show headings of a text that it never got.
    const {state} = window.editor.view.state.update({changes: {from: 0, insert: "# Zero\n\n"}})
    return state.doc.line(1).text
  })
  expect(computed).toBe("# Zero")
  expect(await headings()).toEqual(["One"])
})

it("gives the outline of the text as it is in the source mode too", async () => {
  await setText("# One")
  const outline = await page.evaluate(() => {
    const {editor} = window
    editor.setMode("source")
    editor.view.dispatch({changes: {from: 0, insert: "# Zero\n\n"}})
    // Read in the same turn as the change, so the outline can't come from before it.
    return editor.getOutline().children.map(({text}) => text)
  })
  expect(outline).toEqual(["Zero", "One"])
})
