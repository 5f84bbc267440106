import type {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {inputFilters} from "../filters"
import {markedText, parsed, stateOf} from "../testing"
import {copySelection} from "./copy"
import {pasteCopied} from "./paste-slice"
import {dropSelection} from "./text-drags"

const paste = (state: EditorState, {plain, markdown = ""}: ReturnType<typeof copySelection>) =>
  parsed(state.update(pasteCopied(state, plain, markdown) ?? {}, {userEvent: "input.paste"}).state)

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
    ["parts of two items", "- a|b\n- c|d", "1. x|y\n2. z", "1. xb\n- c|y\n1. z"],
    ["items from further in", "- a\n  - |b\n- c|", "x|y", "x\n\n- b\n- c|y"],
    ["numbers below text", "1. a|\n2. b|", "- x|y", "- x\n2. b|y"],
    ["lines of text", "a|b\\\nc| d", "- **x|y**\n- z", "- **xb\\\n  c|y**\n- z"],
    ["lines of text into a heading", "a|b\\\nc| d", "# x|y", "# xb c|y"],
    ["a paragraph's end into formatted text", "a|\n\n|b", "x *y|z*", "x *y*\n\n*|z*"],
    ["items behind a blank in formatted text", "- a|b\n- c|", "- **x *|y***", "- **x**b\n- c|***y***"],
    ["numbers right below text", "a\n\n3. |b\n4. c\n|\nd", "- x\n  - |y", "- x\n\n  3. b\n  4. c|\n  - y"],
    ["a heading to a task", "a\n\n|# b\n\n|c", "- x\n- [ ] |y", "- x\n- # b|\n- [ ] y"],
    ["two paragraphs into a task", "a\n\n|b\n\nc|", "- [x] |x", "- [x] b\n\n  c|x"],
    ["code with its fences", "a|b\n\n```js\nc|d\n```", "x|y", "xb\n\n```js\nc\n```|\n\ny"],
    ["in code as it stands", "a **b|c**|", "```\nx|\n```", "```\nx|\n```"],
  ])("%s", (_name, from, to, after) => expect(move(from, to)).toBe(after))
})

it.each([
  ["a bold word", "a ‸**b**‸ c↓d", "a  c**b|**d"],
  ["the text of one, without leaving its marks", "a **‸b‸** c↓d", "a  c**b|**d"],
  ["an item below its list", "- a\n- ‸b\n‸- c\n\nd↓", "- a\n- c\n\nd\n\n- b|"],
  ["words up into another item", "- ↓a\n- b‸ c‸", "- c|a\n- b"],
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
