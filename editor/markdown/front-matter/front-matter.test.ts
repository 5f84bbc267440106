/*
 * Follows front matter from raw text to the editor: finding its range, reading its YAML into
 * ordered values, changing one property, and writing values as text or as an HTML card. The range
 * is found by two routes, from a whole string and by the Markdown parser's extension, and both
 * have to agree. Edits come back as a change to splice in, so results are compared as whole YAML
 * texts. What goes wrong is returned when reading, thrown when editing, and shown in the card.
 */
import {markdown} from "@codemirror/lang-markdown"
import {describe, expect, it} from "vitest"
import {failureWords} from "../../../packages/core"
import {renderFrontMatterProperties} from "./card"
import {editFrontMatterProperty} from "./edit"
import {frontMatterRange} from "./range"
import {frontMatterSyntax} from "./syntax"
import {formatStructuredValue, frontMatterValueText} from "./text"
import {parseFrontMatter} from "./yaml"

describe("finding front matter", () => {
  const {parser} = markdown({extensions: frontMatterSyntax}).language
  const texts: Record<string, [text: string, body: string | undefined]> = {
    "with line feeds": ["---\ntitle: A\n---\ntext", "title: A\n"],
    "with carriage returns": ["---\r\ntitle: A\r\n---\r\ntext", "title: A\r\n"],
    "with a byte order mark and blanks": ["\ufeff--- \na: b\n---\t", "a: b\n"],
    "with nothing in it": ["---\n---\n", ""],
    "without an end": ["---\ntitle: A\n  ---\n----", undefined],
    "of one line": ["---", undefined],
  }
  it.each(Object.entries(texts))("%s", (_name, [text, body]) => {
    const range = frontMatterRange(text)
    // An empty body gives "" and a missing range undefined, so the two cases stay apart.
    expect(range && text.slice(range.bodyFrom, range.bodyTo)).toBe(body)
    // The editor's text has line feeds only.
    const node = parser.parse(text.replaceAll("\r\n", "\n")).topNode.firstChild
    // The range counts carriage returns, the syntax tree doesn't. In the second text the range
    // ends at 18, after two CRLF breaks, so the node has to end at 16.
    const end = text.slice(0, range?.to).replaceAll("\r\n", "\n").length
    expect(node?.name === "FrontMatter" ? node.to : undefined).toBe(range && end)
  })
  // CRLF counts once and a lone CR counts too: the body "a\rb\n" has two breaks, and 2 + 2 = 4.
  it("counts the lines", () => expect(frontMatterRange("---\r\na\rb\n---")?.endLine).toBe(4))
})

describe("reading YAML", () => {
  it("keeps order, digits and names as they are written", () => {
    const {values} = parseFrontMatter("b: 1\na: 12345678901234567890\n1: true\nc:")
    // Pairs in an array make the order count. A plain object would move the key "1" to the front,
    // and a plain number would round the twenty digits.
    expect(Array.from(values)).toEqual([
      ["b", 1n],
      ["a", 12345678901234567890n],
      ["1", true],
      ["c", null],
    ])
  })
  it("takes comments for no properties", () =>
    expect(parseFrontMatter("# a\n\n")).toEqual({values: new Map()}))
  // The alias to b fails because its anchor comes later. In the last text d reaches a in 9 × 9 × 9
  // = 729 ways, beyond the 100 that yamlValue allows, so toJS throws and parseFrontMatter returns
  // that as an error.
  it.each([
    ["- a", "YAML front matter must be a mapping of properties."],
    ["a: 1\na: 2", /unique/],
    ["a: [", /./],
    ["a: *b\nc: &b 1", /anchor/],
    [
      `a: &a [x,x,x,x,x,x,x,x,x]\nb: &b [${"*a,".repeat(9)}]\nc: &c [${"*b,".repeat(9)}]\nd: [${"*c,".repeat(9)}]`,
      /alias/,
    ],
  ])("answers what is wrong: %s", (yaml, message) => {
    const {values, error} = parseFrontMatter(yaml)
    expect(values.size).toBe(0)
    expect(error?.message).toMatch(message)
    // Apart from a leading "YAML ", the Chinese words may hold no Latin letter, so an untranslated
    // message fails here.
    expect(failureWords(error, "zh")).toMatch(/^(?:YAML )?[^a-z]+$/i)
  })
})

describe("editing a property", () => {
  const edit = (yaml: string, index: number, text: string, column: "key" | "value" = "value") => {
    // The offsets count within the YAML body, without the "---" lines.
    const {from, to, insert} = editFrontMatterProperty(yaml, index, column, text)
    return yaml.slice(0, from) + insert + yaml.slice(to)
  }

  // Text outside the edited value has to survive to the character. Where "|" turns into "|-", the
  // new text ends without a line break. List items keep their comments by position, so "# one"
  // stays with the first.
  it.each([
    ["keeps the comment", "title: Old # note\nb: 1", 0, "New", "title: New # note\nb: 1"],
    ["keeps the quotes", "a: 'x'  # c\n", 0, "it's", "a: 'it''s'  # c\n"],
    ["keeps the anchor", "a: &x 1\nb: *x\n", 0, "2", "a: &x 2\nb: *x\n"],
    ["fills an empty value", "a:\nb: 1\n", 0, "x", "a: x\nb: 1\n"],
    ["quotes what needs it", "a: x\n", 0, "- b: #c", 'a: "- b: #c"\n'],
    ["writes several lines", "a: x\nb: 1\n", 0, "c\nd", "a: |-\n  c\n  d\nb: 1\n"],
    ["shortens several lines", "a: |\n  c\n  d\nb: 1\n", 0, "x", "a: |-\n  x\nb: 1\n"],
    ["keeps a list in brackets", "tags: [a, b]\n", 0, "a\n\n c ", "tags: [a, c]\n"],
    [
      "keeps a list of lines and its comments",
      "tags:\n  - a # one\n  - b\nc: 1\n",
      0,
      "a\nc\nd",
      "tags:\n  - a # one\n  - c\n  - d\nc: 1\n",
    ],
    ["empties a list of lines", "tags:\n- a\nc: 1\n", 0, "", "tags:\n  []\nc: 1\n"],
    ["keeps one tag a text", "tags: one\n", 0, "two", "tags: two\n"],
    ["makes a list of two tags", "tags: one\n", 0, "two\nthree", "tags: [two, three]\n"],
    [
      "edits a map",
      "m:\n  # c\n  a: 1\n  b: 2\nn: 1\n",
      0,
      '{"b": 3, "d": [1]}',
      "m:\n  # c\n  b: 3\n  d: [1]\nn: 1\n",
    ],
    ["writes null's new value in brackets", "a: null\n", 0, "[1, 2]", "a: [1, 2]\n"],
    ["writes a list in place of an object", "a: {}\nb: 1\n", 0, "[1]", "a: [1]\nb: 1\n"],
    ["writes an object in place of a list", "a:\n- b\nc: 1\n", 0, '{"d": 1}', "a:\n  {d: 1}\nc: 1\n"],
    ["keeps the digits of a number", "a: 1.9 # c\nb: 1\n", 0, "1.10", "a: 1.10 # c\nb: 1\n"],
    ["and its zeros in front", "a:\n", 0, "007", "a: 007\n"],
    ["keeps a tag of the value", "a: !!str 12\n", 0, "13", 'a: !!str "13"\n'],
  ])("%s", (_name, yaml, index, text, expected) => expect(edit(yaml, index, text)).toBe(expected))

  // The new key needs quotes, as a bare ": " would end it after "c".
  it("renames a property", () => expect(edit("a: 1 # c\nb: 2", 0, "c: d", "key")).toBe('"c: d": 1 # c\nb: 2'))

  // Index 1 lies past the only property, as when the text changed under an open field.
  it.each([
    ["a: 1", 0, "[1, 2]", "value", "Enter a scalar YAML value."],
    ["a: {b: 1}", 0, "{b: 1}", "value", /JSON/],
    ["tags: [a]", 0, "[1]", "value", "Enter a list of text tags."],
    ["a: 1\nb: 2", 0, "b", "key", /unique/],
    ["a: 1", 0, " ", "key", "Property name cannot be empty."],
    ["a: 1", 1, "x", "value", "Property changed; try again."],
    ["- a", 0, "x", "value", "Invalid YAML"],
  ] as const)("refuses %s → %s", (yaml, index, text, column, message) =>
    expect(() => edit(yaml, index, text, column)).toThrow(message),
  )
})

it("writes values as the user edits them", () => {
  // The map holds itself, which would recurse without end unless parents were tracked; 1n is there
  // because JSON.stringify throws on a bigint.
  const cyclic = new Map<string, unknown>([["a", [1n, new Map()]]])
  cyclic.set("self", cyclic)
  expect(formatStructuredValue(cyclic)).toBe('{\n  "a": [\n    1,\n    {}\n  ],\n  "self": "[Circular]"\n}')
  expect(frontMatterValueText("tags", ["a", "b"])).toBe("a\nb")
  // Without tags the user starts from an empty field, while any other null is spelled out.
  expect(["tags", "x"].map(name => frontMatterValueText(name, null))).toEqual(["", "null"])
})

it("shows the properties, or what is wrong with them", () => {
  const card = renderFrontMatterProperties('flag: true\nnone:\nempty: ""\ntags: []\n"<b>": "<i>"', true)
  expect(card).toContain('<span class="qz-front-matter-value qz-front-matter-boolean">true</span>')
  expect(card).toContain('<span class="qz-front-matter-value qz-front-matter-empty">null</span>')
  expect(card).toContain('<span class="qz-front-matter-value">&quot;&quot;</span>')
  expect(card).toContain('<span class="qz-front-matter-empty">[]</span>')
  expect(card).toContain("<span>&lt;b&gt;</span>")
  // The number alone would print as 1.1; the zero survives only through the digits kept beside the
  // values.
  expect(renderFrontMatterProperties("version: 1.10")).toContain(">1.10<")
  expect(renderFrontMatterProperties("", true)).toBe('<p class="qz-front-matter-empty">No properties</p>')
  expect(renderFrontMatterProperties("a: [<")).toMatch(/YAML 解析错误：.*<code>a: \[&lt;<\/code>/)
})
