/*
 * Checks the text helpers for fingerprints, links, headings, word counts and file drags, mostly
 * with pairs of input and expected result.
 */
import {describe, expect, it} from "vitest"
import {
  cleanHeadingLabel,
  countWords,
  findHeadingOccurrence,
  isPlainParagraphLine,
  markdownLink,
  readInternalFileDrag,
  textFingerprint,
  wikiTargetPath,
} from "."

it("tells texts apart, but not by their last line ends", () => {
  expect(textFingerprint("abc")).toBe("3:440920331")
  expect(textFingerprint("abc\r\n")).toBe("3:440920331")
  expect(textFingerprint("abc\r")).not.toBe("3:440920331")
})

// Brackets in the label are escaped and its line break becomes a space. In the destination,
// backslashes turn into slashes, # and % are encoded, and a path with spaces and parentheses is
// put in angle brackets.
it.each([
  ["a [b]", "My Docs\\x(1).png", "[a \\[b\\]](<My Docs/x(1).png>)"],
  ["two\r\nlines", "notes#1.md", "[two lines](notes%231.md)"],
  ["100%", "100%.md", "[100%](100%25.md)"],
])("links to %s", (text, destination, link) => expect(markdownLink(text, destination)).toBe(link))

// The dot in the folder "2.0" doesn't count as an extension, so "intro" still gets one. A heading
// alone stays without a path.
it.each([
  ["Meeting notes", "Meeting notes.md"],
  ["Meeting notes#Agenda", "Meeting notes.md#Agenda"],
  ["docs/2.0/intro", "docs/2.0/intro.md"],
  ["diagram.svg", "diagram.svg"],
  ["#Agenda", "#Agenda"],
])("takes the wiki target %s as %s", (target, path) => expect(wikiTargetPath(target)).toBe(path))

describe("headings", () => {
  it("are found by their plain text and their number", () => {
    expect(cleanHeadingLabel("**Intro** to [Markdown](x.md) `code`")).toBe("Intro to Markdown code")
    const text = "# Same\r\n\r\ntext\r\n## *Same* ##\r\n"
    // Occurrences count from 0, so 1 is the second heading. Its line starts after 8 + 2 + 6
    // characters, at 16, and the caret stands at its end, 12 further on.
    expect(findHeadingOccurrence(text, "Same", 1)).toEqual({offset: 16, caret: 28, lineIndex: 3})
    expect(findHeadingOccurrence(text, "Same", 2)).toBeNull()
    // Nothing is left of this label once its marks are removed, so it matches no heading.
    expect(findHeadingOccurrence(text, "**", 0)).toBeNull()
  })

  it("underline plain lines only", () => {
    expect(
      ["text", "- item", "1) item", "> quote", "# h", "```", "<p>", "    code", " "].filter(
        isPlainParagraphLine,
      ),
    ).toEqual(["text"])
  })
})

it.each([
  ["don't stop", 10, 2],
  ["中文abc", 5, 3],
  ["abc中文", 5, 1],
  ["😀", 1, 0],
  ["a".repeat(300_000), 300_000, 0],
])("counts %.12s", (text, characters, words) => expect(countWords(text)).toEqual({characters, words}))

it("reads only drags of its own", () => {
  const drag = (data: string) => readInternalFileDrag({getData: () => data})
  expect(drag('{"path": "/a.md", "name": "a.md"}')).toEqual({path: "/a.md", name: "a.md"})
  // A bare path isn't JSON and makes the parser throw, null has no fields, and the last record
  // lacks a name.
  for (const data of ["", "/a.md", "null", '{"path": "/a.md"}']) expect(drag(data)).toBeNull()
})
