/*
 * Checks that splitBlocks keeps code, formulas and lists whole across the blank lines inside them.
 */
import {expect, it} from "vitest"
import {splitBlocks} from "./answer-blocks"

it("cuts an answer only where its parts look the same alone", () => {
  const parts = ["# One", "two\nthree", "```js\na\n\nb\n```", "$$\nx\n\ny\n$$", "- a\n\n- b"]
  // Trimmed because the last list keeps the final line break.
  expect(splitBlocks(`${parts.join("\n\n")}\n`).map(block => block.trim())).toEqual(parts)
  expect(splitBlocks("")).toEqual([])
})
