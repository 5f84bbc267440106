/*
 * Runs the commands behind Enter, Tab and Shift-Tab on small Markdown documents and compares text
 * and selection afterwards. Rows hold a name, the document before and the one after; one `|` is
 * the caret, two are the ends of a selection. A `null` result means that the command declines, so
 * that the next handler of the key gets its turn, while an unchanged document means that it takes
 * the key and does nothing. A last argument of `false` to `check` goes with the source mode.
 */
import type {EditorView} from "@codemirror/view"
import {describe, it} from "vitest"
import {sourceModeKeys} from "../keys/source-mode-keys"
import {check} from "../testing"
import {continueListOnEnter} from "./enter"
import {dedentLine, indentListItems} from "./indent"

describe("Enter", () => {
  // A new number pushes on only the unbroken run behind it: after `9)` comes a new `10)`, the old
  // 10 and 11 become 11 and 12, and 20 stays. Where a marker grows from `9.` to `10.`, the item's
  // further lines need one blank more, 4 instead of 3, or they would fall out of it.
  it.each([
    ["splits an item", "- one|two", "- one\n- |two"],
    ["opens a new task", "- [x] done|", "- [x] done\n- [ ] |"],
    [
      "counts on, up to a break in the numbers",
      "9) a|\n10) b\n11) c\n20) d",
      "9) a\n10) |\n11) b\n12) c\n20) d",
    ],
    ["keeps text inside an item whose number grows", "8. a|\n9. b\n   - c", "8. a\n9. |\n10. b\n    - c"],
    ["repeats quote markers", "> 1. a|", "> 1. a\n> 2. |"],
    ["leaves the list from an empty item", "- a\n- |", "- a\n\n|"],
    ["separates the lists around an emptied item", "- a\n- |\n- b", "- a\n\n|\n\n- b"],
    ["moves an empty nested item out", "- a\n  - |", "- a\n- |"],
    ["puts a new item above a nested list", "1. a|\n   - b", "1. a\n2. |\n   - b"],
    ["puts a new item below further paragraphs", "- a|\n\n  more\n- b", "- a\n\n  more\n- |\n- b"],
    ["also from within the marks of its end", "- **a|**\n\n  more\n- b", "- **a**\n\n  more\n- |\n- b"],
    ["follows a later paragraph", "- a\n\n  more|", "- a\n\n  more\n- |"],
    ["follows one that ends bold", "- a\n\n  **more|**", "- a\n\n  **more**\n- |"],
    ["splits an item below its first line", "- a\n  b|c", "- a\n  b\n- |c"],
    ["follows an item of several lines", "- a  \n  b|\n- c", "- a  \n  b\n- |\n- c"],
    ["splits a later paragraph", "- a\n\n  b|c", "- a\n\n  b\n\n  |c"],
    ["makes an item of a further line", "- a  \n  |b", "- a\n- |b"],
    ["makes an item of a later paragraph", "1. a\n\n   |b\n2. c", "1. a\n\n2. |b\n3. c"],
    [
      "takes the rest along under a longer number",
      "9. a|b\n\n   c\n   - d",
      "9. a\n10. |b\n\n    c\n    - d",
    ],
    ["keeps both parts bold", "- a **b|c** d", "- a **b**\n- **|c** d"],
    ["keeps further paragraphs in the new item", "- a| b\n\n  c", "- a \n- |b\n\n  c"],
    [
      "continues a list above the last paragraph",
      "- a\n  1. b\n\n  more|",
      "- a\n  1. b\n\n  more\n\n  2. |",
    ],
    ["makes an item of its emptied line again", "1. a\n\n   |\n2. b", "1. a\n\n2. |\n3. b"],
    ["breaks the line inside the marker", "-| one", "-\n| one"],
    ["keeps both parts code", "- `a|b`", "- `a`\n- `|b`"],
    ["works behind inline code", "- `ab`|", "- `ab`\n- |"],
    ["leaves fenced code alone", "- ```\n  a|\n  ```", null],
    ["leaves a selection alone", "- |a|", null],
  ])("%s", (_name, before, after) => check(target => continueListOnEnter(target), before, after))

  // The visual mode puts an empty line on both sides of the caret for the same document; here
  // there is none below it.
  it("leaves a list in the source mode", () =>
    check(target => continueListOnEnter(target, false), "- a\n- |\n- b", "- a\n\n|\n- b", false))
})

describe("Tab", () => {
  // In the first row c moves to column 3, where b's text begins, and starts a list at 1, while d
  // drops from 4 to 3. Children keep their column: b moves to column 2, where c already stands, so
  // c shifts by 0. Four line breaks between selected items make them look like two lists, and the
  // key is used up without a change.
  it.each([
    ["nests an item and renumbers both lists", "1. a\n2. b\n3. c|\n4. d", "1. a\n2. b\n   1. c|\n3. d"],
    ["continues the list that is there", "1. a\n   1. b\n2. c|", "1. a\n   1. b\n   2. c|"],
    ["makes an item of the kind that is there", "1. a\n   - b\n2. c|\n3. d", "1. a\n   - b\n   - c|\n2. d"],
    ["or that its children are of", "1. a\n2. b|\n   - c", "1. a\n   - b|\n   - c"],
    ["leaves children at their column", "- a\n- b|\n  - c", "- a\n  - b|\n  - c"],
    ["moves several items", "- a\n- |b\n- c|", "- a\n  - |b\n  - c|"],
    ["counts from after quote markers", "> - a\n> - b|", "> - a\n>   - b|"],
    ["keeps a first item", "- |a", "- |a"],
    ["leaves an empty first item to others", "- |", null],
    ["leaves visibly separate lists alone", "- |a\n\n\n\n- b|", "- |a\n\n\n\n- b|"],
  ])("%s", (_name, before, after) => check(indentListItems(1), before, after))
})

it.each([
  ["indents code by blanks", "```yaml\na:\n|b: 1\n```", "```yaml\na:\n  |b: 1\n```"],
  ["writes a tab in text", "a|b", "a\t|b"],
])("Tab in the source mode %s", (_name, before, after) => {
  // The whole binding runs here, because neither result comes from the list command alone.
  const tab = sourceModeKeys.find(({key}) => key === "Tab")!
  check(target => tab.run!(target as EditorView), before, after, false)
})

describe("Shift-Tab", () => {
  // Items that stay behind keep their column and so end up inside the item that moved out,
  // counting from 1. A top-level item loses its marker instead, and empty lines are added only
  // where text borders on it. The code in the empty task moves from 4 blanks to 2, by the width of
  // `- ` without the box.
  it.each([
    ["moves an item out with its children", "1. a\n   1. b|\n      - c\n2. d", "1. a\n2. b|\n   - c\n3. d"],
    ["makes the next step of a bullet below one", "1. a\n   - b|\n2. c", "1. a\n2. b|\n3. c"],
    ["makes a task of an item below one", "- [x] a\n  - b|", "- [x] a\n- [ ] b|"],
    ["but not of an empty one below a bullet", "- a\n  - [ ] |\n- b", "- a\n- |\n- b"],
    ["keeps a paragraph apart from lists of other kinds", "1. a\n- b|\n2. c", "1. a\n\nb|\n\n2. c"],
    ["starts what stays behind at 1", "1. a\n   1. b|\n   2. c", "1. a\n2. b|\n   1. c"],
    ["makes a paragraph of a top-level item", "- a\n- b|\n- c", "- a\n\nb|\n\n- c"],
    ["uses the empty lines that are there", "- a\n\n- b|\n\n- c", "- a\n\nb|\n\n- c"],
    ["makes paragraphs of several items", "- |a\n- b|\n- c", "|a\n\nb|\n\n- c"],
    ["moves the items out that a selection begins behind", "- a\n  - b|\n  - c|", "- a\n- b|\n- c|"],
    ["leaves the list from an empty item", "- a\n- |", "- a\n\n|"],
    ["takes along what an empty task holds", "- [ ] |\n\n    ```\n    a\n    ```", "|\n\n  ```\n  a\n  ```"],
    ["deletes a tab behind the marker", "- \t|", "- |"],
    ["leaves plain text alone", "a|", null],
  ])("%s", (_name, before, after) => check(indentListItems(-1), before, after))

  it("takes indentation from a quoted line", () => {
    // Behind `> ` stand 3 blanks; an indent unit of 2 leaves 1.
    check(dedentLine, ">    a|", ">  a|")
    // With nothing left to remove, the key still counts as handled; outside a quote it is
    // declined.
    check(dedentLine, "> a|", "> a|")
    check(dedentLine, "  a|", null)
  })
})
