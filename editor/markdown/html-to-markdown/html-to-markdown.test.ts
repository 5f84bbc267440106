// @vitest-environment jsdom
import {describe, expect, it} from "vitest"
import {MarkdownParser} from "../parser"
import {convertHtmlToMarkdown} from "."

/**
 * Leaves hasWikiLinks at false, so double brackets in the HTML count as plain text in these cases.
 */
const convert = (html: string) => convertHtmlToMarkdown(html)

/**
 * A key is the name of a test, its pair the HTML and the expected Markdown. The whole string is
 * compared, so blank lines and indentation count as well.
 */
const check = (cases: Record<string, [html: string, markdown: string]>) =>
  it.each(Object.entries(cases))("%s", (_name, [html, markdown]) => expect(convert(html)).toBe(markdown))

// In "list numbers" the count starts at 3, the value 7 resets it, and c follows with 8. In "nested
// lists" the paragraph c is indented by three for "1. " and by two more for the outer "- ", which
// makes five blanks. In "a format in pieces" the span has to be unwrapped before b and strong
// become neighbours and can be joined.
describe("elements", () => {
  check({
    "list numbers": ['<ol start="3"><li>a<li value="7">b<li>c</ol>', "3. a\n7. b\n8. c"],
    "nested lists": ["<ul><li>a<ol><li>b<p>c</p></li></ol></li></ul>", "- a\n\n  1. b\n\n     c"],
    tasks: ["<ul><li><input type=checkbox checked> a<li><input type=checkbox>b</ul>", "- [x] a\n- [ ] b"],
    "marks in marks": ["<b>a <strong>b</strong></b> <em>c<i>d</i></em>", "**a b** *cd*"],
    "a format in pieces": [
      "<b>a</b><span><strong>b</strong></span><code>c</code><code>d</code>",
      "**ab**`cd`",
    ],
    "what a page can hide": ["<details><summary>a</summary>b</details>c", "a\n\nb\n\nc"],
    "marks of the dialect": [
      "<s>a</s> <mark>b</mark> <u title=x>c</u> H<sub>2</sub>O <kbd class=k>F1</kbd>",
      "~~a~~ ==b== <u>c</u> H<sub>2</sub>O <kbd>F1</kbd>",
    ],
    "code with its language": ['<pre lang="ts">a<br>  b</pre>', "```ts\na\n  b\n```"],
    "runs of blanks": ["<p>a   b <code>c  d</code></p>", "a   b `c  d`"],
    "a leading line break": ["<br>a", "  \na"],
    "looks of the page": [
      '<p style="color:red" class=x><span style="font:x"><font size=7>a</font></span></p>',
      "a",
    ],
    scripts: ["a<script>b</script><img src=x onerror=alert(1)>", "a![](x)"],
  })
})

// The HTML &amp;amp; is the text "&amp;", which Markdown would show as a bare ampersand, so its
// first sign is written as a reference again; an ampersand that begins no reference stays. The
// signs = ^ ~ $ and < are escaped beyond what Turndown does by itself.
describe("escaping", () => {
  check({
    "marks in text": ["a=b ^c ~d $e &lt;f *g", "a\\=b \\^c \\~d \\$e \\<f \\*g"],
    "what would begin an item": ["<p>1. a</p><p>2) b</p><p>- c</p>", "1\\. a\n\n2\\) b\n\n\\- c"],
    "character references": ["&amp;amp; &amp;#38; & a", "&amp;amp; &amp;#38; & a"],
    "brackets of a link's text": ['a<sup><a href="#n"><i>[</i>1]</a></sup>', "a<sup>[*\\[*1\\]](#n)</sup>"],
    "an address with a parenthesis": ['<a href="x(1">a</a>', "[a](x\\(1)"],
  })
})

// The second header is aligned right, so the second cell of a row must be too, or the table would
// be kept as HTML. In the case with a backslash, the text's own backslash is doubled and the bar
// gets another, three in all. A no-break space counts as a blank, which is why the last table
// stays HTML.
describe("tables", () => {
  const table = (cells: string) => `<table><tr><th>a<th align=right>b</tr><tr>${cells}</tr></table>`
  check({
    simple: [table("<td>1<br>2<td align=right>x|y"), "| a | b |\n| --- | ---: |\n| 1<br>2 | x\\|y |"],
    "with a backslash before a bar": [
      table("<td>x\\|y<td align=right>1"),
      "| a | b |\n| --- | ---: |\n| x\\\\\\|y | 1 |",
    ],
    "with a span": [
      "<table><tr><td colspan=2>a</td></tr></table>",
      '<table><tbody><tr><td colspan="2">a</td></tr></tbody></table>',
    ],
    "with an empty-looking cell": [
      "<table><tr><td>a</td><td>&nbsp;</td></tr></table>",
      "<table><tbody><tr><td>a</td><td>&nbsp;</td></tr></tbody></table>",
    ],
  })
})

// The visible text differs from the source in many of these cases, which shows that the source
// wins. In "formulas in a table" the displayed formula |x| is written inline because it stands in
// a cell, and its bars become \vert. The bar of a wiki link in a cell, however, stays without a
// backslash.
describe("sources", () => {
  check({
    "inline math of another editor": [
      'a <span class="md-inline-math">x<script type="math/tex">x^2</script></span>',
      "a $x^2$",
    ],
    "display math of another editor": [
      '<p>a</p><div mdtype="math_block"><script type="math/tex; mode=display">\nx\n</script></div><p>b</p>',
      "a\n\n$$\nx\n$$\n\nb",
    ],
    "a formula of an encyclopedia": [
      'so <span class="mwe-math-element"><span><math><semantics><mi>E</mi><annotation encoding="application/x-tex">{\\displaystyle E=mc^{2}}</annotation></semantics></math></span><img src="a.svg" alt="{\\displaystyle E=mc^{2}}"></span>.',
      "so $E=mc^{2}$.",
    ],
    "a formula that was copied without its source": [
      'a <span class="katex"><span><math><mrow><mi>m</mi><msup><mi>c</mi><mn>2</mn></msup></mrow></math></span><span aria-hidden="true">mc2</span></span>',
      "a $mc^2$",
    ],
    "a displayed formula in the middle of an item": [
      '<ul><li>a <span class="katex-display"><span class="katex"><math><mi>x</mi></math></span></span> b</li></ul>',
      "- a\n\n  $$\n  x\n  $$\n\n  b",
    ],
    "formulas in a table": [
      "<table><tr><th>a<th><math><mi>b</mi></math><tr><td><math display=block><mo>|</mo><mi>x</mi><mo>|</mo></math><td>c</table>",
      "| a | $b$ |\n| --- | --- |\n| $\\vert x\\vert $ | c |",
    ],
    "the picture of a formula": [
      '<p>a <img class="mwe-math-fallback-image-inline" src="a.svg" alt="{\\displaystyle x}"></p>',
      "a $x$",
    ],
    "raw HTML of another editor": [
      '<span md-inline="html_inline"><span class="md-before md-raw-inline">&lt;u title="t"&gt;</span><u class="md-plain">a</u><span class="md-after md-raw-inline">&lt;/u&gt;</span></span>',
      '<u title="t">a</u>',
    ],
    "links of a preview": [
      `<a data-wiki-path="b" data-qz-local-path="b.md" href="#">b</a>, <a data-wiki-path="b#c" href="#">d</a>, ` +
        `<a data-qz-local-path="e/f.md" href="#">g</a>, <a href="x" title="x">y</a>`,
      "[[b]], [[b#c|d]], [g](e/f.md), [y](x)",
    ],
    "links of a preview in a table": [
      '<table><tr><th>a</tr><tr><td><a data-wiki-path="b" href="#">c</a></tr></table>',
      "| a |\n| --- |\n| [[b|c]] |",
    ],
    "a source that came with the clipboard": ['<span data-qz-html-source="&lt;b&gt;">a</span>', "a"],
  })

  // Ties the converter to the program's own renderer: the Markdown has to come back character for
  // character, so a change to the markup of footnotes, tasks or formulas on one side alone fails
  // here.
  it("reads what the renderer writes", () => {
    const markdown = "a[^n] **b** ==c== $x^2$\n\n$$\n\\frac{1}{2}\n$$\n\n- [x] d\n\n[^n]: note"
    expect(convert(new MarkdownParser().html(markdown))).toBe(markdown)
  })
})
