/*
 * Pins down how change batches turn one text into another, which input is refused before a result
 * exists, and when a document whose file is missing still counts as unsaved.
 */
import {describe, expect, it} from "vitest"
import {applyDocumentChanges, type DocumentChange, isDocumentDirty} from "./documents"

const change = (from: number, to: number, insert: string): DocumentChange => ({from, to, insert})

describe("applyDocumentChanges", () => {
  it("applies batches one after the other, each change by the offsets before its batch", () => {
    // All three offsets count in "one two": 0 to 3 is "one" although "»" goes in before it, and 7
    // is the end.
    const first = [change(0, 0, "»"), change(0, 3, "two"), change(7, 7, "!")]
    expect(applyDocumentChanges("one two", [first])).toBe("»two two!")
    expect(applyDocumentChanges("one two", [first, [change(0, 1, "")]])).toBe("two two!")
  })

  // The text has seven units, so an end of 8 is the first one out of range.
  const malformed: [string, unknown][] = [
    ["no list", null],
    ["a batch that is no list", [{from: 0, to: 0, insert: ""}]],
    ["overlapping changes", [[change(0, 3, ""), change(2, 4, "")]]],
    ["an end before the start", [[change(3, 1, "")]]],
    ["a position past the text", [[change(0, 8, "")]]],
    ["a broken position", [[change(0.5, 1, "")]]],
    ["a missing text", [[{from: 0, to: 1}]]],
    ["nothing for a change", [[null]]],
  ]
  it.each(malformed)("refuses %s", (_name, batches) => {
    expect(() => applyDocumentChanges("one two", batches as DocumentChange[][])).toThrow(
      "Invalid document changes",
    )
  })
})

it("counts a missing document as unsaved until its edits are discarded", () => {
  const missing = {revision: 3, persistedRevision: 3, resourceState: "missing"} as const
  expect(isDocumentDirty(missing)).toBe(true)
  expect(isDocumentDirty({...missing, discardedMissingRevision: 3})).toBe(false)
  // Discarding at revision 2 doesn't cover revision 3.
  expect(isDocumentDirty({...missing, discardedMissingRevision: 2})).toBe(true)
})
