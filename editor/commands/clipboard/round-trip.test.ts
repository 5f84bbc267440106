import type {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {inputFilters} from "../filters"
import {markedText, parsed, stateOf} from "../testing"
import {copySelection, cutCopied} from "./copy"
import {pasteClip} from "./pasting/clip"
import {dropSelection} from "./text-drags"

const paste = (state: EditorState, copied: ReturnType<typeof copySelection>) =>
  parsed(state.update(pasteClip(state, {...copied, isRich: true, copied}), {userEvent: "input.paste"}).state)

/** Copies from one text and pastes into another. */
function move(from: string, to: string) {
  const copied = copySelection(stateOf(from, inputFilters))
  return markedText(paste(stateOf(to, inputFilters), copied))
}

describe("what was copied", () => {
  it.each([
    ["formatting in the middle of other text", "a **b|c** d|", "x|y", "x**c** d|y"],
    ["plain words take the formatting around them", "a |b| c", "**x|y**", "**xb|y**"],
    ["an item between others", "- a\n- |b\n|- c", "- x\n- |y", "- x\n- b|\n- y"],
    ["an item behind another one", "- a\n- |b\n|- c", "- x|\n- y", "- x\n- b|\n- y"],
    ["an item in front of a heading's mark", "- a\n- |b\n|- c", "x\n\n|# y", "x\n\n- b|\n\n# y"],
    ["an item into a paragraph", "- a\n- |b\n|- c", "x|y", "x\n\n- b|\n\ny"],
    ["a paragraph between others", "a\n\n|b\n\n|c", "x\n\n|y", "x\n\nb|\n\ny"],
    ["parts of two paragraphs", "a|b\n\nc|d", "x|y", "xb\n\nc|y"],
    ["a part of an alert", "a\n|\n> [!note]\n> b c| d", "x|y", "xb c|y"],
    ["text behind a footnote's beginning", "a|b\n\nc|d", "x[^1]\n\n[^1]: y|z", "x[^1]\n\n[^1]: yb\n\nc|z"],
    ["parts of two items", "- a|b\n- c|d", "1. x|y\n2. z", "1. xb\n- c|y\n1. z"],
    ["items from further in", "- a\n  - |b\n- c|", "x|y", "x\n\n- b\n- c|\n\ny"],
    ["a number below text", "1. a|\n2. b|", "- x|y", "- x\n2. b|\n- y"],
    ["lines of text", "a|b\\\nc| d", "- **x|y**\n- z", "- **xb\\\n  c|y**\n- z"],
    ["lines of text into a heading", "a|b\\\nc| d", "# x|y", "# xb c|y"],
    ["a paragraph's end into formatted text", "a|\n\n|b", "x *y|z*", "x *y*\n\n*|z*"],
    ["paragraphs into two formats", "|a\n\nb|", "**==x|y==**", "**==x==**a\n\nb|==**y**=="],
    ["bold italics into highlighted bold text", "|***b***|", "**a ==x|y==**", "**a ==x==**_**b|**_**==y==**"],
    ["a word in front of two formats", "|a| b", "x |*~~y~~*", "x *~~a|y~~*"],
    ["items behind a blank in formatted text", "- a|b\n- c|", "- **x *|y***", "- **x**b\n- c|***y***"],
    ["numbers right below text", "a\n\n3. |b\n4. c\n|\nd", "- x\n  - |y", "- x\n\n  3. b\n  4. c|\n  - y"],
    ["a heading to a task", "a\n\n|# b\n\n|c", "- x\n- [ ] |y", "- x\n- # b|\n- [ ] y"],
    ["two paragraphs into a task", "a\n\n|b\n\nc|", "- [x] |x", "- [x] b\n\n  c|x"],
    ["code with its fences", "a|b\n\n```js\nc|d\n```", "x|y", "xb\n\n```js\nc|\n```\n\ny"],
    [
      "an item behind one with others in it",
      "- a\n- |Bank\n|- b",
      "- Shop|\n  - eggs",
      "- Shop\n  - Bank|\n  - eggs",
    ],
    ["items into a later paragraph of one", "- a|b\n- c|d", "- x\n\n  y|z\n- w", "- x\n\n  yb\n  - c|z\n- w"],
    [
      "later numbers into such a paragraph",
      "1. a\n2. b|c\n3. d|",
      "- x\n\n  y|z\n- w",
      "- x\n\n  yc\n  1. d|z\n- w",
    ],
    ["the end of a paragraph above an item", "a|b\n\n|c", "- [x] |x\n- y", "- [ ] b|\n- [x] x\n- y"],
    ["an alert with its label", "> [!note]\n> |a\n\nb|", "x\n\n|", "x\n\n> [!note]\n> a\n\nb|"],
    ["a heading's text as a heading into an empty line", "# |a|\n\nb", "x\n\n|", "x\n\n# a|"],
    ["numbers below such a paragraph", "3. |a\n4. b|", "- x|\n  - y", "- x\n\n  3. a\n  4. b|\n  - y"],
    ["a quote as one into an empty line", "> |a\n>\n> b|\n\nc", "x\n\n|", "x\n\n> a\n>\n> b|"],
    ["a quote to a paragraph", "> |a\n>\n> b|", "x|", "x\n\n> a\n>\n> b|"],
    ["a quote's only text as one into an empty line", "> |a\n> *b*|", "x\n\n|", "x\n\n> a\n> *b*|"],
    ["a quote's only text into a sentence", "> |a\n> b|\n\nc", "x |y", "x a\nb|y"],
    ["a quote that ends in code", "> |a\n>\n> ```\n> b|\n> ```", "x\n\n|", "x\n\n> a\n>\n> ```\n> b|\n> ```"],
    ["quoted items into an item", "> - |a\n> - b|\n\nc", "- x\n- |", "- x\n- > - a\n  > - b|"],
    ["a part of a quote as text", "> |a\n>\n> b|\n>\n> c", "x\n\n|", "x\n\na\n\nb|"],
    ["a quote within another", "> a\n>\n> > |b\n> >\n> > c|", "x\n\n|", "x\n\n> b\n>\n> c|"],
    ["an item's text into a sentence", "- |eggs|\n- ham", "I like | a lot", "I like eggs| a lot"],
    ["a task's text into another item", "- [ ] |eggs|\n- ham", "- fresh ham, |", "- fresh ham, eggs|"],
    ["an item's lines into a heading", "1. |a\\\n   b|\n2. c", "# x |y", "# x a b|y"],
    ["an item's text into code", "- |eggs|\n- ham", "a `b|`", "a `beggs|`"],
    ["an item's text into an empty heading", "- |eggs|\n- ham", "# |", "# eggs|"],
    ["an item's text as an item into an empty line", "- |eggs|\n- ham", "a\n\n|", "a\n\n- eggs|"],
    [
      "items with the numbers and signs of their place",
      "3. |a\n4. b|",
      "1) x|\n2) y",
      "1) x\n2) a\n3) b|\n4) y",
    ],
    [
      "a numbered item whose end joins the text",
      "1. a\n2. |b\n\n   c|d",
      "1. |x\n2. y",
      "1. b\n\n   c|x\n2. y",
    ],
    [
      "code from the end of its first line on",
      "- ```js|\n    a\n  ```\n- b|c",
      "x|",
      "x\n\n- ```js\n    a\n  ```\n- b|",
    ],
    [
      "an item to the middle of bold text in its second line",
      "- |a\\\n  **b|c**",
      "x\n\n|",
      "x\n\n- a\\\n  **b**|",
    ],
    ["items as tasks", "- |a\n- b|", "- [x] x|y", "- [x] x\n- [ ] a\n- [ ] b|\n- [ ] y"],
    ["a paragraph's end in front of a formula on its line", "a|b\n\n|c", "x\\\n$|y$", "x\\\nb|\n\n$y$"],
    ["a rule into an empty item", "a\n\n|---\n\n|b", "- x\n- |", "- x\n- ___|"],
    ["the blank in front of an item's words", "- a| b\n- c|", "x|", "x b\n\n- c|"],
    ["lines of code", "```py\na\n|# b\nc|\n```", "x\n\n|", "x\n\n```py\n# b\nc|\n```"],
    ["a word of code", "```py\na |__b__|\n```", "x | y", "x `__b__|` y"],
    ["code into other code", "```py\na |b|\n```", "```js\nx|\n```", "```js\nxb|\n```"],
    ["in code as it stands", "a **b|c**|", "```\nx|\n```", "```\nxc|\n```"],
  ])("%s", (_name, from, to, after) => expect(move(from, to)).toBe(after))
})

describe("a line that is copied without a selection", () => {
  it.each([
    ["above the one with the caret", "- a|b\n- c", "x\n\n- d|e", "x\n\n- ab|\n- de"],
    ["above text with code in it", "a|b\n\nc", "x `y|z`", "ab|\n\nx `yz`"],
    ["as an item beside others", "a|b", "1. x\n2. y|z\n3. w", "1. x\n2. ab|\n3. yz\n4. w"],
    ["as an item of the kind that is there", "- [x] a|b\n- c", "1. x\n2. y|z", "1. x\n2. [x] ab|\n3. yz"],
    ["as an item with its mark", "# a|b", "- x\n- [ ] y|z", "- x\n- # ab|\n- [ ] yz"],
    ["as a line of code", "```\na|b\n```", "```\nx\ny|z\n```", "```\nx\nab\n|yz\n```"],
    ["as one of several lines", "a|b\\\nc", "x\\\ny|z", "x\\\nab|\\\nyz"],
    ["as text into an empty heading", "a|b", "x\n\n# |", "x\n\n# ab|"],
    ["as text into one in an item", "- [ ] a|b\n- c", "- # |\n- x", "- # ab|\n- x"],
    ["as text into an empty footnote", "a|b", "x[^1]\n\n[^1]: |", "x[^1]\n\n[^1]: ab|"],
    ["without its own mark into such a heading", "# a|b", "### |\n\nx", "### ab|\n\nx"],
    ["as words of code into such a heading", "```\na|b\n```", "# |", "# `ab|`"],
    ["above a heading without its break", "a\\\nb|\\\nc", "# x|y", "b|\n\n# xy"],
    ["below the head of an alert", "a|b\n\nc", "> [!note]\n> x|y", "> [!note]\n> ab|\n>\n> xy"],
    ["below one with words", "a|b", "> [!note] x|y\n> z", "> [!note] xy\n> ab|\n>\n> z"],
    ["below one without text", "a|b", "> [!note] x|y\n\nz", "> [!note] xy\n>\n> ab|\n\nz"],
  ])("goes %s", (_name, from, to, after) => expect(move(from, to)).toBe(after))

  it.each([
    ["- a\n- b|c\n- d", "- a\n- |d", "- a\n- bc|\n- d"],
    ["- a\n- b|c", "- a|", "- a\n- bc|"],
    ["1. a\n2. b|c\n", "1. a|\n", "1. a\n2. bc|\n"],
    ["- [ ] a\n\n- [ ] b|c\n\n", "- [ ] a|\n\n", "- [ ] a\n\n- [ ] bc|\n\n"],
    ["a\n\n# b|c\n", "a|\n", "a\n\n# bc|\n"],
    ["- b|c\n", "|", "- bc|\n"],
    ["a\\\nb|c\n\nd", "a|\n\nd", "a\\\nbc|\n\nd"],
    ["```\n|a\n```\n|```\nb\n```", "```\n|b\n```", "```\na|\n```\n```\nb\n```"],
    ["a ![|](b) c| d", "a | d", "a ![](b) c| d"],
    ["> - a\n>   > b\n>   > c|", "> - a\n>   > b|", "> - a\n>   > b\n>   > c|"],
  ])("comes back when it was cut: %s", (before, cut, back) => {
    const state = stateOf(before, inputFilters)
    const copied = copySelection(state)
    const without = parsed(cutCopied(state).state)
    expect(markedText(without)).toBe(cut)
    expect(markedText(paste(without, copied))).toBe(back)
  })
})

it.each([
  ["a whole quote", "a\n\n> |b\n>\n> c|\n\nd", "a\n\n|d", "a\n\n> b\n>\n> c|\n\nd"],
  ["whole items", "- a\n- |b\n  - c|\n- d", "- a\n- |d", "- a\n- b\n  - c|\n- d"],
  [
    "an item that ends in code",
    "- a\n- |b\n\n  ```\n  c|\n  ```\n- d",
    "- a\n- |d",
    "- a\n- b\n\n  ```\n  c|\n  ```\n- d",
  ],
])("is cut with the marks of %s", (_name, before, cut, back) => {
  const state = stateOf(before, inputFilters)
  const copied = copySelection(state)
  const without = parsed(cutCopied(state).state)
  expect(markedText(without)).toBe(cut)
  expect(markedText(paste(without, copied))).toBe(back)
})

it("is cut without the rows above an empty one that it begins with", () => {
  const [table, rest] = ["| a | b |\n| --- | --- |\n| c | d |\n", "|  |  |\n\n- e"]
  const selection = {anchor: table.length, head: table.length + rest.length}
  // The marks of a caret would be bars.
  const state = parsed(stateOf("|").update({changes: {from: 0, insert: table + rest}, selection}).state)
  copySelection(state)
  expect(cutCopied(state).newDoc.toString()).toContain(table)
})

describe("what other programs get", () => {
  it.each([
    ["whole marks", "a **b|c** d [e|](u)", "**c** d [e](u)"],
    ["words of one formatting without marks", "a **b|c d|**", "c d"],
    ["words as they show", "a |C:\\\\b 2\\*3| `c`", "C:\\b 2*3"],
    ["code as it stands", "a `|C:\\\\b| c`", "C:\\\\b"],
    ["all of a text as it is written", "|2\\*3|", "2\\*3"],
    ["a block without the sign of the next one", "a\n\n|b\n\n|# c", "b\n\n"],
    ["the blank in front of a word", "- a| b|", " b"],
  ])("is %s", (_name, from, plain) => expect(copySelection(stateOf(from, inputFilters)).plain).toBe(plain))
})

it.each([
  ["a bold word", "a ‸**b**‸ c↓d", "a  c**b|**d"],
  ["the text of one, without leaving its marks", "a **‸b‸** c↓d", "a  c**b|**d"],
  ["an item below its list", "- a\n- ‸b\n‸- c\n\nd↓", "- a\n- c\n\nd\n\n- b|"],
  ["items with their marks", "- ‸a\n- b‸\n- c\n\nd↓", "- c\n\nd\n\n- a\n- b|"],
  ["words up into another item", "- ↓a\n- b‸ c‸", "- c|a\n- b"],
  ["code into its block", "```\n‸a‸\nb↓\n```", "```\n\nba|\n```"],
  ["a part of bold text out of a cell", "↓a\n\n- | **b‸c‸** |\n  | - |", "**c|**a\n\n- | **b** |\n  | - |"],
  ["text into code", "a ‸b‸\n\n```\nc↓\n```", "a \n\n```\ncb|\n```"],
  ["bold text into code", "a ‸**b**‸ `c↓d`", "a  `cb|d`"],
  ["text above a formula", "a ‸b‸\n\n> ↓$$\n> c\n> $$", "a \n\n> b|\n>\n> $$\n> c\n> $$"],
  ["text below a rule", "a ‸b‸\n\n---↓\nc", "a \n\n---\n\nb|\n\nc"],
  ["lines into a table's cell", "‸a\\\nb‸c\n\n| d↓ |\n| - |", "c\n\n| da b| |\n| - |"],
])("drags %s", (_name, marked, after) => {
  const text = marked.replace("↓", "")
  const ends = [...marked.replace("↓", "").matchAll(/‸/g)].map(({index}, count) => index - count)
  const drop = marked.replaceAll("‸", "").indexOf("↓")
  const state = parsed(
    stateOf("", inputFilters).update({
      changes: {from: 0, insert: text.replaceAll("‸", "")},
      selection: {anchor: ends[0]!, head: ends[1]!},
      filter: false,
    }).state,
  )
  expect(markedText(parsed(state.update(dropSelection(state, drop, false)).state))).toBe(after)
})

it("takes nothing of the line behind whose text a selection of items begins", () => {
  const state = stateOf("- a\n\n  ```\n  b|\n  ```\n- c|", inputFilters)
  copySelection(state)
  expect(cutCopied(state).newDoc.toString()).toBe("- a\n\n  ```\n  b\n  ```\n- ")
})
