/*
 * Checks the code editor on two levels. The first tests run without a page, on plain texts and
 * editor states: searching, the step of indentation, the tokens of logs, folding and brace pairs.
 * The others drive a browser page with a global `assistant`, by keys and clicks as a user would,
 * and read text and cards back from it. They share one page, which is reloaded before each test;
 * within a test the steps build on one another.
 */
import {ensureSyntaxTree, foldable} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import type {Page} from "playwright-core"
import {afterAll, beforeAll, beforeEach, describe, expect, it} from "vitest"
import type {} from "../../../dev/agent/main"
import {openPage} from "../../../testing/browser"
import {indentationOf} from "../../syntax/languages"
import {braceGuideRanges} from "./brace-guides"
import {findCodeLanguage} from "./find-language"
import {findText} from "./find-text"
import {foldByIndentation} from "./fold-by-indentation"
import {logLanguage} from "./log-language"

const docOf = (text: string) => EditorState.create({doc: text}).doc

// The columns are the case, the text, the query, the offset to start from, whether to go
// backwards, and the offset of the match, or -1. İ takes two code units in lower case, so an
// offset counted in the lowered "İİ x" would be 5 instead of 3. In the long text the match covers
// offsets 65,535 and 65,536, across the boundary between them.
it.each([
  ["the next match, whatever its case", "a B b", "b", 3, false, 4],
  ["round the end", "b a", "B", 2, false, 0],
  ["letters that grow in lower case", "İİ x", "X", 0, false, 3],
  ["backwards", "b b b", "b", 3, true, 2],
  ["backwards round the start", "a b", "b", 0, true, 2],
  ["nothing", "a", "b", 0, false, -1],
  ["matches over stretches of a long text", `${"x".repeat(65_535)}ab`, "AB", 1, false, 65_535],
] as const)("finds %s", (_, text, query, from, backwards, at) =>
  expect(findText(docOf(text), query, from, backwards)).toBe(at),
)

// A text without indented lines gets two blanks, and the third blank before the star doesn't spoil
// the step of two.
it.each([
  ["all:\n\tmake", "\t"],
  ["a\n    b\n        c", "    "],
  ["a\n  b\n   * c", "  "],
  ["a", "  "],
])("%j is indented by %j", (text, step) => expect(indentationOf(docOf(text))).toBe(step))

describe("a line of a log", () => {
  function tokens(line: string) {
    const found: string[] = []
    logLanguage.parser.parse(line).iterate({
      enter({name, from, to, node}) {
        if (node.parent) found.push(`${name}:${line.slice(from, to)}`)
      },
    })
    return found.join(" ")
  }

  // Also pins down what gives no token: WARN-X, the a1 that merely contains a digit, and the quote
  // before c that never closes.
  it.each([
    ["2026-01-02T03:04:05.678+02:00 x", "logTimestamp:2026-01-02T03:04:05.678+02:00"],
    ["03:04:05,6 [Error]", "logTimestamp:03:04:05,6 logError:Error"],
    ["WARN-X warn fatal", "logWarning:warn logError:fatal"],
    ["0x1F -12 3.5e-2 a1", "number:0x1F number:-12 number:3.5e-2"],
    [String.raw`"a\"b" 'c`, String.raw`string:"a\"b"`],
  ])("%s", (line, expected) => expect(tokens(line)).toBe(expected))
})

it.each([
  ["if a\n  b\n\n    c\nend", [1, 2]],
  ["error\n\tat a\n\tat b", [1]],
  ["a\n\nb", []],
])("folds %j by its indentation", (text, lines) => {
  const state = EditorState.create({doc: text, extensions: [logLanguage, foldByIndentation]})
  const numbers = Array.from({length: state.doc.lines}, (_, index) => index + 1)
  const isFoldable = (number: number) => {
    const {from, to} = state.doc.line(number)
    return foldable(state, from, to)
  }
  expect(numbers.filter(isFoldable)).toEqual(lines)
})

it("finds the braces that belong together over several lines", async () => {
  // The tab before `if` counts 4 columns, and the inner pair opens on a line with two blanks. With
  // the grammar, the braces in the comment and in the string, and the pair on the last line, must
  // yield no guide.
  const text = "\tif (a) {\n  // {\n  b({\n  }, '{')\n}\n{}"
  const javascript = await findCodeLanguage("javascript")!.load()
  const {language} = javascript
  for (const extensions of [language, []]) {
    const created = EditorState.create({doc: text, extensions})
    // A busy machine may not have read it all at once.
    ensureSyntaxTree(created, text.length, 10_000)
    // A state keeps the tree it was made with, even when parsing goes on afterwards; the empty
    // update makes a state that has the finished one.
    const {state} = created.update({})
    const guides = braceGuideRanges(state, [{from: 0, to: text.length}])
    // Without a grammar every brace counts.
    if (extensions === language)
      expect(guides.map(({from, to, column}) => [text[from], text[to], column])).toEqual([
        ["{", "}", 4],
        ["{", "}", 2],
      ])
    else expect(guides.length).toBeGreaterThan(0)
  }
})

describe("in a page", () => {
  let page: Page
  beforeAll(async () => {
    page = await openPage("dev/agent/index.html")
  })
  afterAll(() => page.context().close())
  beforeEach(() => page.reload())

  const text = () => page.evaluate(() => assistant.code.getContent())
  const cards = () => page.locator("#code .qz-review-widget strong").allInnerTexts()
  const propose = () => page.evaluate(() => assistant.proposeForCode().proposalId)
  const statusOf = (id: string) => page.evaluate(id => assistant.code.getReviewStatus(id).status, id)

  it("decides on proposals by mouse and by keys, each an undo step", async () => {
    const before = await text()
    const id = await propose()
    expect(await cards()).toEqual([1, 2, 3].map(number => `Proposed change ${number} / 3`))
    // The card of a deleted line stands right below it.
    const deleted = await page.locator("#code .cm-line:has(+ .qz-review-widget)").nth(1).innerText()
    expect(await page.locator("#code .qz-review-before").nth(1).innerText()).toBe(`Before\n${deleted}`)
    // Enter presses whatever has the focus, so the button must have it before the key is sent.
    await page.waitForFunction(() => document.activeElement?.textContent === "Accept")
    await page.keyboard.press("Enter")
    const accepted = before.replace("needsSun: boolean", "light: number")
    expect(await text()).toBe(accepted)
    // The first card is gone by now, so this rejects the second proposal. The Enter after it
    // accepts the third, which the status and the undo below bear out.
    await page.locator("#code .qz-review-widget").first().getByRole("button", {name: "Reject"}).click()
    await page.keyboard.press("Enter")
    expect([await cards(), await statusOf(id)]).toEqual([[], "partially_accepted"])
    expect(await text()).toContain("  }\n  return plants.length\n}")
    await page.keyboard.press("Control+z")
    expect(await text()).toBe(accepted)
    // The rejected one between them is no step.
    await page.keyboard.press("Control+z")
    expect(await text()).toBe(before)
  })

  it("keeps proposals when somebody types beside them, and places in the text only while they hold", async () => {
    const id = await propose()
    await page.click("#code .cm-line")
    const [caret, range] = await page.evaluate(() => {
      const {revision: baseRevision} = assistant.code.getDocumentInfo()
      const start = {line: 1, column: 1}
      return [
        assistant.code.getSelection().selectionId,
        assistant.code.readTextRange({baseRevision, start, end: start}).rangeId,
      ]
    })
    await page.keyboard.type("x")
    expect([(await cards()).length, await statusOf(id)]).toEqual([3, "pending_review"])
    const refusal = await page.evaluate(
      ([caret, range]) => {
        const {documentId, revision: baseRevision} = assistant.code.getDocumentInfo()
        const preview = (edit: Parameters<typeof assistant.code.previewChanges>[0]["edits"][number]) =>
          assistant.code.previewChanges({documentId, baseRevision, edits: [edit]}).after.split("\n")[0]
        const inserted = preview({type: "insertAtCursor", cursorId: caret!, text: "|"})
        // The error is caught in the page, so that the result of the insertion comes back together
        // with it. The caret has followed the typed x and gives "x|", while the range is refused.
        try {
          return [inserted, preview({type: "replaceRange", rangeId: range!, text: ""})]
        } catch (error) {
          return [inserted, String(error)]
        }
      },
      [caret, range],
    )
    expect(refusal[0]).toContain("x|")
    expect(refusal[1]).toContain("Selection is stale")
  })

  it("leaves the lines of the text whole where it offers another one behind some text", async () => {
    const [shown, lines] = await page.evaluate(() => {
      const {code} = assistant
      code.setContent("a\nb\n")
      // Offset 3 lies behind the b, so the proposed "c\n" starts in a line that has text. If the
      // offer split that line in two, the page would show more lines than the document's 3.
      code.revealSelection(3)
      const {documentId, revision: baseRevision} = code.getDocumentInfo()
      const {selectionId: cursorId} = code.getSelection()
      const edits = [{type: "insertAtCursor" as const, cursorId, text: "c\n"}]
      code.reviewChanges({documentId, baseRevision, edits})
      return [code.view.contentDOM.querySelectorAll(":scope > .cm-line").length, code.view.state.doc.lines]
    })
    expect(shown).toBe(lines)
  })

  it("breaks the line at Enter while words are offered, and takes the marked one or the first", async () => {
    await page.evaluate(() => {
      assistant.code.setContent("hello\n")
      assistant.code.revealSelection(6)
    })
    const typeOffered = async () => {
      await page.keyboard.type("he")
      await page.locator("#code .cm-tooltip-autocomplete").waitFor()
    }
    await typeOffered()
    await page.keyboard.press("Enter")
    expect(await text()).toBe("hello\nhe\n")
    await typeOffered()
    await page.keyboard.press("Tab")
    await page.keyboard.press("Enter")
    await typeOffered()
    await page.keyboard.press("ArrowDown")
    const [marked, other] = await page
      .locator("#code .cm-tooltip-autocomplete li")
      .evaluateAll(entries => entries.map(entry => getComputedStyle(entry).backgroundColor))
    expect(marked).not.toBe(other)
    await page.keyboard.press("Enter")
    expect(await text()).toMatch(/^hello\nhe\n(hello|he)\n\1$/)
  })

  // Closing signs that the editor adds must be typed over, not doubled, and none may stay behind.
  // The samples hold signs that are no pair in their language, such as the Rust lifetime 'a or the
  // apostrophe in "don't".
  it.each([
    ["log", "(the '90s :)"],
    ["python", `f('a', "b") '''c''' r'\\d(' # don't`],
    ["kotlin", 'a("""b""")'],
    ["javascript", `f('a', ["b"]) ':(' '"' \`\${a}\` // (a`],
    ["tsx", "<b a={c}>it's (d)</b>"],
    ["xml", '<a b="c"><d/><g>h</g></a>'],
    ["vue", '<p :a="b">{{ c("d") }}</p>'],
    ["rust", "f<'a>(x: &'a str, '(')"],
    ["c", 'c = \'"\'; d("%d(", a[0]);'],
    ["shell", `a "$(b "$c")" "\${d[@]}" 'x "y"' # (e`],
    ["ruby", `%w(a b) "#{c}" # don't`],
    ["swift", `"\\(b)": [c: [:]]`],
    ["latex", "``a'' $x_{1}$"],
    ["json", '{\n  "a": [\n    1\n  ],\n  "b": {\n    "c": 2\n  }\n}'],
    ["html", "<div>\n  <p>a</p>\n  <script>\n    b()\n  </script>\n</div>"],
    ["css", "@media a {\n  b {\n    c: d\n  }\n}"],
  ])("writes just what is typed as %s", async (language, typed) => {
    await page.evaluate(async language => {
      assistant.code.setContent("")
      await assistant.code.setLanguage(language)
      assistant.code.focus()
    }, language)
    // Lines indent themselves.
    await page.keyboard.type(typed.replaceAll(/\n +/g, "\n"))
    expect(await text()).toBe(typed)
  })

  // As Markdown the first text would turn "# a" into a heading; it arrives in a fence that names
  // the language. A single line loses its line break and gets no fence, and the samples of log and
  // LaTeX go over as they are.
  it.each([
    ["python", "# a\nb = 1\n", "```python\n# a\nb = 1\n```"],
    ["python", "b\n", "b"],
    ["log", "- a\n- b", "- a\n- b"],
    ["latex", "a $b$\nc", "a $b$\nc"],
  ])("gives notes what was copied as %s: %j", async (language, text, expected) => {
    const pasted = await page.evaluate(
      async ([language, text]) => {
        const {note, code} = assistant
        code.setContent(text)
        await code.setLanguage(language)
        code.focus()
        code.view.dispatch({selection: {anchor: 0, head: text.length}})
        // One object serves both events, so the paste reads what the copy handler wrote, without
        // the clipboard of the system.
        const clipboardData = new DataTransfer()
        const send = (type: string, {view}: Pick<typeof code, "view">) =>
          view.contentDOM.dispatchEvent(
            new ClipboardEvent(type, {clipboardData, bubbles: true, cancelable: true}),
          )
        send("copy", code)
        note.setContent("")
        note.focus()
        send("paste", note)
        return note.getContent()
      },
      [language, text] as const,
    )
    expect(pasted).toBe(expected)
  })

  it("parts columns of a plain text with Tab, and indents lines of code", async () => {
    const typeInLanguage = async (language: string) => {
      await page.evaluate(async language => {
        assistant.code.setContent("zebra\n")
        await assistant.code.setLanguage(language)
        assistant.code.revealSelection(6)
      }, language)
      await page.keyboard.press("Tab")
      await page.keyboard.type("zeb")
      await page.locator("#code .cm-tooltip-autocomplete").waitFor()
      await page.keyboard.press("Tab")
      await page.keyboard.press("Tab")
      return text()
    }
    // In a log the later Tabs stay tabs although "zebra" is offered. In CSS the first Tab indents
    // by two blanks, the second takes the word, and the third, behind text, is a tab again.
    expect(await typeInLanguage("log")).toBe("zebra\n\tzeb\t\t")
    expect(await typeInLanguage("css")).toBe("zebra\n  zebra\t")
  })

  it("takes a word of Chinese for one", async () => {
    await page.evaluate(() => {
      assistant.code.setContent("# 今天学习极限\n")
      assistant.code.revealSelection(8)
    })
    // Deletes 极限 as one word; then the caret jumps before 学习, from offset 6 to 4, where the new
    // letter goes.
    await page.keyboard.press("Control+Backspace")
    await page.keyboard.press("Control+ArrowLeft")
    await page.keyboard.type("不")
    expect(await text()).toBe("# 今天不学习\n")
  })

  it("takes hours of writing back", async () => {
    const before = await text()
    await page.evaluate(() => {
      const {view} = assistant.code
      // The edits alternate between the end and the start, because neighbouring ones in quick
      // succession could join into one undo step. 200 are twice the 100 events that CodeMirror's
      // history keeps at least by default.
      for (let edit = 0; edit < 200; edit++)
        view.dispatch({changes: {from: edit % 2 ? 0 : view.state.doc.length, insert: "x"}})
      view.focus()
    })
    for (let edit = 0; edit < 200; edit++) await page.keyboard.press("Control+z")
    expect(await text()).toBe(before)
  })

  it("takes another text without losing the caret, and comes back as it was left", async () => {
    await page.click("#code .cm-line >> nth=1")
    await page.keyboard.type("abc")
    const result = await page.evaluate(async () => {
      const typed = assistant.code.getContent()
      assistant.code.synchronizeContent(`// new\r\n${typed}`)
      const {head} = assistant.code.view.state.selection.main
      const left = assistant.code.saveState()
      assistant.code.setContent("other")
      const refused = await Promise.resolve()
        .then(() => assistant.code.restoreState(left))
        .catch(String)
      // Rebuilds the text as it was saved, with \r\n after the first line, because restoring
      // compares the raw text including its line breaks.
      assistant.code.setContent(left.state.doc.toString().replace("\n", "\r\n"))
      assistant.code.restoreState(left)
      return {
        before: assistant.code.view.state.sliceDoc(head - 3, head),
        raw: assistant.code.getContent().slice(0, 8),
        refused,
        isSameCaret: assistant.code.view.state.selection.main.head === head,
      }
    })
    expect(result).toMatchObject({before: "abc", raw: "// new\r\n", isSameCaret: true})
    expect(result.refused).toContain("Code editor snapshot is stale")
    await page.click("#code .cm-line")
    // One undo reaches the typed abc: the synchronization that followed it is no step of its own,
    // and the history came back with the snapshot.
    await page.keyboard.press("Control+z")
    expect(await text()).not.toContain("abc")
  })
})
