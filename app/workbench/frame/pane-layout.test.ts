/*
 * Checks the pane arithmetic with plain numbers, without a window.
 */
import {expect, it} from "vitest"
import {draggedWidth, fitPanes} from "./pane-layout"

const sides = {minLeft: 150, minRight: 200, minMiddle: 300}

it("narrows the left pane first, then the right one, down to their minimums", () => {
  // At 800, 784 are available: left gets 784 - 300 - 300 = 184. At 700, left stops at 150 and
  // right gets 684 - 150 - 300 = 234.
  const cases: [windowWidth: number, left: number, right: number][] = [
    [1200, 300, 300],
    [800, 184, 300],
    [700, 150, 234],
    [500, 150, 200],
  ]
  for (const [windowWidth, left, right] of cases)
    expect(fitPanes({left: 300, right: 300}, {...sides, available: windowWidth - 16})).toEqual({left, right})
  expect(fitPanes({left: 0, right: 300}, {...sides, available: 400})).toEqual({left: 0, right: 200})
})

it("closes a pane that is dragged below half its minimum and follows the pointer back", () => {
  const limits = {...sides, available: 1184}
  // Half of 150 is 75, so 74 closes; 900 is cut to 1184 - 300 - 300 = 584.
  expect([74, 75, 160, 900].map(width => draggedWidth("left", width, 300, limits))).toEqual([
    0, 150, 160, 584,
  ])
  expect([99, 100, 900].map(width => draggedWidth("right", width, 300, limits))).toEqual([0, 200, 584])
})
