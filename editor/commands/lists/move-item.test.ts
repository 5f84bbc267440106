/*
 * Moves list items past a neighbour, down with 1 and up with -1, and checks text and selection;
 * `null` means that the command declines.
 */
import {describe, it} from "vitest"
import {check} from "../testing"
import {moveItems} from "./move-item"

describe("Moving items of a list", () => {
  // Numbers belong to places, not to items: a goes from `9.` to `10.`, so its nested x gets 4
  // blanks instead of 3, and y under b the reverse.
  it.each([
    ["takes along what an item holds", "- a|\n  - x\n- b", "- b\n- a|\n  - x"],
    ["leaves the numbers where they are", "1. a|\n2. b\n3. c", "1. b\n2. a|\n3. c"],
    ["also with several items", "1. |a\n2. b|\n3. c", "1. c\n2. |a\n3. b|"],
    [
      "keeps text inside items whose numbers change their width",
      "> 9. a|\n>    - x\n> 10. b\n>\n>     y",
      "> 9. b\n>\n>    y\n> 10. a|\n>     - x",
    ],
    ["passes items without text", "- a|\n- ", "- \n- a|"],
  ])("down %s", (_, before, after) => check(target => moveItems(target, 1), before, after))

  it.each([
    ["keeps blank lines between items", "- a\n\n- b|", "- b|\n\n- a"],
    ["moves an item without text", "- a\n- |", "- |\n- a"],
    ["refuses for the first one", "- a|\n- b", null],
  ])("up %s", (_, before, after) => check(target => moveItems(target, -1), before, after))
})
