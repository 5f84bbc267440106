/*
 * Checks that the preview of a long line keeps its match marked and has whole emoji at both ends.
 */
import {expect, it} from "vitest"
import {previewOf} from "./preview"

it("cuts a long line around its match, and no emoji in half", () => {
  for (const shift of ["", " "]) {
    const line = `${shift}${"🌳".repeat(200)}match${"🌳".repeat(200)}`
    const start = line.indexOf("match")
    const {preview, previewStart, previewEnd} = previewOf(line, start, start + 5)
    // With the u flag, half an emoji fails here. 60 units before the match and its 5 leave 175 of
    // 240, an odd number, while each emoji takes two.
    expect(preview).toMatch(/^🌳+match🌳+$/u)
    expect(preview.slice(previewStart, previewEnd)).toBe("match")
  }
})
