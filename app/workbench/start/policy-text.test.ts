/*
 * Runs one sample through the reader, near misses included: four hashes or two dashes stay
 * paragraph text, a link may cross a line break, and a divider needs no empty line around it.
 */
import {expect, it} from "vitest"
import {policyBlocks} from "./policy-text"

it("reads headings, dividers, lists and paragraphs as plain text", () => {
  const source =
    "# One\r\n#### kept\n--\n\nTwo lines of [a\nlink](https://example.org) and **bold** `code`\n---\n- item\n## Two"
  expect(policyBlocks(source).map(({kind, level, text}) => [kind + (level ?? ""), text])).toEqual([
    ["heading1", "One"],
    ["paragraph", "#### kept --"],
    ["paragraph", "Two lines of a link (https://example.org) and bold code"],
    ["divider", ""],
    ["list", "item"],
    ["heading2", "Two"],
  ])
})
