/*
 * Checks what copying, cutting, pasting and dragging do to the editor's text in a browser page.
 * Many tests send a made-up paste event, which can carry chosen formats side by side; others press
 * keys or move the mouse, so that the real clipboard takes part. Expected texts are Markdown in
 * which "|" marks the caret, and two of them in a starting text mark a selection. A "|" can also
 * belong to a table, so some tests read the document itself, without marks.
 */
import {readdirSync, readFileSync} from "node:fs"
import {join} from "node:path"
import {describe, expect, it} from "vitest"
import {clipboardAccess} from "../../../testing/browser"
import {page, show, text, useTypingPage} from "../../../testing/editor-page"

useTypingPage(clipboardAccess)

/**
 * Puts the marked text into the editor, sends it a paste event and returns the text with the
 * caret's mark. The event doesn't touch the system's clipboard. Where a test gives no plain text,
 * the word "plain" is sent, so it would show up in the result if the HTML were passed over.
 */
async function paste(marked: string, html: string, plain = "plain", others: Record<string, string> = {}) {
  await show(marked)
  await page.evaluate(
    ([html, plain, others]) => {
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(others)) clipboardData.setData(type, text)
      clipboardData.setData("text/html", html)
      clipboardData.setData("text/plain", plain)
      const event = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
      window.editor.view.contentDOM.dispatchEvent(event)
    },
    [html, plain, others] as const,
  )
  return text()
}

describe("what other programs copy", () => {
  const folder = join(process.cwd(), "editor/commands/clipboard/fixtures")
  // Names without ".html" give an empty list and so drop out. Each name left needs a ".md" file
  // beside it, which holds the expected Markdown.
  const names = readdirSync(folder).flatMap(name => name.match(/(.*)\.html$/)?.[1] ?? [])
  const read = (name: string) => readFileSync(join(folder, name), "utf8")
  // Empty lines get the prefix without its blanks at the end: with "> ", "a\n\nb" becomes ">
  // a\n>\n> b", while with two spaces the empty line stays empty.
  const withPrefix = (text: string, prefix: string) =>
    text.replace(/^.*$/gm, line => (line ? prefix + line : prefix.trimEnd()))

  it.each(names)("%s becomes Markdown that fits its place", async name => {
    const html = read(`${name}.html`)
    const markdown = read(`${name}.md`).trimEnd()
    const pasted = async (marked: string) => {
      await paste(marked, html)
      return page.evaluate(() => window.editor.view.state.doc.toString())
    }
    expect(await pasted("|")).toBe(markdown)
    // The first line stands right behind the item's mark, so its two columns of indentation are
    // cut off again.
    expect(await pasted("- |")).toBe(`- ${withPrefix(markdown, "  ").slice(2)}`)
    // The line with the caret has its "> " already, and the prefixed Markdown takes its place as a
    // whole.
    expect(await pasted("> one\n> \n> |")).toBe(`> one\n> \n${withPrefix(markdown, "> ")}`)
  })
})

it("keeps plain text plain, and fits formatted text into its place", async () => {
  // The HTML holds nothing but bare blocks here, so lines stay lines and don't become paragraphs.
  expect(await paste("|", "<div>a</div><div><span>b</span></div>", "a\nb")).toBe("a\nb|")
  expect(await paste("**a |b|**", "<b>c</b>", "c")).toBe("**a c|**")
  // Two items come in at number 3, so the item below moves from 4 to 5.
  expect(await paste("3. |\n4. x", "<ol><li>a</li><li>b</li></ol>")).toBe("3. a\n4. b|\n5. x")
  expect(await paste("- x|", "<ul><li>a</li><li>b</li></ul>")).toBe("- x\n- a\n- b|")
  const tasks = "<ul><li><input type=checkbox> a\n<ul><li><input type=checkbox checked> b</ul><li>c</ul>"
  expect(await paste("|", tasks)).toBe("- [ ] a\n  - [x] b\n- c|")
  // Code of several lines needs a fence, and blank lines part it from the text on both sides. The
  // single line of the next case fits into the sentence as inline code.
  expect(await paste("a|b", "<pre>x\ny</pre>")).toBe("a\n\n```\nx\ny|\n```\n\nb")
  expect(await paste("a |b", "<pre>x</pre>")).toBe("a `x|`b")
  expect(await paste("|", "<table><tr><td>one</td></tr></table>", "one")).toBe("one|")
  // In code the plain text is taken, and each of its lines gets the quote's mark.
  expect(await paste("> ```\n> |\n> ```", "<b>a</b>", "a\r\nb")).toBe("> ```\n> a\n> b|\n> ```")
  expect(await paste("> |", "", "a\n\nb")).toBe("> a\n>\n> b|")
  expect(await paste("- |c", "", "a\r\nb\r\n")).toBe("- a\n  b\n  |c")
  // The bold text is closed before the pasted paragraphs and opened again behind them, as a format
  // can't reach across a blank line.
  expect(await paste("**a|b**", "", "c\n\nd")).toBe("**a**c\n\nd|**b**")
  // A heading is one line, so line breaks turn into spaces, the one at the end too.
  expect(await paste("# a **b|c**", "", "d\ne\n")).toBe("# a **bd e|c**")
  expect(await paste("a\n\n# |", "<h2>b</h2><p>c</p>")).toBe("a\n\n## b\n\nc|")
  expect(await paste("a\n\n|", "<h2>b</h2>")).toBe("a\n\n## b|")
  expect(await paste("- a |c", "<h2>b</h2>")).toBe("- a b|c")
  // Inside inline code, formatting isn't read: "<b>" is dropped, and the stars of "*d*" stay as
  // signs.
  expect(await paste("a `b|b`", "<b>c</b> *d*")).toBe("a `bc *d*|b`")
  expect(await paste("- [ ] |", "<ul><li>b</li></ul>")).toBe("- [ ] b|")
  expect(await paste("|word", "", "```js\na()\n```")).toBe("```js\na()|\n```\n\nword")
  expect(await paste("a |word", "", "| b |\n| - |\n| c |\n")).toBe("a \n\n| b |\n| - |\n| c |\n\n|word")
})

it("makes code of what code editors name a language for", async () => {
  const html = '<div style="white-space: pre"><div><span># a</span></div><div><span>__b__</span></div></div>'
  // Code editors put such an entry beside the text to name its language. The `mode` in it decides
  // what the three cases below expect.
  const pasted = (marked: string, mode: string) =>
    paste(marked, html, "# a\r\n__b__\r\n", {"vscode-editor-data": JSON.stringify({version: 1, mode})})
  // The mode "shellscript" becomes the fence's name "shell", and the lines are indented to stay in
  // the item.
  expect(await pasted("- |", "shellscript")).toBe("- ```shell\n  # a\n  __b__|\n  ```")
  // Within a block the lines go in as they are, as a second fence would end the first. The line
  // break at the end is kept here.
  expect(await pasted("```\n|\n```", "python")).toBe("```\n# a\n__b__\n|\n```")
  // What is copied as Markdown stays Markdown, so "#" and "__" aren't escaped.
  expect(await pasted("|", "markdown")).toBe("# a\n__b__|")
})

it("keeps what is pasted and what is around it whole", async () => {
  expect(await paste("a |b", "", "$$\nc\n$$")).toBe("a \n\n$$\nc\n$$|\n\nb")
  // The pasted formula's own "$$" lines are left out, since they would close the formula around
  // them.
  expect(await paste("> $$\n> a\n> |\n> $$", "", "$$\nb\nc\n$$\n")).toBe("> $$\n> a\n> b\n> c|\n> $$")
  // The block goes between the item's text and its nested list, indented as part of the item.
  expect(await paste("- a|\n  - b", "", "<div>c</div>")).toBe("- a\n\n  <div>c</div>|\n\n  - b")
  expect(await paste("- [ ] |\n- b", "<pre>a\nc</pre>")).toBe("- ```\n  a\n  c|\n  ```\n- b")
  // The selection ends inside inline code. What is left of that code gets a new opening backtick,
  // or its closing one would stand alone.
  expect(await paste("a |b `c| d`", "", "$$\ne\n$$")).toBe("a \n\n$$\ne\n$$|\n\n` d`")
  expect(await paste("- a\n  - |b| c", "", "# d\n\ne")).toBe("- a\n  - # d\n\n    e| c")
  // The caret stays at the heading's end, though a paragraph follows after a blank line.
  expect(await paste("a\n\n|b", "", "# c\n")).toBe("a\n\n# c|\n\nb")
  expect(await paste("|a b| c", "", "- d\n- e\n")).toBe("- d\n- e|\n\nc")
  expect(await paste("|a b| c", "", "d\n\ne")).toBe("d\n\ne| c")
  expect(await paste("> a|", "", "> b\n> c\n")).toBe("> a\n>\n> b\n> c|")
  // The lines keep their indentation relative to each other: four spaces become six behind the two
  // columns of the item.
  expect(await paste("- |", "", "if a:\n    b\n")).toBe("- if a:\n      b|")
  expect(await paste("- a|", "", "| b |\n| - |\n| c |\n")).toBe("- a\n\n  | b |\n  | - |\n  | c| |")
  expect(await paste("a `b|`", "", "c")).toBe("a `bc|`")
  // A fence can't stand in a table's cell, so the code becomes inline. Of the two bars at the end,
  // one closes the row and the other is the caret.
  expect(await paste("|", "<table><tr><td>a<td>b<tr><td><pre>c d</pre><td>e</table>")).toBe(
    "| a | b |\n| --- | --- |\n| `c d` | e ||",
  )
  // A bar inside a cell would begin another cell, so it is escaped, in an address too.
  expect(await paste("|", "<table><tr><td>a | b<td>c<tr><td>d | e<td>https://a.b/f|g</table>")).toBe(
    "| a \\| b | c |\n| --- | --- |\n| d \\| e | https://a.b/f\\|g ||",
  )
  expect(await paste("a `|b|`", "", "c\nd")).toBe("a `c d|`")
})

it.each([
  [
    "lines of code",
    "<meta charset='utf-8'><div><div><span>a = 1</span></div><br><div>b</div></div>",
    "a = 1\n\nb",
    "a = 1\n\nb",
  ],
  [
    "a sheet's text that runs on over empty cells",
    "<table><tr><td colspan=2 style='height:15pt;mso-ignore:colspan'>a<td>b<tr><td>c<td>d<td>e</table>",
    "a\t\tb\nc\td\te",
    "| a |  | b |\n| --- | --- | --- |\n| c | d | e |",
  ],
  ["a cell with its sheet's styles", "<style>td{a:b}</style><table><tr><td>a</td></tr></table>", "a", "a"],
  [
    "lists right inside lists",
    "<ul><li>a</li><ul><li>b</li><ol><li>c</li></ol></ul><li>d</li></ul>",
    "",
    "- a\n  - b\n    1. c\n- d",
  ],
  [
    "a list that was copied from within an item on",
    "<ul><li><ul><li>a</li></ul></li><li>b</li></ul>",
    "",
    "- a\n- b",
  ],
  ["empty lines between others", "<div>a</div><div><br></div><div><i>b</i></div>", "", "a\n\n*b*"],
  ["emphasis around blocks", "<b><h1>a</h1><p>b</p><ul><li>c</li></ul></b>", "", "# a\n\n**b**\n\n- **c**"],
  [
    "a link around blocks",
    '<a href="u"><h3>a</h3><div>b</div><div><img src="i"></div></a>',
    "",
    "### [a](u)\n\n[b](u)\n\n[![](i)](u)",
  ],
  [
    "code with a button to copy it",
    '<pre><div><b>js</b><button>Copy</button></div><code class="language-js">a</code></pre>',
    "",
    "```js\na\n```",
  ],
  [
    "code in a block with a bar of its own",
    '<pre><div>bash</div><div><div><button>Copy</button></div></div><div><code class="language-sh">a</code></div><ul><li>1</li></ul></pre>',
    "",
    "```sh\na\n```",
  ],
  [
    "the name of a language above its code",
    "<div><span>Python</span><button><i>copy</i></button></div><div><pre><code>a</code></pre></div>",
    "",
    "```python\na\n```",
  ],
  [
    "a language that is named around the code",
    '<div class="highlight highlight-source-shell"><pre>a</pre></div>',
    "",
    "```shell\na\n```",
  ],
  [
    "bullets in lists of their own",
    "<ul><li>a</li></ul> <ul><li>b</li></ul>c<ul><li>d</li></ul>",
    "",
    "- a\n- b\n\nc\n\n- d",
  ],
  ["an empty line below the first of a mail", "a<div><br></div><div><b>b</b></div>", "", "a\n\n**b**"],
  [
    "code in a table of lines",
    '<table><tr><td>1<td style="white-space: pre"><b>a</b>:<tr><td><td style="white-space: pre"><tr><td>3<td style="white-space: pre">  b</table>',
    "",
    "```\na:\n\n  b\n```",
  ],
  [
    "code in a table whose styles weren't copied",
    "<table class=lines><tr><td>1<td><b>a</b>:<tr><td>2<td>  b</table>",
    "1\ta:\r\n2\t  b",
    "```\na:\n  b\n```",
  ],
  [
    "code beside a table's column of numbers",
    "<table><tr><td><pre>1<br>2</pre><td><pre><b>a</b><br>  b<br></pre></table>",
    "",
    "```\na\n  b\n```",
  ],
  [
    "code with a block for each line",
    '<pre><code class="language-js"><div>a</div><div><br></div><div>  b</div><span style="display: block">c</span></code></pre>',
    "",
    "```js\na\n\n  b\nc\n```",
  ],
  ["code with line breaks", "<pre><code><b>a<br></b><br>  b<br></code></pre>", "", "```\na\n\n  b\n```"],
  [
    "signs that are text",
    "<p># a *b* 2*3</p><ul><li>- [x] `c`</li><li>1. a_b_c &lt;d> $5</li></ul>",
    "",
    "\\# a \\*b\\* 2*3\n\n- \\- \\[x\\] \\`c\\`\n- 1\\. a_b_c \\<d> $5",
  ],
  [
    "signs of addresses",
    '<a href="https://a.b/c_d?e=f">https://a.b/c_d?e=f</a> <b>g</b> https://a.b/_c_ (www.a.b/~c) *https://a.b/c*',
    "",
    "[https://a.b/c_d?e=f](https://a.b/c_d?e=f) **g** https://a.b/_c_ (www.a.b/~c) \\*https://a.b/c*",
  ],
  ["a tag behind an address", "<b>a</b> b:https://c.d/_e_/&lt;f>", "", "**a** b:https://c.d/_e_/\\<f>"],
  [
    "signs of an address in a link",
    '<a href="u">https://a.b/c_d/__e__</a>',
    "",
    "[https://a.b/c_d/\\_\\_e\\_\\_](u)",
  ],
  [
    "files of a word processor",
    '<a href="file:///a.doc">a</a> <img src="file:///tmp/b.png"> <b>c</b>',
    "",
    "[a](file:///a.doc) **c**",
  ],
  ["Markdown that a page shows as written", "<div># a</div><div>- b</div>", "# a\n- b", "# a\n- b"],
  ["a button that is text", "<h3><button>a</button></h3><p>b</p>", "", "### a\n\nb"],
])("reads %s as it is meant", async (_name, html, plain, markdown) => {
  await paste("|", html, plain)
  // Read without the caret's mark, which could be taken for a bar of the tables expected here.
  expect(await page.evaluate(() => window.editor.view.state.doc.toString())).toBe(markdown)
})

it("stores pictures that come as data, while the user writes on", async () => {
  const picture =
    "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII="
  // The same picture comes twice, and both places are expected to get the same address.
  await paste("one |\n\ntwo", `see <img src="${picture}" alt="dot"><img src="${picture}" alt="again">`)
  // Two characters go in at the very start before the addresses are awaited. Positions remembered
  // at the paste are then off by two unless they are moved along with the change.
  await page.evaluate(() => window.editor.view.dispatch({changes: {from: 0, insert: "> "}}))
  const images = "![dot](pictures/clipboard-image.png)![again](pictures/clipboard-image.png)"
  await page.waitForFunction(() => window.markedText().includes("pictures"))
  expect((await text()).replace("|", "")).toBe(`> one see ${images}\n\ntwo`)
})

it("knows in another window what was copied, and what of it were lines", async () => {
  // Pages of one context share the clipboard but no variables, so what the second window knows
  // about the copy has to come with the clipboard.
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.waitForFunction(() => window.editor)
  const carry = async (from: string, to: string) => {
    // The window in front has the focus, which the keys for copying and pasting need.
    await page.bringToFront()
    await show(from)
    await page.keyboard.press("Control+c")
    await other.bringToFront()
    await other.evaluate(marked => window.setMarkedText(marked), to)
    await other.keyboard.press("Control+v")
    return other.evaluate(() => window.markedText())
  }
  // Without a selection the whole line is copied. It goes in as a line of its own above the one
  // with the caret, so "d" and "e" stay together.
  expect(await carry("- a|b\n- c", "x\n\n- d|e")).toBe("x\n\n- ab|\n- de")
  // The selection ends behind the line break, so it counts as a whole line too. It becomes item 2,
  // and "y" moves to 3.
  expect(await carry("1. |a\n|2. b", "1. x|\n2. y")).toBe("1. x\n2. a|\n3. y")
  // The selection begins and ends inside bold text, so both parts get stars of their own.
  expect(await carry("**a|b**\n\n**c|**", "x|y")).toBe("x**b**\n\n**c**|y")
  await other.close()
  await page.bringToFront()
})

it.each([
  ["an empty paragraph", "a\n\nb|", ["Control+x"], "a\n\nb|"],
  ["the line below the text", "b|", ["Shift+Home", "Control+c", "End", "ArrowDown"], "b\n\nb|"],
])("keeps what was copied when %s is cut or copied next", async (_name, marked, keys, expected) => {
  await show(marked)
  // The first keys put "b" on the clipboard and leave the caret on an empty line. Cutting and
  // copying there have nothing to take and must not replace it, which the last paste shows by
  // bringing "b" back.
  for (const key of [...keys, "Control+x", "Control+c", "Control+v"]) await page.keyboard.press(key)
  await expect.poll(text).toBe(expected)
})

it("changes nothing when what was copied is pasted over itself", async () => {
  const selections = [
    "- |one|",
    "- [x] |a|",
    "1. a\n2. |b\n   - c\n3. d|\n4. e",
    "> - |a\n> - b|",
    "- a |b\n- c|",
    "> a |b\n> \n> c|",
    "- ```\n  |a\n    b|\n  ```",
    "|# Title\n\n- a\n  1. b\n\n> c\n\n```js\nd\n```\n\n$$\ne\n$$\n\n**f**|",
  ]
  for (const marked of selections) {
    // Copying leaves the selection in place, so the paste replaces exactly what was copied.
    await show(marked)
    await page.keyboard.press("Control+c")
    await page.keyboard.press("Control+v")
    // The caret's bar is taken out on one side and the selection's bars on the other, so just the
    // text is compared.
    expect((await text()).replace("|", "")).toBe(marked.replaceAll("|", ""))
  }
})

it("pastes the Markdown of a selection with the middle mouse button", async () => {
  const source = "A *b* [c](https://example.com)\n\n- e\n- f"
  const middleClick = async (selected: string) => {
    // In place of what the browser pastes, which is the last selection of any page, also of another test.
    await page.evaluate(selected => {
      const clipboardData = new DataTransfer()
      clipboardData.setData("text/plain", selected)
      const event = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
      const {contentDOM} = window.editor.view
      // The paste is sent while the middle click is being handled, where the editor can connect
      // the two. With `once`, the listener answers a single click.
      contentDOM.addEventListener("auxclick", () => contentDOM.dispatchEvent(event), {once: true})
      const stopOwn = (paste: ClipboardEvent) => {
        // Events that a script sends aren't trusted, so this stops the browser's own paste and
        // lets the one made above through.
        if (!paste.isTrusted) return
        paste.preventDefault()
        paste.stopImmediatePropagation()
      }
      // In the capturing phase the window comes first, before listeners on the editor's content.
      window.addEventListener("paste", stopOwn, {capture: true})
    }, selected)
    // The click lands at the right edge of "end", so what is pasted goes behind the last word.
    const end = (await page.getByText("end", {exact: true}).boundingBox())!
    await page.mouse.click(end.x + end.width, end.y + end.height / 2, {button: "middle"})
    return (await text()).replace("|", "")
  }
  await show(`|${source}|\n\nend`)
  // This is the selected text as the page shows it, with a replacement character where marks are
  // hidden or drawn. It has to be recognized as the selection, so that its Markdown comes in with
  // stars, address and bullets.
  expect(await middleClick("A ￼￼b￼￼ ￼￼c￼￼￼￼￼￼￼￼\n\n￼•￼￼￼e\n￼•￼￼￼f")).toBe(`${source}\n\nend${source}`)
  await show(`|${source}|\n\nend`)
  // Text that doesn't match the selection goes in as it is.
  expect(await middleClick(" of another program")).toBe(`${source}\n\nend of another program`)
  // The marks of what the caret touches are selected too, and hidden again when the user goes elsewhere.
  const link = "*b* [c](https://example.com)"
  await show(`|${link}|\n\nend`)
  // Leaving the editor hides the marks at the caret again, while the text sent below still has the
  // stars of "*b*".
  await page.evaluate(() => window.editor.view.contentDOM.blur())
  expect(await middleClick("*b* ￼￼c￼￼￼￼￼￼￼￼")).toContain(link) // in place of the selection
})

it("takes only the selected text along, however quickly that is dragged away", async () => {
  await show("one |two| three\n\nfour")
  // Position 6 lies within "two", which takes up 4 to 7, and 19 is the end of "four". The 8 pixels
  // lead from the upper edge of a line into it.
  const places = await page.evaluate(() =>
    [6, 19]
      .map(position => window.editor.view.coordsAtPos(position)!)
      .map(({left, top}) => [left, top + 8] as const),
  )
  await page.mouse.move(...places[0]!)
  await page.mouse.down()
  // The mouse jumps to the target in a single step. The further pixel below gives the page one
  // more event there before the button is released.
  await page.mouse.move(...places[1]!)
  await page.mouse.move(places[1]![0], places[1]![1] + 1)
  await page.mouse.up()
  // The spaces on both sides of the word stay behind, so two stand between "one" and "three".
  await expect.poll(text).toBe("one  three\n\nfourtwo|")
})

it("keeps text that is dragged into a field", async () => {
  await show("one |two| three")
  const field = await page.evaluateHandle(() => {
    const field = document.createElement("input")
    // Fixed in a corner and above the rest, the field can be reached without scrolling.
    field.style.cssText = "position: fixed; right: 0; bottom: 0; z-index: 9"
    document.body.append(field)
    return field
  })
  const word = await page.evaluate(() => {
    const {left, top} = window.editor.view.coordsAtPos(5)!
    return {left, top}
  })
  await page.mouse.move(word.left, word.top + 8)
  await page.mouse.down()
  // Steps in between start the drag before the field's place is read.
  await page.mouse.move(word.left + 20, word.top + 20, {steps: 3})
  const {x, y} = (await field.asElement()!.boundingBox())!
  await page.mouse.move(x + 9, y + 9, {steps: 3})
  await page.mouse.up()
  await expect.poll(() => field.evaluate(({value}) => value)).toBe("two")
  // The word is copied into the field, not moved: the document still has it.
  expect(await page.evaluate(() => window.editor.view.state.doc.toString())).toBe("one two three")
  // Otherwise the field would go on covering a corner of the page.
  await field.evaluate(field => field.remove())
})

it("cuts nothing out of text that can only be read", async () => {
  await show("one |two")
  await page.evaluate(() => window.editor.setReadOnly(true))
  const copied = await page.evaluate(() => {
    const {view} = window.editor
    // The selection is set by a transaction, which read-only text still accepts: 4 to 7 is "two".
    view.dispatch({selection: {anchor: 4, head: 7}})
    const clipboardData = new DataTransfer()
    view.contentDOM.dispatchEvent(new ClipboardEvent("cut", {clipboardData, bubbles: true, cancelable: true}))
    return clipboardData.getData("text/plain")
  })
  // Cutting then works like copying: the clipboard gets the word and the document keeps it.
  expect([copied, await page.evaluate(() => window.editor.view.state.doc.toString())]).toEqual([
    "two",
    "one two",
  ])
  // The setting belongs to the editor, not to its text, so it would outlast this test.
  await page.evaluate(() => window.editor.setReadOnly(false))
})
