/*
 * Runs the commands behind Enter, Shift-Enter and Tab on short Markdown texts and compares text
 * and caret afterwards. In the tables of cases a bar marks the caret, before and after the key.
 * Where null is expected, the command declines the key and leaves it to another one.
 */
import type {EditorView} from "@codemirror/view"
import {describe, expect, it} from "vitest"
import {check, parsed, run, stateOf} from "../testing"
import {visualEnter, visualShiftEnter} from "./enter"
import {indentItemsOrInsertTab} from "./indenting"

describe("Enter", () => {
  // Order in the command decides several of these. Behind a last HTML tag the item's prefix of two
  // blanks gives "\n" and "\n  ", the blank line being trimmed; with "</p>" still behind the caret
  // only "\n  " goes in.
  it.each([
    ["begins a paragraph", "one|two", "one\n\n|two"],
    ["in a quote too", "> one|", "> one\n> \n> |"],
    ["in a quote inside an item", "> - > one|", "> - > one\n>   > \n>   > |"],
    ["behind a line broken before", "one  \ntwo|", "one  \ntwo\n\n|"],
    ["keeps both parts formatted", "a **b *c| d*** e", "a **b *c***\n\n ***|d*** e"],
    ["leaves the format behind a blank typed last", "a **b |** c", "a **b** \n\n| c"],
    ["keeps a link that ends at the break above", "a [b\\\n|](c) d", "a [b](c)\n\n| d"],
    ["takes brackets without an address for text", "a [b| c] d", "a [b\n\n| c] d"],
    ["leaves a link to a note whole", "a [[b|c]] d", "a [[bc]]\n\n| d"],
    ["takes the break in front of a format", "a\\\n**|b** c", "a\n\n|**b** c"],
    ["leaves a picture whole", "a ![b|](c) d", "a ![b](c)\n\n| d"],
    ["breaks outside of marks", "a **b|** c", "a **b**\n\n| c"],
    ["moves a heading down", "# |Title", "\n\n# |Title"],
    ["takes it also in a format that goes on", "> **a\\\n> |b c**", "> **a**\n> \n> **|b c**"],
    ["takes the place of a line break", "one  \n|two", "one\n\n|two"],
    ["keeps a heading's rest out of the text below", "# one|two\nthree", "# one\n\n|two\n\nthree"],
    ["keeps a footnote's rest out of the one below", "[^1]: a|b\n[^2]: c", "[^1]: a\n\n|b\n\n[^2]: c"],
    ["makes a paragraph of a heading without text", "a\n\n# |\n\nb", "a\n\n|\n\nb"],
    ["which stays in its quote", "> a\n> # |", "> a\n>\n> |"],
    ["ends a heading", "# Title|", "# Title\n\n|"],
    ["leaves a quote", "> a\n> \n> |", "> a\n\n|"],
    ["closes a fence", "```js|", "```js\n|\n```"],
    [
      "leads out of HTML behind its last tag",
      "<div>\n<p>a</p>\n</div>|\n\nb",
      "<div>\n<p>a</p>\n</div>\n\n|\n\nb",
    ],
    ["also when that stands alone, in an item", "- a\n\n  </details>|", "- a\n\n  </details>\n\n  |"],
    ["and behind an element without content", "<hr>|", "<hr>\n\n|"],
    ["makes a line of HTML in an item", "- <p>|</p>", "- <p>\n  |</p>"],
    ["leaves items with a line of it to lists", "- <p>a</p>|", null],
    ["but not out of an element that goes on", "<div>\n<p>a</p>|", null],
    ["leaves items to lists", "- a|", null],
  ])("%s", (_name, before, after) => check(visualEnter, before, after))

  it("leaves the rows of a table whole that shows as it is written", () => {
    // Bars are table text here and can't mark the caret, so the text goes in by a change and the
    // caret is given as an offset.
    const table = "> a ¦ b\n> --- ¦ ---\n> c ¦ d".replaceAll("¦", "|")
    const at = (anchor: number) =>
      parsed(stateOf("").update({changes: {from: 0, insert: table}, selection: {anchor}}).state)
    // Offset 3 is behind the "a" of the first row, the other one at the table's end. Both lead
    // below the whole table, since the insertion is made at its end and not at the caret.
    for (const caret of [3, table.length])
      expect(run(visualEnter, at(caret))!.doc.toString()).toBe(`${table}\n>\n> `)
    // A newline would cut the row in two, so the break is a tag within the same line.
    expect(run(visualShiftEnter, at(3))!.doc.line(1).text).toBe("> a<br> | b")
  })
})

describe("Shift-Enter", () => {
  // The caret keeps its distance to the text when the break goes in front of marks: in "one
  // *~~|two~~*" it moves from 7 to 10, as three characters are inserted at 4. Above "> two" the
  // new line gets a backslash, because a blank one would part the paragraph.
  it.each([
    ["breaks the line", "one|two", "one  \n|two"],
    ["within an item", "1. one|", "1. one  \n   |"],
    ["within a quote", "> one|", "> one  \n> |"],
    ["in front of formatted text", "one *~~|two~~*", "one   \n*~~|two~~*"],
    ["behind formatted text", "**one|** two", "**one**  \n| two"],
    ["above formatted text", "**|one**", "<br>**|one**"],
    ["above the next line of the paragraph", "> one|\n> two", "> one  \n> |\\\n> two"],
    ["above a list", "one|\n- two", "one  \n|\n\n- two"],
    ["above a quote", "- one|\n  > two", "- one  \n  |\n\n  > two"],
    ["with a tag where there is no text to break after", "- |", "- <br>|"],
    ["as a blank in inline code", "`a|b`", "`a |b`"],
    ["begins a paragraph below a heading", "# one|", "# one\n\n|"],
    ["makes one of a heading without text", "# |", "|"],
    ["begins an item where the heading is one", "> - # one|two\n> - three", "> - # one\n> - |two\n> - three"],
  ])("%s", (_name, before, after) => check(visualShiftEnter, before, after))
})

describe("Tab", () => {
  // The last two expect the same text and not null: the command takes the key though nothing
  // changes, so no tab character lands in the item.
  it.each([
    ["is text in a paragraph", "a|b", "a\t|b"],
    ["nests an item", "- a\n- b|", "- a\n  - b|"],
    ["changes nothing in an item that has no place to go to", "- a|b", "- a|b"],
    ["nor in an empty one", "- |\n- a", "- |\n- a"],
  ])("%s", (_name, before, after) =>
    check(target => indentItemsOrInsertTab(target as EditorView), before, after),
  )
})
