import {describe, expect, it} from "vitest"
import {cleanHeadingLabel, findHeadingOccurrence, isPlainParagraphLine} from "./heading-labels"

describe("headings", () => {
  it("are found by their plain text and their number", () => {
    expect(cleanHeadingLabel("**Intro** to [Markdown](x.md) `code`")).toBe("Intro to Markdown code")
    const text = "# Same\r\n\r\ntext\r\n## *Same* ##\r\n"
    expect(findHeadingOccurrence(text, "Same", 1)).toEqual({offset: 16, caret: 28, lineIndex: 3})
    expect(findHeadingOccurrence(text, "Same", 2)).toBeNull()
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
