// @vitest-environment jsdom
import {describe, expect, it} from "vitest"
import {renderQzMarkdownPreview} from "../preview"
import {headingSlug} from "./heading-slug"
import {MarkdownParser} from "./parser"
import {sanitizeHtml} from "./sanitize"

const parser = new MarkdownParser()

it("makes ids of headings", () => {
  const texts = ["Hello, World!", "中文 标题", "a - b", "x !", "Q&A"]
  // Each blank gives a hyphen of its own and none are joined: "a - b" has two blanks around a
  // hyphen, hence three. Other signs vanish, which leaves "x !" with a hyphen at its end.
  expect(texts.map(headingSlug)).toEqual(["hello-world", "中文-标题", "a---b", "x-", "qa"])
})

describe("sanitised HTML", () => {
  // The input is also the expected output, so a new row must be written just as the sanitiser
  // serialises it, with double quotes for example.
  it.each([
    ["ids of headings that name a property of the page", '<h1 id="title">a</h1><h2 id="links">b</h2>'],
    ["fonts", '<font color="red" size="7" face="x">a</font>'],
    [
      "what tables say of themselves",
      '<table data-qz-table-format="x"><colgroup><col span="2"></colgroup></table>',
    ],
    ["paths on a drive", '<a href="C:/a b.md">a</a><img src="C:\\b.png">'],
  ])("keeps %s", (_name, html) => expect(sanitizeHtml(html)).toBe(html))

  it("keeps typeset math whole", () => {
    const {md} = parser
    // One side has gone through the sanitiser and the other comes straight from the renderer. This
    // levels mere differences in spelling: self-closing tags, closing path tags and the entity for
    // an apostrophe. The root and the prime in the source bring these up.
    const plain = (html: string) =>
      html
        .replace(/\s*\/>/g, ">")
        .replace(/<\/path>/g, "")
        .replaceAll("&#x27;", "'")
    const source = "$\\sqrt{x'}$"
    expect(plain(parser.html(source))).toBe(plain(md.render(source)))
  })

  // The form loses its tag but keeps what it holds, while the script goes together with its
  // content.
  it("drops what could harm, and no text with it", () =>
    expect(sanitizeHtml('<form action="x"><b id="cookie" onclick="a()">a</b><script>b</script></form>')).toBe(
      "<b>a</b>",
    ))
})

describe("pieces of a text", () => {
  it("render inline, with the references of their document", () => {
    expect(parser.inline("*a*\n\n# b")).toBe("<em>a</em><br>\n<br>\n# b")
    // Another document is rendered in between, so the footnote below has to be resolved from the
    // document passed along, not from the last one rendered.
    parser.html("x[^a]")
    expect(parser.inline("[^b]", "[^a] y [^b]")).toContain("def-^b")
  })

  it("give the safe address of a picture or link", () => {
    expect(parser.imageSource("a ![x](<b c.png>)")).toBe("b%20c.png")
    expect(parser.imageSource("![x](javascript:a)")).toBeUndefined()
    // Only the first link counts. Its text joins words, code and emoji, and a soft line break
    // becomes a newline; markup around them adds nothing.
    expect(parser.inlineLink("a [b `c`\nd :+1:](e.md) [f](g)")).toEqual({href: "e.md", text: "b c\nd 👍"})
    expect(parser.inlineLink("[a](data:text/html,b)")).toBeUndefined()
  })
})

describe("previews", () => {
  it.each([
    ["[a](notes/b.md)", '<p><a href="#" data-qz-local-path="notes/b.md">a</a></p>'],
    ["[a](<C:\\b c\\d.md>)", '<p><a href="#" data-qz-local-path="C:/b%20c/d.md">a</a></p>'],
    ["[a](file:///b)", '<p><a href="#" data-qz-local-path="file:///b">a</a></p>'],
    ["[a](https://b.c)", '<p><a href="https://b.c" rel="noopener noreferrer">a</a></p>'],
    ["[a](#top)", '<p><a href="#top">a</a></p>'],
    [
      "[[a]]",
      '<p><a class="qz-wiki-link" data-qz-wiki="true" data-wiki-path="a" data-qz-local-path="a.md" href="#">a</a></p>',
    ],
    [
      "- [x] a <b>",
      '<ul>\n<li class="qz-task-item"><input type="checkbox" disabled="" checked=""> a &lt;b&gt;</li>\n</ul>',
    ],
  ])("%s", (markdown, html) => expect(renderQzMarkdownPreview(markdown).trim()).toBe(html))

  it("leave pictures to the caller and typeset math", () => {
    const html = renderQzMarkdownPreview("![x](C:/img/p.png)\n\n```latex\nx^2\n```")
    // The picture shows a placeholder, and its real path waits in the data attribute.
    expect(html).toMatch(/<img src="data:image\/png[^"]+" alt="x" data-qz-local-path="C:\/img\/p.png">/)
    expect(html).toContain('<div class="qz-math"><span class="katex-display">')
    const typeset = (formula: string) => renderQzMarkdownPreview(`\`\`\`latex\n${formula}\n\`\`\``)
    // Double dollars must be tried before single ones: otherwise "$$ x^2 $$" would be left as "$
    // x^2 $".
    for (const formula of ["$x^2$", "\\(x^2\\)", "$$ x^2 $$", "\\[x^2\\]"])
      expect(typeset(formula)).toBe(typeset("x^2"))
  })
})
