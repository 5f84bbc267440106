/*
 * Checks what is learnt from the text of notes, first from one alone and then from several
 * together. parseWikiDocument turns a text into links, headings and named blocks, and
 * resolveWikiAnchor looks up a fragment in that result. WikiWorkspaceIndex is given the file paths
 * and then the texts, and answers which file a link means and who refers to it. Places are offsets
 * into the source, so many checks cut the text at them or search it for the expected one.
 */
import {describe, expect, it} from "vitest"
import {headingAnchors} from "../heading-anchors"
import {resolveWikiAnchor} from "./anchors"
import {parseWikiDocument} from "./document"
import {WikiWorkspaceIndex} from "./workspace-index"

describe("a note as others see it", () => {
  it("has links of both kinds, each at its place", () => {
    const text = [
      "See [[Note#Part|it]] and ![alt](img.png)",
      "> quoted text",
      "> with [x](other.md#Part) and [[Deep]]",
      "",
      "| [[a]] | [[a]] |",
      "|-|-|",
      "| [[b\\|c]] | x |",
      "",
      "[m](mailto:a) [h](//host/a) [w](https://a.b) `[[code]]` <a>[[in html]]</a>",
    ].join("\n")
    const {links} = parseWikiDocument(text, "notes/a.md")
    // The last line gives no link at all: its addresses lead out of the notes, and the wiki links
    // stand in code or inside an HTML link.
    expect(links.map(({kind, path, embed}) => [kind, path, embed])).toEqual([
      ["wiki", "Note#Part", false],
      ["markdown", "img.png", true],
      ["markdown", "other.md#Part", false],
      ["wiki", "Deep", false],
      ["wiki", "a", false],
      ["wiki", "a", false],
      ["wiki", "b", false],
    ])
    for (const {from, to, raw} of links) expect(text.slice(from, to)).toBe(raw)
    // The two equal links in the table row need places of their own; searching for their text from
    // the start would give both the first one's.
    expect(new Set(links.map(({from}) => from)).size).toBe(links.length)
    expect(links[1]).toMatchObject({label: "alt", sourceFile: "notes/a.md", context: text.split("\n")[0]})
    // With false as the third argument only the Markdown links remain.
    expect(parseWikiDocument(text, "", false).links.map(({kind}) => kind)).toEqual(["markdown", "markdown"])
  })

  it("has headings with their sections", () => {
    // A section runs to the next heading of the same or a higher level, so "A" and the heading
    // below it both end at "# C". A link counts with its label only.
    const text = "# A\n\n## Intro to [[Setup|the setup]] and `code`\ntext\n\n# C\nend"
    const {headings} = parseWikiDocument(text)
    expect(headings).toMatchObject([
      {text: "A", level: 1, from: 0, to: 4, end: text.indexOf("# C"), path: ["A"]},
      {text: "Intro to the setup and code", end: text.indexOf("# C"), path: ["A", expect.any(String)]},
      {text: "C", end: text.length, path: ["C"]},
    ])
  })

  it("offers headings for links that lead back to them", () => {
    // The headings in the quote and the list are not offered, yet they count: the third "Setup"
    // gets the anchor "setup-2". The empty heading is left out.
    const text = "# ![pic](p.png)\n\n> # Setup\n\n- # Setup\n\n# Setup\n\n# \u{1f680}\n\n#\n\nend"
    const document = parseWikiDocument(text)
    const offered = headingAnchors(document)
    expect(offered.map(({title, anchor}) => [title, anchor])).toEqual([
      ["pic", "pic"],
      ["Setup", "setup-2"],
      ["\u{1f680}", "\u{1f680}"],
    ])
    const found = offered.map(({anchor}) =>
      resolveWikiAnchor(document, `#${encodeURIComponent(anchor)}`, true),
    )
    expect(found.map(({from}) => from)).toEqual([0, text.lastIndexOf("# Setup"), text.indexOf("# \u{1f680}")])
  })

  // A name alone on its line belongs to the last text above it: "two" is in the block that starts
  // at "one", and the range runs on to the name. It names nothing without a space before it,
  // inside a fence, or with no text above.
  it.each([
    ["one\ntwo\nthree ^p", "one\ntwo\nthree ^p"],
    ["a\n\none\ntwo\n\n^p\n\nb", "one\ntwo\n\n^p"],
    ["- first\n- item ^p\n- last", "- item ^p"],
    ["# Title\ntext ^p", "text ^p"],
    ["Line^p", undefined],
    ["```\ncode ^p\n```", undefined],
    ["^p", undefined],
  ])("names the block of %j", (text, block) => {
    const found = resolveWikiAnchor(parseWikiDocument(text), "#^p")
    expect(found.status === "resolved" ? text.slice(found.from, found.to) : undefined).toBe(block)
  })
})

// A dot in a name need not begin an extension, and composed and decomposed letters count as equal.
// The answer is the path as the file list spells it. "photo" finds nothing, as only notes may go
// without their extension.
it.each([
  ["Dr. Smith", "people/Dr. Smith.md"],
  ["Dr. Smith #Address", "people/Dr. Smith.md"],
  ["Node.js#Setup", "Node.js.md"],
  ["photo.png", "photo.png"],
  ["Cafe\u0301", "Caf\u00e9.md"],
  ["\ud55c\uae00", "\u1112\u1161\u11ab\u1100\u1173\u11af.md"],
  ["photo", undefined],
])("[[%s]] leads to %s, which knows of it", (target, path) => {
  const index = new WikiWorkspaceIndex()
  const paths = ["a.md", "people/Dr. Smith.md", "Node.js.md", "photo.png", "Caf\u00e9.md"]
  const files = [...paths, "\u1112\u1161\u11ab\u1100\u1173\u11af.md"]
  index.setFiles(files.map(path => ({path, name: path.split("/").at(-1)!})))
  index.update("a.md", `[[${target}]]`)
  expect(index.links("a.md")[0]!.resolvedPath).toBe(path)
  if (path) expect(index.backlinks(path)).toHaveLength(1)
})

it("finds where notes write the name of another one without a link", () => {
  const index = new WikiWorkspaceIndex()
  index.setFiles(["plan.md", "a.md"].map(name => ({path: name, name})))
  index.update("plan.md", "plan")
  // Lowercasing "İ" makes it longer, so offsets taken from a lowercased text would be off by one.
  // The name inside the link is no mention, but the start of "planning" at 30 is.
  index.update("a.md", "İ: see Plan here\n[[plan]] and planning")
  expect(index.unlinkedMentions("plan.md")).toEqual([
    {sourceFile: "a.md", from: 7, context: "İ: see Plan here"},
    {sourceFile: "a.md", from: 30, context: "[[plan]] and planning"},
  ])
})

// The second "Install" answers to "install-1", and there is no third. A path has to match the end
// of a heading's own path, so "Other" fails.
it.each([
  ["#getting-started", "resolved"],
  ["#Getting   Started", "resolved"],
  ["#getting%20started", "unresolved"],
  ["#Guide#Install", "resolved"],
  ["#Other#Install", "unresolved"],
  ["#tips--tricks", "resolved"],
  ["#install-1", "resolved"],
  ["#install-2", "unresolved"],
  ["#^twice", "conflict"],
  ["#^none", "unresolved"],
])("finds %s", (fragment, status) => {
  const text = "# Getting Started\n# Guide\n## Install\n# Tips & Tricks\n## Install\n\na ^twice\n\nb ^twice"
  const document = parseWikiDocument(text)
  expect(resolveWikiAnchor(document, fragment).status).toBe(status)
  // Percent signs are taken literally unless decoding is asked for, as for Markdown links.
  if (fragment.includes("%")) expect(resolveWikiAnchor(document, fragment, true).status).toBe("resolved")
})
