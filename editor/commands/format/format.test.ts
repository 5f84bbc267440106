/*
 * Runs format commands by their id on small Markdown texts and compares the text and selection
 * that result. In these texts a single "|" is the caret and a pair of them encloses the selection,
 * so a bar never stands for itself there. The new tables are the exception: their expected lines
 * hold real pipes, so they are compared as plain text.
 */
import {describe, expect, it} from "vitest"
import {check, run, stateOf} from "../testing"
import {createFormatCommand} from "."

describe("inline formats", () => {
  // Without a selection, a format opens an empty pair, or the caret steps over a marker that is
  // already there. A blank before the closing marker moves out, as "**b **" would not close in
  // Markdown. Code shows its text literally, so "2\*3" loses its backslash on the way in, and
  // "__init__" gains backslashes on the way out.
  it.each([
    ["inline.bold", "a |", "a **|**"],
    ["inline.bold", "a **b|**", "a **b**|"],
    ["inline.bold", "a **b**|", "a **b|**"],
    ["inline.bold", "a **b |**", "a **b** |"],
    ["inline.italic", "a **b |**", "a **b *|***"],
    ["inline.italic", "一*二，|*三", "一*二*，|三"],
    ["inline.bold", "a **b|c**", "a b|c"],
    ["inline.bold", "**a** b |**c**", "**a** b **|c**"],
    ["inline.underline", "<u>a|</u>", "<u>a</u>|"],
    ["inline.italic", "***a**|*", "***a***|"],
    ["inline.sup", "|a b|", "<sup>|a b|</sup>"],
    ["inline.sup", "<sup>|a b|</sup>", "|a b|"],
    ["inline.sub", "~~|a|b~~\n\nc", "~~<sub>|a|</sub>b~~\n\nc"],
    ["inline.strike", "|~a~|\n\nb", "|~~<sub>a</sub>~~|\n\nb"],
    ["inline.code", "|2\\*3 \\_a\\_| b", "`|2*3 _a_|` b"],
    ["inline.code", "a |word |b", "a `|word` |b"],
    ["inline.bold", "a|<http://a.b> c| d", "a|<http://a.b> **c|** d"],
    ["inline.code", "|<http://a.b>| c", "`|http://a.b|` c"],
    ["inline.bold", "|a\n\n[toc]\n\nb|", "**|a**\n\n[toc]\n\n**b|**"],
    ["inline.code", "`|__init__|` a", "\\|_\\_init\\_\\_| a"],
  ])("%s: %j", (id, before, after) => check(createFormatCommand(id), before, after))
})

describe("headings", () => {
  // A heading is a single line, so a link that runs on to the next line is closed on the first and
  // opened again on the second. Turning "# b" between "a" and "c" into a paragraph adds blank
  // lines, or the three would merge into one. Tasks, fenced code and footnotes in the selection
  // stay as they are.
  it.each([
    ["block.heading1", "## a|b", "# a|b"],
    ["block.heading2", "|", "## |"],
    ["block.paragraph", "### a|b", "a|b"],
    ["block.paragraph", "a\n# b|\nc", "a\n\nb|\n\nc"],
    ["block.paragraph", "> - a\n>\n> # b|", "> - a\n>\n> b|"],
    ["block.heading1", "a| [b\nc](d)\n**e\nf**", "# a| [b](d)\n[c](d)\n**e\nf**"],
    ["block.heading1", "- |  a", "-   # |a"],
    ["block.heading1", "> - a|b", "> - # a|b"],
    ["block.heading1", "|- [ ] a\n\nb|", "|- [ ] a\n\n# b|"],
    ["block.heading1", "|a\n\n```\nb\n```|", "# |a\n\n```\nb\n```|"],
    ["block.heading1", "a\n\n    b|", "a\n\n# b|"],
    ["block.heading1", "|a\n\n> [!note]\n> b|", "# |a\n\n> [!note]\n> # b|"],
    ["block.heading1", "|a[^1]\n\n[^1]: b|", "# |a[^1]\n\n[^1]: b|"],
  ])("%s: %j", (id, before, after) => check(createFormatCommand(id), before, after))
})

describe("lists and quotes", () => {
  // A list or quote is taken off when the selected text is already in one of that kind; if just a
  // part is, the rest joins it. Nested items move with the width of their parent's marker: two
  // columns under "- ", three under "1. ". A new quote goes inside a bullet item, but around a
  // task.
  it.each([
    ["block.bulletList", "a|", "- a|"],
    ["block.bulletList", "- a|", "a|"],
    ["block.bulletList", "- [x] a|", "- a|"],
    ["block.bulletList", "1. a|", "- a|"],
    ["block.bulletList", "a\\\nb|", "- a\n- b|"],
    ["block.orderedList", "- a\\\n  b| c\n- d", "1. a\\\n   b| c\n- d"],
    ["block.bulletList", "- a\n  b| c\n- d", "a\nb| c\n\n- d"],
    ["block.bulletList", "> [!NOTE]\n> a|", "> [!NOTE]\n> - a|"],
    ["block.blockquote", "> a\n> b|", "a\nb|"],
    ["block.bulletList", "|a\\\nb|", "- |a\n- b|"],
    ["block.bulletList", "a| **b  \nc** [d\ne](f)", "- a| **b**  \n- **c** [d](f)\n- [e](f)"],
    [
      "block.orderedList",
      "|- a\n  - b\n\n    c\n- d\n  - e|\n  - f",
      "|1. a\n   1. b\n\n      1. c\n2. d\n   1. e|\n   - f",
    ],
    ["block.bulletList", "|- a\n  - b|\n    - c\n\n      d", "|a\n\nb|\n\n- c\n\n  d"],
    ["block.orderedList", "> - a|", "> 1. a|"],
    ["block.taskList", "- a|", "- [ ] a|"],
    ["block.taskList", "## a|", "- [ ] a|"],
    ["block.taskList", "## a|\nb", "- [ ] a|\n\nb"],
    ["block.taskList", "a\n\n|\n\nb", "a\n\n- [ ] |\n\nb"],
    ["block.blockquote", "- [ ] a|", "> - [ ] a|"],
    ["block.blockquote", "- a|", "- > a|"],
    ["block.blockquote", "> - a|", "- a|"],
    ["block.blockquote", "a|\nb", "> a|\n> b"],
    ["block.blockquote", "**a\\\n|b|\\\nc** d", "**a**\n> **|b|**\n\n**c** d"],
    ["block.blockquote", "> a\n> |b|\n> c", "> a\n\n|b|\n> c"],
    ["block.taskList", "|a\n\n> [!note]\n> b\n\n[^1]: c|", "- [ ] |a\n\n> [!note]\n> - [ ] b\n\n[^1]: c|"],
    ["block.orderedList", "|a\n\n> b\n\nc|", "1. |a\n\n> 1. b\n\n2. c|"],
    ["block.bulletList", "|    a\n\n    b|", "- |a\n\n- b|"],
    ["block.bulletList", "|- a\n\nb|", "|- a\n\n- b|"],
    ["block.blockquote", "|a\n\n```\nb\n  > c|\n```\n\nd", "> |a\n> \n> ```\n> b\n>   > c|\n> ```\n\nd"],
    ["block.blockquote", "|> a\n\nb|", "|> a\n> \n> b|"],
  ])("%s: %j", (id, before, after) => check(createFormatCommand(id), before, after))
})

describe("blocks", () => {
  // A fence must be longer than the backticks it encloses: four in the text make it five. A rule
  // in an empty bullet item is written "***", because "- ---" would itself be read as a rule,
  // without the item. Blocks put into an item or quote repeat its indentation or markers on their
  // lines.
  it.each([
    ["block.code", "- a|b", "- ```text\n  |ab\n  ```"],
    ["block.code", "- [ ] a|b", "- ```text\n  |ab\n  ```"],
    ["block.code", "# a ````|", "`````text\n|a ````\n`````"],
    ["block.code", "a|\n\nb", "```text\n|a\n```\n\nb"],
    ["block.math", "> x|\n> y", "> $$\n> |x\n> y\n> $$"],
    ["block.toc", "a|b", "a\n\n|[toc]\n\nb"],
    ["block.toc", "a\n|\nb", "a\n\n|[toc]\n\nb"],
    ["block.bulletList", "|1. |", "|- |"],
    ["block.hr", "---\n\na\n\n|", "---\n\na\n\n|***\n"],
    ["block.hr", "a\n|", "a\n\n|---\n"],
    ["block.hr", "> a|b", "> a\n>\n> |---\n>\n> b"],
    ["block.toc", "a **b|c**", "a **b**\n\n|[toc]\n\n**c**"],
    ["drawing-mermaid", "|", "|```mermaid\n\n```\n"],
    ["block.toc", "- a\n\n  |b|\n\n- c", "- a\n\n  |[toc]\n\n- c"],
    ["drawing-mermaid", "- |\n\na", "- |```mermaid\n  \n  ```\n\na"],
    ["block.toc", "- [ ] |", "- [ ] \n\n  |[toc]\n"],
    ["block.hr", "- |", "- |***\n"],
    ["block.toc", "```\na|b\n```\n\nc|d", "```\na\n```\n\n|[toc]\n\nd"],
    ["block.unknown", "a|", null],
  ])("%s: %j", (id, before, after) => check(createFormatCommand(id), before, after))

  // The same empty row of three cells serves as the header and as both rows of the body.
  const row = "|  |  |  |"
  it.each([
    ["keeps the line below out", "# a|\nb", ["# a", "", row, "| --- | --- | --- |", row, row, "", "b"]],
    [
      "takes the place of an empty paragraph",
      "a\n\n|\n\nb",
      ["a", "", row, "| --- | --- | --- |", row, row, "", "b"],
    ],
    [
      "stands below code, in the same item",
      "- ```\n  a|b\n  ```\n- c|",
      ["- ```", "  ab", "  ```", "", `  ${row}`, "  | --- | --- | --- |", `  ${row}`, `  ${row}`, "", "- c"],
    ],
  ])("a new table %s", (_name, before, lines) => {
    // If the command yields no state, the lines are undefined and the comparison fails, so a
    // command that does nothing can't pass.
    const table = run(createFormatCommand("block.table"), stateOf(before))
    expect(table?.doc.toString().split("\n")).toEqual(lines)
  })
})
