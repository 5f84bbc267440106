/*
 * Checks the commands for fenced blocks on short marked texts, in which "|" stands for the caret
 * before and after. Cases that expect null are those where the command declines and returns false.
 * The helpers for closing and lengthening fences are called directly, and their changes are
 * applied to a state to compare the resulting text.
 */
import {describe, expect, it} from "vitest"
import {codeContextAt, enclosing} from "../../syntax"
import {indentCodeOrInsertTab} from "../keys/indenting"
import {check, markedText, parsed, stateOf} from "../testing"
import {autoCloseFence, leaveByTypedFence, unclosedFenceInsertion} from "./closing"
import {extendFencesOnEdit} from "./extend"
import {codeBlockEnter, runInCodeBlock} from "./run-in-code"
import {codeBlockSource} from "./source"

describe("closing the fence on the caret's line", () => {
  it.each([
    ["code", "```js|", "```js\n|\n```"],
    ["in a list", "- ~~~~|", "- ~~~~\n  |\n  ~~~~"],
    ["in a quote", "> ```|", "> ```\n> |\n> ```"],
    ["math", "$$|", "$$\n|$$"],
    ["not with attributes", "```js title|", null],
    ["not when it is closed", "```js|\n```", null],
    ["not from within the line", "```|js", null],
  ])("%s", (_name, before, after) => check(target => autoCloseFence(target), before, after))
})

it("closes what was left open", () => {
  const close = (text: string) => {
    const state = stateOf(`${text}|`)
    const insertion = unclosedFenceInsertion(state, enclosing(state, text.length, -1, "FencedCode")!)
    return insertion && state.update({changes: insertion}).newDoc.toString()
  }
  expect(close("~~~~js\ncode")).toBe("~~~~js\ncode\n~~~~")
  // A fence without any line below it also gets an empty body line, each new line repeating the
  // quote marker.
  expect(close("> ```")).toBe("> ```\n> \n> ```")
  expect(close("$$\nx")).toBeUndefined()
})

it("lengthens the fences of a block that gets a line like them", () => {
  // The filter hands back the transaction itself when no fence must grow, and an array of specs
  // when one must, so undefined here means that nothing was lengthened.
  const type = (marked: string, insert: string) => {
    const state = stateOf(marked, [])
    const transaction = state.update(state.replaceSelection(insert), {userEvent: "input.type"})
    const result = extendFencesOnEdit(transaction)
    return Array.isArray(result) ? markedText(state.update(...result).state) : undefined
  }
  // The third backtick makes a run as long as the fence, so both fences grow to 3 + 1 = 4.
  expect(type("```js\n``|\n```", "`")).toBe("````js\n```|\n````")
  expect(type("> ```\n> |\n> ```", "`````")).toBe("> ``````\n> `````|\n> ``````")
  expect(type("```js\n|\n```", "~~~")).toBeUndefined()
  // The edit reaches the line of the closing fence, but that line isn't part of the body and must
  // not count.
  expect(type("```js\n|```", "a\n")).toBeUndefined()
  expect(type("``|", "`")).toBeUndefined()
})

describe("Enter in code", () => {
  it.each([
    ["keeps the indentation", "```\n  a|\n```", "```\n  a\n  |\n```"],
    ["repeats quote markers", "> ```\n>   a|\n> ```", "> ```\n>   a\n>   |\n> ```"],
    ["keeps the code inside its item", "- ```\n  a|b\n  ```", "- ```\n  a\n  |b\n  ```"],
  ])("%s", (_name, before, after) =>
    check(target => codeBlockEnter(target, codeContextAt(target.state)!), before, after),
  )
})

// A typed line matches when the opening fence is equally long or one character longer, as it is
// after being lengthened. In the first case four backticks shrink back to three, and the typed
// line goes.
describe("Enter behind a closing fence that was typed", () => {
  it.each([
    ["leaves the block", "````js\na\n```|\n````", "```js\na\n```\n\n|"],
    ["also where it is indented as code", "> ~~~\n> a\n>     ~~~|\n> ~~~", "> ~~~\n> a\n> ~~~\n>\n> |"],
    ["not where it closes a fence in the code", "````js\n```\na\n```|\n````", null],
    ["not without code", "````js\n```|\n````", null],
    ["not in code that shows Markdown", "````md\na\n```|\n````", null],
    ["not above more code", "````js\na\n```|\nb\n````", null],
  ])("%s", (_name, before, after) =>
    check(target => leaveByTypedFence(target, codeContextAt(target.state)!), before, after),
  )
})

it.each([
  ["the line in front of its text", "```\na:\n    b\n|c\n```", "```\na:\n    b\n    |c\n```"],
  ["by tabs where the code has them", "> ```\n> \ta\n> |\n> ```", "> ```\n> \ta\n> \t|\n> ```"],
  ["nothing behind text", "```\na|b\n```", "```\na\t|b\n```"],
])("Tab indents %s", (_name, before, after) =>
  check(
    target => runInCodeBlock(target, codeContextAt(target.state)!, indentCodeOrInsertTab, true),
    before,
    after,
  ),
)

it("copies a block as it would stand on its own", () => {
  const source = (marked: string) => {
    const state = parsed(stateOf(marked))
    return codeBlockSource(state, codeContextAt(state)!)
  }
  expect(source("> ```js title\n> a|\n>\n> ```")).toBe("```js title\na\n\n```")
  // A block in a math language is copied with dollar fences, whatever its own were.
  expect(source("```latex\nx|\n```")).toBe("$$\nx\n$$")
  expect(source("a `b|` c")).toBe("`b`")
})
