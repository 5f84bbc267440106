/*
 * Runs the deletion commands on short Markdown texts in which `|` marks the caret. `check` gets a
 * command, the text before and the text expected after; null stands where the command answers
 * false and leaves the key to others, while an expected text equal to the first means that the key
 * is taken and nothing changes. Groups that call a single rule say nothing about the order of the
 * rules; those that call `deleteStructure` also depend on that order and on the recounting of
 * lists it adds.
 */
import {EditorState, type StateCommand} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {composingField} from "../../syntax"
import {check, markedText, run, stateOf} from "../testing"
import {deleteStructure} from "."
import {codeBodyBackspace, codeBodyDelete, keepBlockEnds} from "./code-blocks"
import {joinBlocksCommand} from "./join-blocks"
import {joinLines} from "./lines"
import {deleteListIndentSpace, deleteListMarkerBackward, outdentItemBackward} from "./lists"
import {deleteTextMark} from "./marks"
import {deleteAtQuoteBoundary, exitEmptyQuoteLine, exitQuoteOnEnter, isAfterQuoteMarker} from "./quotes"
import {deleteLines} from "./whole-lines"
import {deleteWord} from "./within-line"

describe("joining blocks", () => {
  // With three blank lines between the paragraphs, two go and one stays, so the blocks are still
  // apart and only a second press joins them. The heading mark is declined here because
  // `deleteTextMark`, which comes earlier in the Backspace rules, takes it.
  it.each([
    ["paragraphs", "one\n\n|two", "one|two"],
    ["past an empty paragraph first", "one\n\n\n\n|two", "one\n\n|two"],
    ["in front of a blank, which stays", "- one\n\n  | two", "- one| two"],
    ["in front of a blank that begins an item", "- [ ] one\n- [ ] | two", "- [ ] one| two"],
    ["into a quote", "> one\n\n|two", "> one|two"],
    ["tasks", "- [ ] one\n- [x] |two", "- [ ] one|two"],
    ["into a list", "- one\n- two\n\n|three", "- one\n- two|three"],
    ["not into code, where the caret goes", "```\none\n```\n\n|two", "```\none|\n```\n\ntwo"],
    ["past a rule, which goes", "one\n\n---\n\n|two", "one\n\n|two"],
    ["not past a nested list", "- one\n  - two\n- |three", null],
    ["not into a heading mark", "one\n\n# |two", null],
    ["not a footnote's definition", "one\n\n|[^a]: two", null],
    ["not from the middle", "one\n\nt|wo", null],
  ])("Backspace: %s", (_name, before, after) => check(joinBlocksCommand(-1), before, after))

  // The block in front decides what the joined text is: `# one|two` stays a heading, `one|two` a
  // paragraph. Where a list loses its first item, `2. three` needs a blank line above it, since in
  // Markdown only a list that starts with 1 can interrupt a paragraph. `more` loses its three
  // blanks of indent along with the marker it belonged to.
  it.each([
    ["a paragraph into a heading", "# one|\n\ntwo", "# one|two"],
    ["a heading into a paragraph", "one|\n\n## two", "one|two"],
    ["the next item", "- one|\n- two", "- one|two"],
    ["a blank that begins the next text, which stays", "one|\n\n two", "one| two"],
    ["past an empty paragraph first", "one|\n\n\n\ntwo", "one|\n\ntwo"],
    ["the first item of a list", "one|\n\n1. two\n2. three", "one|two\n\n2. three"],
    [
      "the first item, whose rest stays apart from the others",
      "one|\n\n1. two\n\n   more\n2. three",
      "one|two\n\nmore\n\n2. three",
    ],
    ["a quote's first paragraph", "one|\n\n> two\n> more\n>\n> three", "one|two\nmore\n\n> three"],
    ["what follows a list", "- one\n  - two|\n\nthree", "- one\n  - two|three"],
    ["the next item of the list around", "- one\n  - two|\n- three", "- one\n  - two|three"],
    ["a rule below an empty item, whose marker stays", "- |\n\n---\n\none", "- |\n\none"],
    ["not code", "one|\n\n```\ntwo\n```", "one|\n\n```\ntwo\n```"],
    ["nothing below an empty task", "a\n- [ ] |", "a\n- [ ] |"],
    ["nothing around an empty task in an item", "9.     - [ ] |", "9.     - [ ] |"],
    ["nothing around an empty task", "- [ ] |", "- [ ] |"],
    ["the task below an empty one", "a\n- [ ] |\n- [ ] longer text", "a\n- [ ] |longer text"],
  ])("Delete: %s", (_name, before, after) => check(joinBlocksCommand(1), before, after))
})

describe("list markers", () => {
  // The first two rows are successive presses: the marker goes but two blanks keep the line inside
  // the item, then the line itself goes. The null row is the usual joining of two filled items,
  // which `joinBlocksCommand(-1)` does later in the rules.
  it.each([
    ["an empty item becomes a line of the one above", "- a\n- |", "- a\n\n  |"],
    ["and that line goes next", "- a\n\n  |", "- a|"],
    ["also below a line of blanks", "- a\n  \n  |\n- b", "- a|\n- b"],
    ["an empty first nested item joins its parent", "- a\n  - |", "- a\n\n  |"],
    ["text moves into an empty item above", "- \n- |a", "- |a"],
    ["surplus blanks go one by one", "-   |a", "-  |a"],
    ["a line break inside an item", "- a  \n  |b", "- a|b"],
    ["a gap between lists shrinks", "- a\n\n\n\n- |b", "- a\n\n- |b"],
    ["blanks in a gap are kept: the caret goes there", "- a\n\n \n \n- |b", "- a\n\n |\n \n- b"],
    ["text below text is left to others", "- a\n- |b", null],
  ])("%s", (_name, before, after) => check(deleteListMarkerBackward, before, after))

  // Called directly, the rule moves `b` out one level although its parent could take the text; in
  // the full order the joining of blocks comes first.
  it("go when nothing above can take the text", () => {
    check(outdentItemBackward, "- |a", "|a")
    check(outdentItemBackward, "- a\n  - |b", "- a\n- |b")
    check(outdentItemBackward, "- a|", null)
  })
})

describe("blanks", () => {
  // One press takes one blank, so four become three. The blank of `- ` is part of the marker and
  // is declined, as is indentation in code.
  it.each([
    ["in text", "a    |b", "a   |b"],
    ["behind an item's text", "- a  |", "- a |"],
    ["not a marker's own", "- |a", null],
    ["not in code", "```\n  |a\n```", null],
  ])("%s", (_name, before, after) => check(deleteListIndentSpace, before, after))
})

describe("quotes", () => {
  it("keep their markers", () => {
    // Only the answers are compared, and what is dispatched is dropped. A filled line answers true
    // right behind its marker, with or without a blank; an empty one answers false.
    const answer = (marked: string) => isAfterQuoteMarker({state: stateOf(marked), dispatch: () => {}})
    expect(["> |a", ">|a", "> |", "> a|b"].map(answer)).toEqual([true, true, false, false])
  })

  // Only the innermost marker goes, so `> > |` becomes `> |`. With more of the quote below,
  // leaving would split it in two, hence null.
  it.each([
    ["the only line", "> |", "|"],
    ["one level of two", "> > |", "> |"],
    ["not above more of the quote", "> a\n> \n> |\n> \n> b", null],
  ])("are left with Backspace: %s", (_name, before, after) => check(exitEmptyQuoteLine, before, after))

  // Both empty lines lose their markers, since otherwise the quote would end in an empty line.
  it("are left with Enter", () => {
    check(exitQuoteOnEnter, "> a\n> \n> |", "> a\n\n|")
    check(exitQuoteOnEnter, "> a|", null)
  })
})

it("leaves the head of an alert alone, and takes it once nothing is left below", () => {
  // Goes through all the rules, because `deleteLineBelowAlertHead` has to come before the rules
  // for emptied lines, quotes and blocks.
  const backspace: StateCommand = target => deleteStructure(target, -1, false)
  // With nothing below the head, the whole alert goes. With `a` further down only the empty lines
  // go, and with text behind the caret the key is taken without a change.
  check(backspace, "a\n\n> [!NOTE]\n> |\n\nb", "a\n\n|\n\nb")
  check(backspace, "> [!NOTE]\n> |\n>\n> a", "> [!NOTE]\n> |a")
  check(backspace, "> [!NOTE]\n>\n> |a", "> [!NOTE]\n>\n> |a")
  check(joinBlocksCommand(1), "a|\n\n> [!NOTE]\n> b", "a|\n\n> [!NOTE]\n> b")
})

describe("blank lines between blocks", () => {
  // The caret goes to the end of the text above while one blank line stays to keep the blocks
  // apart. Below code both blank lines go, as the closing fence already ends the block, and the
  // caret lands inside the code.
  it.each([
    ["one visible line", "one\n\n\n|\ntwo", "one|\n\ntwo"],
    ["keeping a paragraph out of a quote", "> one\n\n|\ntwo", "> one|\n\ntwo"],
    ["in a quote", "> one\n> \n> |\n> \n> two", "> one|\n> \n> two"],
    ["below code", "```\na\n```\n\n|\nb", "```\na|\n```\nb"],
    ["not a filled line", "one\n\ntwo|", null],
  ])("Backspace: %s", (_name, before, after) => check(deleteAtQuoteBoundary(-1), before, after))

  // Here the caret keeps its line and the text below comes up to it; an empty quote just loses its
  // marker.
  it.each([
    ["one visible line", "one\n\n|\n\ntwo", "one\n\n|two"],
    ["an empty quote", "> |\n\none", "|\n\none"],
  ])("Delete: %s", (_name, before, after) => check(deleteAtQuoteBoundary(1), before, after))
})

describe("line breaks within a paragraph", () => {
  // Of three blanks only the last two make the break, so one stays as text. Two backslashes are
  // one escaped backslash and no break, so both stay and only the line break goes. Lines without
  // any mark are joined too.
  it.each([
    ["two blanks", "one  \n|two", "one|two"],
    ["the last two of three blanks", "one   \n|two", "one |two"],
    ["a backslash", "one\\\n|two", "one|two"],
    ["in an item", "- one  \n  |two", "- one|two"],
    ["in front of a blank, which stays", "- one  \n  | two", "- one| two"],
    ["not the head of an alert", "> [!NOTE]\n> |a", "> [!NOTE]\n> |a"],
    ["not an escaped backslash", "one\\\\\n|two", "one\\\\|two"],
    ["none", "one\n|two", "one|two"],
    ["in a quote", "> one\n> |two", "> one|two"],
    ["not between paragraphs", "one  \n\n|two", null],
  ])("Backspace: %s", (_name, before, after) => check(joinLines(-1), before, after))

  it("Delete", () => {
    check(joinLines(1), "one|  \ntwo", "one|two")
    check(joinLines(1), "one  |\ntwo", "one|two")
    // The closing and the opening backtick meet at the join and go, which leaves one code span
    // instead of two.
    check(joinLines(1), "`one`|\n`two`", "`one|two`")
  })
})

it("leads from a fence into its code", () => {
  // The caret is at 5 and the letter before it at 4, within the closing `$$` that begins at 3, so
  // the caret moves to 3, the end of the formula.
  check(keepBlockEnds(-1), "$$a$$|\n\nb", "$$a|$$\n\nb")
  check(keepBlockEnds(1), "|```\na\n```", "```\n|a\n```")
  // The letter at 8 is the line break before the closing line, which must stay. There is no place
  // further on to lead to, so the key is taken and nothing moves.
  check(keepBlockEnds(1), "---\na: b|\n---\n\nc", "---\na: b|\n---\n\nc")
  check(keepBlockEnds(-1), "```\na|\n```", null)
})

describe("Backspace in a code block", () => {
  // An empty block goes with its fences. In front of `a` on the first line the key is taken
  // without a change. In the row with a bare line, that line lacks the two blanks of the item, so
  // it is removed whole and `b` keeps its own indent.
  it.each([
    ["removes an empty block", "a\n\n```js\n|\n```", "a\n\n|"],
    ["removes an empty first line", "```js\n|\na\n```", "```js\n|a\n```"],
    ["keeps the fence above text", "```js\n|a\n```", "```js\n|a\n```"],
    ["joins quoted lines without their markers", "> ```\n> a\n> |b\n> ```", "> ```\n> a|b\n> ```"],
    ["joins a line with a bare one", "- ```\n  a\n\n  |b\n  ```", "- ```\n  a\n  |b\n  ```"],
    ["is ordinary elsewhere", "```\na|b\n```", null],
  ])("%s", (_name, before, after) => check(codeBodyBackspace, before, after))
})

// At the end of the code the key is taken as long as a closing fence exists. The quoted row
// removes the line break and the `> ` behind it, offsets 9 to 12. Without a prefix the rule
// declines.
describe("Delete in a code block", () => {
  it.each([
    ["keeps the closing fence", "```js\na|\n```", "```js\na|\n```"],
    ["joins quoted lines without their markers", "> ```\n> a|\n> b\n> ```", "> ```\n> a|b\n> ```"],
    ["is ordinary elsewhere", "```\na|\nb\n```", null],
  ])("%s", (_name, before, after) => check(codeBodyDelete, before, after))
})

// Bold meets bold and becomes one run, whereas bold and italics stay apart with the caret between
// them. `as const` keeps the directions as -1 and 1, which `deleteStructure` requires, instead of
// number.
it.each([
  ["items that Enter has parted", -1, "- **a**\n- **|b** c", "- **a|b** c"],
  ["paragraphs", 1, "**a|**\n\n*b*", "**a**|*b*"],
  ["a link and what is above it", -1, "a\n\n[|b](c)", "a|[b](c)"],
  ["no text in the same block", -1, "a **|b**", null],
] as const)("joins from within marks: %s", (_name, direction, before, after) =>
  check(target => deleteStructure(target, direction, false), before, after),
)

// A list right below text must start with 1, or Markdown reads its first line as more of that
// text. In the last row a blank line stays between them, so 5 and 6 are kept.
it.each([
  ["1. a\n   1. |\n   2. b\n   3. c\n2. d", "1. a\n\n   |\n   1. b\n   2. c\n2. d"],
  ["1. a\n\n   |\n   2. b\n2. d", "1. a|\n   1. b\n2. d"],
  ["a\n\n|\n\n5. b\n6. c", "a|\n\n5. b\n6. c"],
])("lets a list that comes right below an item's text count from 1: %j", (before, after) =>
  check(target => deleteStructure(target, -1, false), before, after),
)

it("does nothing in a read-only document, or while an input method composes", () => {
  const state = stateOf("one\n\n|two")
  for (const lock of [EditorState.readOnly.of(true), composingField.init(() => true)]) {
    // The test fails if the command dispatches anything, not only if it answers true.
    const locked = {state: stateOf("one\n\n|two", lock), dispatch: () => expect.unreachable()}
    expect(joinBlocksCommand(-1)(locked)).toBe(false)
  }
  // The same text without a lock is joined, so the refusals above come from the locks.
  expect(markedText(run(joinBlocksCommand(-1), state)!)).toBe("one|two")
})

describe("Backspace behind a mark that shows", () => {
  // A quoted heading gets a `>` line above, as `b` would otherwise continue the paragraph `a`.
  it.each([
    ["takes a heading's as a whole", "a\n\n## |b", "a\n\n|b"],
    ["also without text", "a\n\n## |", "a\n\n|"],
    ["sets a quoted one apart in its quote", "> a\n> # |b", "> a\n>\n> |b"],
    ["leaves a paragraph of its own", "a\n# |\nb", "a\n\n|\n\nb"],
    ["takes a footnote's label", "a[^1]\n\n[^1]: |b", "a[^1]\n\n|b"],
    ["also without text in a quote", "> [^1]: |", "> |"],
    ["is ordinary in code", "```\n# |\n```", null],
    ["and where no blank follows", "##|", null],
  ])("%s", (_name, before, after) => check(deleteTextMark, before, after))
})

describe("words", () => {
  // A picture or footnote number goes as one piece even from within, but inside a formula only the
  // next sign goes. Chinese text has no blanks to stop at, so just the last word, 程序, is taken.
  it.each([
    [-1, "a picture by itself", "see ![p](u) |too", "see |too"],
    [1, "a picture from within its text", "see ![p|](u) too", "see | too"],
    [1, "or its signs", "see !|[](u) too", "see | too"],
    [-1, "a footnote's number", "note[^1] |more", "note|more"],
    [-1, "over marks", "one **two** |three", "one |three"],
    [1, "a formula behind a blank", "| $x^2$ too", " | too"],
    [-1, "an address in its brackets", "a <https://b.c>|", "a |"],
    [-1, "marks that are text", "##|", "|"],
    [1, "within a formula", "a $x |+ y$ b", "a $x | y$ b"],
    [-1, "of a language without blanks", "今天我们用Python编写程序|", "今天我们用Python编写|"],
    [1, "up to its punctuation", "数列的| **极限**，收敛", "数列的|，收敛"],
  ] as const)("%i: %s", (direction, _name, before, after) => check(deleteWord(direction), before, after))
})

it("puts what an item holds in its place when its line goes", () => {
  check(deleteLines, "- a\n- b|\n  - c\n- d", "- a\n- |c\n- d")
  check(deleteLines, "1. a\n2. b|\n\n   c\n3. d", "1. a\n2. |c\n3. d")
  // The nested items move up one level and take the numbers of the list around them, so `d`
  // becomes 2 and `e` goes from 2 to 3.
  check(deleteLines, "1. a|\n   - b\n     - c\n   - d\n2. e", "1. |b\n   - c\n2. d\n3. e")
})

// A rule has no text for the caret, so it goes up to the end of `a`.
it("deletes an item's line with its mark above what takes no caret", () =>
  check(deleteLines, "- a\n- b|\n\n---", "- a|\n\n---"))

it("deletes a footnote's line with its label", () => check(deleteLines, "[^1]: a|\n[^2]: b", "[^2]: |b"))

// All line breaks stay, so the caret does not jump to `a` or `c`.
it("leaves the caret on the line whose text has gone", () =>
  check(deleteWord(-1), "a\n\n\nb|\n\n- c", "a\n\n\n|\n\n- c"))
