/*
 * Checks which bars get a backslash and when a cell counts as nothing but paragraphs.
 */
import {expect, it} from "vitest"
import {cellParagraphs, escapeTablePipes} from "./cell-source"

it("keeps table cells apart from what they hold", () => {
  // Two backslashes cancel each other out, so the bar behind them still needs its own.
  expect(escapeTablePipes("a|b \\| \\\\| [[c|d]] [[e|f")).toBe("a\\|b \\| \\\\\\| [[c|d]] [[e|f")
  expect(cellParagraphs("<p>a</p><p></p>")).toHaveLength(2)
  expect(cellParagraphs("<p>a</p> b")).toBeUndefined()
})
