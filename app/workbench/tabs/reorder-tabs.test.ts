/*
 * Checks the arithmetic of tab dragging without a page: the new order, the tab nearest to the
 * pointer, and the border between pinned and other tabs.
 */
import {expect, it} from "vitest"
import {dropTargetAt, withinGroup} from "./drop-target"
import {reorderTabs} from "./reorder-tabs"

it("moves a tab and keeps the pinned ones (capitals) in front", () => {
  const isPinned = (path: string) => path === path.toUpperCase()
  // For "abcd" with a behind c the index is 3; taking a out first shifts it to 2, giving "bcad".
  // The last two cases, same tab and unknown tab, leave the order alone.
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

it("finds the tab that a drop lands beside", () => {
  const boxes = [
    {path: "A", left: 0, right: 100},
    {path: "b", left: 102, right: 200},
    {path: "c", left: 202, right: 300},
  ]
  // 101 is equally far from A and b, and the earlier tab wins. 327 is 27 beyond c and within
  // reach; 329 is 29 beyond and too far.
  const hits = [10, 60, 101, 190, 327, 329].map(x => dropTargetAt(x, boxes))
  expect(hits.map(hit => hit && hit.path + (hit.after ? ">" : "<"))).toEqual([
    "A<",
    "A>",
    "A>",
    "b>",
    "c>",
    undefined,
  ])

  const isPinned = (path: string) => path === "A"
  const order = ["A", "b", "c"]
  expect(withinGroup({path: "c", after: true}, "A", order, isPinned)).toEqual({path: "A", after: true})
  expect(withinGroup({path: "A", after: false}, "c", order, isPinned)).toEqual({path: "b", after: false})
  expect(withinGroup({path: "b", after: true}, "c", order, isPinned)).toEqual({path: "b", after: true})
})
