/*
 * Runs reorderTabs on short strings, one letter per tab, and compares the joined result.
 */
import {expect, it} from "vitest"
import {reorderTabs} from "./reorderTabs"

it("moves a tab and keeps the pinned ones (capitals) in front", () => {
  const isPinned = (path: string) => path === path.toUpperCase()
  // B dropped behind c stays where it is, and d dropped before A stops at the border: "ABdc".
  const cases: [order: string, moving: string, target: string, after: boolean, result: string][] = [
    ["abcd", "a", "c", true, "bcad"],
    ["abcd", "d", "b", false, "adbc"],
    ["ABcd", "B", "c", true, "ABcd"],
    ["ABcd", "d", "A", false, "ABdc"],
    ["ABcd", "A", "d", true, "BAcd"],
    ["abc", "a", "a", true, "abc"],
    ["abc", "x", "a", true, "abc"],
  ]
  for (const [order, moving, target, after, result] of cases)
    expect(reorderTabs([...order], moving, target, after, isPinned).join("")).toBe(result)
})
