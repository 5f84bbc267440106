/*
 * Checks the Markdown dialect from two sides: the HTML that the parser writes, and the answers
 * that the reader gives about a text's structure. Rendering goes through one helper that builds a
 * parser from the given options and swaps the typesetting of formulas for their bare source.
 * Shared fixtures cover the dialect with no options passed, and a table of cases switches single
 * items or whole groups off to see their source come out as text. The questions at the end share
 * one reader, which gets the text anew with each call.
 */
import {describe, expect, it} from "vitest"
import {dialect} from "./fixtures"
import {MarkdownParser} from "./parser"
import {MarkdownReader} from "./reader"
import {normalizeSyntaxOptions, type SyntaxGroup} from "./syntax-options"

/** The HTML before it is sanitised, with the source of formulas in place of their typesetting. */
function render(markdown: string, options?: unknown): string {
  const {md} = new MarkdownParser(normalizeSyntaxOptions(options))
  // Replaced on this parser alone, which is new for each call. The source goes out unescaped.
  md.renderer.rules.qz_math_inline = (tokens, index) => `<math>${tokens[index]!.content}</math>`
  md.renderer.rules.qz_math_block = (tokens, index) => `<math>\n${tokens[index]!.content}\n</math>\n`
  return md.render(markdown).trimEnd()
}

describe("the dialect", () => {
  it.each(dialect)("$name", ({markdown, html}) => expect(render(markdown)).toBe(html))
})

// Only the mark at the very start is dropped; the one before the second paragraph stays in its
// text.
it("reads a first line behind a byte order mark like any other", () =>
  expect(render("\ufeff# a\n\n\ufeffb")).toBe('<h1 id="a">a</h1>\n<p>\ufeffb</p>'))

it("strikes an address through", () =>
  expect(render("~~https://a.org~~")).toBe('<p><s><a href="https://a.org">https://a.org</a></s></p>'))

it("formats a long paragraph to its end", () => {
  // 53 characters, so 500 of them make a paragraph of 26,500. By the standard's rules the closing
  // asterisks between a colon and a letter could not end the bold text, so each repetition needs
  // the dialect's own reading.
  const sentence = "A [note], a *word*[^1] and **bold:**text with a < b. "
  const html = render(sentence.repeat(500))
  expect(html.match(/<strong>bold:<\/strong>text/g)).toHaveLength(500)
})

describe("switched off", () => {
  // Switches off just the named items of a group: off("extended", "tables") gives {extended:
  // {items: {tables: false}}}. The group itself is left as it is, unlike in noHtml below.
  const off = (group: SyntaxGroup, ...items: string[]) => ({
    [group]: {items: Object.fromEntries(items.map(item => [item, false]))},
  })
  const noHtml = {html: {enabled: false}}

  it.each([
    ["wiki links", off("extended", "wiki_links"), "[[a|b]] <", "<p>[[a|b]] &lt;</p>"],
    [
      "marks",
      off("extended", "highlight", "strikethrough", "scripts", "emoji", "math", "footnotes"),
      "==a== ~~b~~ ~c~ ^d^ :smile: $x$ e[^1]",
      "<p>==a== ~~b~~ ~c~ ^d^ :smile: $x$ e[^1]</p>",
    ],
    ["one kind of tildes", off("extended", "strikethrough"), "~~a~~ H~2~O", "<p>~~a~~ H<sub>2</sub>O</p>"],
    ["tables", off("extended", "tables"), "|a|\n|-|", "<p>|a|<br>\n|-|</p>"],
    [
      "tasks and contents",
      off("extended", "tasks", "toc"),
      "- [x] a\n\n[toc]",
      "<ul>\n<li>[x] a</li>\n</ul>\n<p>[toc]</p>",
    ],
    ["one inline tag", off("html", "underline"), "<u>a</u> <b>b</b>", "<p>&lt;u&gt;a&lt;/u&gt; <b>b</b></p>"],
    [
      "HTML tables",
      off("html", "html_tables"),
      "<table>\n</table>",
      "<pre>&lt;table&gt;\n&lt;/table&gt;</pre>",
    ],
    ["HTML", noHtml, "<b>a</b>\n<img src=x>", "<p>&lt;b&gt;a&lt;/b&gt;<br>\n&lt;img src=x&gt;</p>"],
    ["HTML around marks", noHtml, "**see <i>x</i>**", "<p><strong>see &lt;i&gt;x&lt;/i&gt;</strong></p>"],
    [
      "HTML, but not what the dialect writes itself",
      noHtml,
      "- [x] a\n\n[toc]",
      '<ul>\n<li class="qz-task-item"><input type="checkbox" disabled checked> a</li>\n</ul>\n' +
        '<p><nav class="qz-toc toc-node"><span class="toc-placeholder">[TOC]</span></nav></p>',
    ],
  ])("%s", (_name, options, markdown, html) => expect(render(markdown, options)).toBe(html))
})

describe("questions about a text", () => {
  const reader = new MarkdownReader()

  it("finds the top-level blocks", () => {
    // Most blocks follow each other without a blank line, so each has to end the one before. The
    // line with bars belongs to the HTML block, which runs on to a blank line.
    const text =
      "---\na: b\n---\n## A\ntext\n$$x$$\n```Mermaid  x\nc\n```\n\n- a\n\n  b\n\n[^1]: c\n<p>\n|d|\n"
    // Comparing slices checks both offsets at once: a block that took in its last line feed, or
    // the blank line behind the list, would show it here.
    const blocks = reader.blocks(text).map(({from, to, type, language, level}) => ({
      type,
      source: text.slice(from, to),
      ...(language !== undefined && {language}),
      ...(level && {level}),
    }))
    expect(blocks).toEqual([
      {type: "front_matter", source: "---\na: b\n---"},
      {type: "heading", source: "## A", level: 2},
      {type: "paragraph", source: "text"},
      {type: "math", source: "$$x$$"},
      {type: "fence", source: "```Mermaid  x\nc\n```", language: "mermaid"},
      {type: "bullet_list", source: "- a\n\n  b"},
      {type: "paragraph", source: "[^1]: c"},
      {type: "html_block", source: "<p>\n|d|"},
    ])
  })

  it("lists the footnotes outside code", () => {
    // The first definition starts at 24 and ends at 42, behind its indented second line. The
    // offsets count that indentation, while the content comes without it.
    const text = "```\n[^n]: no\n```\na[^2]\n\n[^1]: one\n    more\n[^2]: two"
    expect(reader.footnotes(text)).toEqual([
      {label: "1", number: 1, content: "one\nmore", from: 24, to: 42},
      {label: "2", number: 1, content: "two", from: 43, to: 52},
    ])
  })

  // Labels are looked up in their normalised form, here in capitals.
  it("knows the link definitions", () =>
    expect(reader.references("[A b]: /x 'y'")).toEqual({"A B": {href: "/x", title: "y"}}))
})
