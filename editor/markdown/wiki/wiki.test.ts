/*
 * Pins down how wiki links are read from text, written back and turned into file paths and
 * addresses. The scanning cases work on bare strings and the target cases on paths alone, while
 * one case runs the whole Markdown parser to check which link tokens come out and where they
 * stand. Each case brings its own input, so their order doesn't matter.
 */
import {describe, expect, it} from "vitest"
import {wikiLinks} from "./link"
import {wikiMarkdownParser} from "./parser"
import {normalizeWikiPath, serializeWikiLink, wikiHref, wikiTargetPath} from "./target"

describe("wiki links", () => {
  it.each([
    ["[[Note]]", {path: "Note", target: "Note", label: "Note", embed: false}],
    ["[[Note|Shown]]", {alias: "Shown", label: "Shown"}],
    ["[[Note| ]]", {alias: "", label: "Note"}],
    ["[[#Intro]]", {target: "", heading: "Intro", label: "Intro"}],
    ["[[#^intro]]", {target: "", blockId: "intro", label: "^intro"}],
    ["[[a/b\\c#A#B]]", {target: "a/b\\c", heading: "A#B", label: "c"}],
    ["![[image.png|300x200]]", {embed: true, width: 300, height: 200, label: "image.png"}],
    ["![[image.png|300X200]]", {label: "300X200"}],
    ["[[image.png|300]]", {label: "300"}],
    ["![[#Intro|300]]", {width: 300, label: ""}],
    ["[[a|b\\]]]", {path: "a", alias: "b]"}],
    // As other programs write it in tables.
    ["[[a\\|b]]", {path: "a", alias: "b"}],
    ["![[a.png\\|30]]", {path: "a.png", width: 30}],
    ["[[a#b\\|c]]", {heading: "b|c"}],
    ["[[a|b|c]]", {alias: "b|c"}],
    ["[[[a]]", {path: "[a", from: 0}],
    ["\\\\[[a]]", {from: 2, to: 7}],
    ["x![[a]]", {from: 1, embed: true, raw: "![[a]]"}],
    ["[[C:/x/y]]", {path: "C:/x/y"}],
  ])("%s", (text, link) => {
    const links = wikiLinks(text)
    expect(links).toHaveLength(1)
    // Compares only the fields that a row lists. The row with "300X200" shows that a size needs a
    // small "x": otherwise the alias stays the label.
    expect(links[0]).toMatchObject(link)
  })

  it("leaves everything else alone", () => {
    // "C:x" is refused like "ftp:a", since a drive letter counts only with a slash behind its
    // colon.
    const none = ["[[]]", "[[ ]]", "[[#]]", "[[a/]]", "[[a/#b]]", "[[..]]", "[[a<b]]", "[[ftp:a]]", "[[C:x]]"]
    // In the last one the backslash takes the first "]", and the single "]" left can't close the
    // link.
    const open = ["\\[[a]]", "\\![[a]]", "[[a\nb]]", "[[a", "[[a\\]]"]
    expect([...none, ...open].flatMap(wikiLinks)).toEqual([])
    // A second "[[" ends the scan of the first link; the search then goes on one character further
    // and finds "[[b]]".
    expect(wikiLinks("[[a [[b]]").map(({path}) => path)).toEqual(["b"])
  })
})

it("turns targets into files and addresses", () => {
  expect(["a/b#c", "photo.png", "#Goals", ".hidden", "note."].map(wikiTargetPath)).toEqual([
    "a/b.md#c",
    "photo.png",
    "#Goals",
    ".hidden",
    "note..md",
  ])
  expect(wikiHref("My Notes\\plan#Step 2")).toBe("My%20Notes/plan.md#Step%202")
  // A lone surrogate has no UTF-8 form and makes encodeURI throw, so U+FFFD must stand in its
  // place.
  expect(wikiHref("half \ud800")).toBe("half%20%EF%BF%BD.md")
  expect(serializeWikiLink(" a|b ", "x]y\n")).toBe("[[a\\|b|x\\]y ]]")
  expect(["a/./b/../c", "../a", "a:b", "/a//b/"].map(normalizeWikiPath)).toEqual([
    "a/c",
    undefined,
    undefined,
    "a/b",
  ])
})

it("finds links of both kinds in a note, with the places of the Markdown ones", () => {
  const tokens = wikiMarkdownParser.parse("| [[a|b]] | x [c](d) ![e](f) |\n|-|-|\n\n`[[g]]` [h [[i]]](j)", {})
  const found = tokens
    .flatMap(({children}) => children ?? [])
    .filter(({type}) => ["workspace_wiki", "link_open", "image"].includes(type))
    .map(({type, meta}) => [type, meta?.alias, meta?.from, meta?.to])
  // Places count from the start of each inline text, not of the document: in the second cell "x "
  // puts the link at 2. "[[i]]" yields no token because it stands inside a link.
  expect(found).toEqual([
    ["workspace_wiki", "b", 0, 7],
    ["link_open", undefined, 2, 8],
    ["image", undefined, 9, 16],
    ["link_open", undefined, 8, 20],
  ])
})

// Digits alone after the last dot are no extension, so "2024.05.01" still gets ".md".
it.each([
  ["Meeting notes", "Meeting notes.md"],
  ["Meeting notes#Agenda", "Meeting notes.md#Agenda"],
  ["docs/2.0/intro", "docs/2.0/intro.md"],
  ["Dr. Smith", "Dr. Smith.md"],
  ["Plans #May", "Plans.md#May"],
  ["2024.05.01", "2024.05.01.md"],
  ["diagram.svg", "diagram.svg"],
  ["#Agenda", "#Agenda"],
])("takes the wiki target %s as %s", (target, path) => expect(wikiTargetPath(target)).toBe(path))
