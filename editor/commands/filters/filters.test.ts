/*
 * Checks what the input filters make of transactions that move the caret, type, replace or delete,
 * and how `fixUndoSelection` corrects the selection after undo and redo. Documents are written as
 * strings in which "|" marks the caret or the two ends of a selection. Such a string becomes a
 * state, a transaction is applied to it without a view, and the result is compared as text. The
 * user event counts as much as the change, since filters go by it. Where a case has several steps,
 * each starts from the state that the step before gave.
 */
import {redo, undo} from "@codemirror/commands"
import type {EditorState, Transaction, TransactionSpec} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {codeContextAt} from "../../syntax"
import {rawTextField, synchronization} from "../../syntax/raw-text"
import {markedText, parsed, stateOf} from "../testing"
import {inputFilters} from "."
import {fixUndoSelection} from "./caret"

const stateWithFilters = (marked: string) => stateOf(marked, inputFilters)
/**
 * Several specs merge into one transaction, so a user event can be added to what
 * `replaceSelection` returns. The filters run within `update`, before the new state is read.
 */
const apply = (state: EditorState, ...specs: TransactionSpec[]) => parsed(state.update(...specs).state)

describe("a caret that is moved", () => {
  /** The caret goes from the first mark to the second. */
  const move = (marked: string) => {
    const state = stateWithFilters(marked)
    const {anchor, head} = state.selection.main
    // `filter: false` leaves the caret at the first mark even if the filters would move it from
    // there. Where it starts matters, because the filters compare the new position with the old
    // one.
    const start = state.update({selection: {anchor}, filter: false}).state
    // Without a `select` event `outsideFormatsFilter` would return the transaction as it is. In
    // the first row the caret is sent to 4, right behind the dash, and has to end at 5, behind the
    // blank.
    return markedText(apply(start, {selection: {anchor: head}, userEvent: "select"}))
  }

  // Only the text before has two marks; where it has one, the caret starts and ends at the same
  // place. The start decides some rows: a caret that comes from outside goes behind the marks at a
  // line's end, but one that was already within the bold text of "a **|b|**" stays inside.
  it.each([
    ["goes behind an item's marker", "a|\n\n-| b", "a\n\n- |b"],
    ["behind a task's box", "a|\n\n- [| ] b", "a\n\n- [ ] |b"],
    ["behind quote markers", "a|\n\n|> b", "a\n\n> |b"],
    ["behind a heading's mark", "a|\n\n|# b", "a\n\n# |b"],
    ["behind a footnote's label", "a|\n\n|[^1]: b", "a\n\n[^1]: |b"],
    ["stays on a heading's mark that it came from", "a\n\n# b|", "a\n\n# b|"],
    ["passes blank lines that don't show", "a|\n|\nb", "a\n\n|b"],
    ["stops on those that do", "a|\n|\n\n\nb", "a\n\n|\n\nb"],
    ["goes into an empty code block", "a|\n\n```\n``|`", "a\n\n```\n|```"],
    [
      "into code from the blanks before its fence",
      "a|\n\n> |  ```js\n>   b\n>   ```",
      "a\n\n>   ```js\n>   |b\n>   ```",
    ],
    ["goes behind a link and bold text at a line's end", "a|\n\n**b [c|](d)**", "a\n\n**b [c](d)**|"],
    [
      "behind underlined text before a break",
      "a|\n\n<u>b <u>c</u>|</u>\\\nd",
      "a\n\n<u>b <u>c</u></u>|\\\nd",
    ],
    ["behind a footnote's mark", "a|\n\nb[^1|]", "a\n\nb[^1]|"],
    ["before what a line begins with", "a|\n\n- **`|b`**", "a\n\n- |**`b`**"],
    ["before an escaped sign", "a|\n\n\\|*b", "a\n\n|\\*b"],
    ["stays in a format that it was in", "a **|b|**", "a **b|**"],
    ["between parentheses that wait for an address", "a|\n\n[b](|)", "a\n\n[b](|)"],
    ["and in one in the middle of a line", "a| **b|** c", "a **b|** c"],
  ])("%s", (_name, before, expected) => expect(move(before)).toBe(expected))
})

// The columns are the typed text, the document before and the document after. Depending on the
// row, the filters add a blank, a line with its quote marker, or nothing: a typed blank isn't
// doubled, and "(" stays right behind the box.
it.each([
  ["a", "- [ ]|", "- [ ] a|"],
  ["****", "- [ ]|", "- [ ] ****|"],
  [" ", "- [ ]|", "- [ ] |"],
  ["(", "- [ ]|", "- [ ](|"],
  ["a", "- b\n-|\n- c", "- b\n- a|\n- c"],
  ["a", "1. b\n2.|", "1. b\n2. a|"],
  ["5", "b\n\n-|", "b\n\n-5|"],
  ["5", "- b\n\n-|", "- b\n\n-5|"],
  ["a", "> [!note]|\n> b", "> [!note]\n> a|\n>\n> b"],
  ["a", "> |[!note]\n>\n\nb", "> [!note]\n> a|\n\nb"],
  ["a", "- > [!note]|", "- > [!note]\n  > a|"],
  [" ", "> [!note]|\n> b", "> [!note] |\n> b"],
])("typing %j in %j leaves the box or head there what it is", (typed, before, expected) => {
  const state = stateWithFilters(before)
  const {head} = state.selection.main
  // The change and the caret are given for the document as typed, without what the filters add.
  // For "a" behind "- [ ]" that is an insertion at 5 with the caret at 6; the blank that is put in
  // between takes the caret to 7.
  const change = {changes: {from: head, insert: typed}, selection: {anchor: head + typed.length}}
  expect(markedText(apply(state, {...change, userEvent: "input.type"}))).toBe(expected)
})

// The columns are the document before, the text that a program hands back, and the document after
// an "x" is typed. The blank or the empty lines that the program took away have to be there around
// the new letter, while a real change, such as "a" to "A" in the last row, is kept.
it.each([
  ["a |\n\nb", "a\n\nb", "a x|\n\nb"],
  ["a\n\n|\n\nb", "a\n\nb", "a\n\nx|\n\nb"],
  ["- a\n- |\n- b", "- a\n-\n- b", "- a\n- x|\n- b"],
  ["a\n\nb|", "A\n\nb", "A\n\nbx|"],
])("words typed in %j don't join others after a program has trimmed it", (before, trimmed, expected) => {
  const state = stateOf(before, [inputFilters, rawTextField])
  // In each row the program's text differs from the document, so there is something to
  // synchronize.
  const synchronized = apply(state, synchronization(state, trimmed)!)
  // The caret is read only now, since the synchronization may have moved it; the position from
  // before could lie elsewhere in the new text.
  const {head} = synchronized.selection.main
  const change = {changes: {from: head, insert: "x"}, selection: {anchor: head + 1}}
  expect(markedText(apply(synchronized, {...change, userEvent: "input.type"}))).toBe(expected)
})

describe("what a deletion leaves empty", () => {
  /** Deletes the selection or the letter before the caret, then moves the caret to the document's start. */
  const deleteAndLeave = (marked: string) => {
    const state = stateWithFilters(marked)
    const {from, to, empty} = state.selection.main
    // An empty selection stands for a backspace, which takes the one letter before the caret, so
    // no row may put a lone caret at the document's start.
    const changes = {from: empty ? from - 1 : from, to}
    const emptied = apply(state, {changes, userEvent: empty ? "delete.backward" : "delete.selection"})
    // The first result shows that nothing is tidied while the caret waits; the second is the text
    // once it has left. The move carries no user event, so tidying up may not depend on one.
    return [markedText(emptied), apply(emptied, {selection: {anchor: 0}}).doc.toString()]
  }

  // The columns are the document before, after the deletion and after the caret has left. In "a
  // ***b|*** c" the letter goes first and the six stars stay around the caret, ready for new text.
  // Once the caret leaves they go too, and the two blanks beside them remain: "a  c".
  it.each([
    ["the first text of an item", "a\n\n- |b|\n\n  c\n- d", "a\n\n- |\n\n  c\n- d", "a\n\n- c\n- d"],
    ["above a list in the item", "a\n\n- |b|\n\n  1. c", "a\n\n- |\n\n  1. c", "a\n\n- \n  1. c"],
    ["an item's first word", "a\n\n1. |b| c\n\n   d", "a\n\n1. | c\n\n   d", "a\n\n1. c\n\n   d"],
    ["text in two formats", "a ***b|*** c", "a ***|*** c", "a  c"],
    ["code but for a blank", "a ` b|` c", "a ` |` c", "a  c"],
    ["the last word in two formats", "**a *b c|*** d", "**a *b |*** d", "**a *b***  d"],
    ["in front of another format", "a **b c|***d* e", "a **b |***d* e", "a **b** *d* e"],
    ["behind another format", "a **b***c| d*", "a **b***| d*", "a **b** *d*"],
    ["the end of a formula", "a $b + c|$ d", "a $b + |$ d", "a $b +$  d"],
    ["with the blank in front of it", "*a **b|*** c", "*a **|*** c", "*a*  c"],
    [
      "an item's only word below text",
      "a\n\n- b\n  1. *c|*\n  2. d",
      "a\n\n- b\n  1. *|*\n  2. d",
      "a\n\n- b\n\n  1. \n  2. d",
    ],
    ["the first word of a line in italics", "a\n\n*b| c*", "a\n\n*| c*", "a\n\n *c*"],
    ["what bold text has on its first line", "a **b|\nc** d", "a **|\nc** d", "a \n**c** d"],
    ["what it has on its last line", "a **b\nc|** d", "a **b\n|** d", "a **b**\nd"],
    ["the last line of bold text", "a **b\\\nc|**", "a **b\\\n|**", "a **b**"],
    ["the last line of a paragraph", "a\\\n|b|\n\nc", "a\\\n|\n\nc", "a\n\nc"],
    ["one between others", "> a\n> b|\n> c", "> a\n> |\n> c", "> a\n> c"],
    ["the first one", "a\n\n|b|\nc", "a\n\n|\nc", "a\n\nc"],
  ])("waits for text and goes with the caret: %s", (_name, before, emptied, left) =>
    expect(deleteAndLeave(before)).toEqual([emptied, left]),
  )

  it("takes new text in a line's place", () => {
    const state = stateWithFilters("a\n|b|\nc")
    const emptied = apply(state, state.replaceSelection(""), {userEvent: "delete.selection"})
    // Typing has to start from the state that the deletion gave. The letter then takes the place
    // of the old line, with no blank lines put around it, unlike a letter typed on an empty line
    // between paragraphs.
    const typed = apply(emptied, emptied.replaceSelection("d"), {userEvent: "input.type"})
    expect(markedText(typed)).toBe("a\nd|\nc")
  })

  it("leaves marks alone that the caret only stood at", () => {
    // The caret stands right before a mark, but nothing has been deleted. Leaving must not change
    // the text, or moving through a document would edit it.
    const state = stateWithFilters("*重*点 |*字*")
    expect(apply(state, {selection: {anchor: 0}}).doc.toString()).toBe("*重*点 *字*")
  })
})

describe("typing", () => {
  const type = (marked: string, text: string) => {
    const state = stateWithFilters(marked)
    // `isUserEvent("input")` also accepts `input.type`, so filters for input in general run here
    // as well as those for typing alone.
    return markedText(apply(state, state.replaceSelection(text), {userEvent: "input.type"}))
  }

  // In the row for a formula's end, the line with the single "$" spans 5 to 6 and the closing "$$"
  // begins at 7, right below. `mathCloseFilter` drops the typed sign, deletes 4 to 6 and inserts
  // two line breaks at 9, behind the closing marks. The caret goes to 9 + 2 - 2 = 9, on the new
  // empty line below the formula.
  it.each([
    ["behind a bare quote marker", ">|", "a", "> a|"],
    ["a quote right below another one", "> a\n|", ">", "> a\n\n>|"],
    ["into an empty code block", "```\n|```", "a", "```\na|\n```"],
    ["a fence inside code", "```\n``|\n```", "`", "````\n```|\n````"],
    ["a formula's end above the one that is there", "$$\nx\n$|\n$$\n\na", "$", "$$\nx\n$$\n\n|\n\na"],
    ["dollars inside a formula", "$$\n$|\nx\n$$", "$", "$$\n$$|\nx\n$$"],
    ["front matter's end above the one that is there", "---\na: b\n--|\n---\nc", "-", "---\na: b\n---|\nc"],
    ["in front of front matter", "|---\na: b\n---\nc", "d", "---\nd|\na: b\n---\nc"],
    ["behind front matter's first dashes", "---|\na: b\n---\nc", "d", "---\nd|\na: b\n---\nc"],
    ["between them, above a free line", "-|--\n\n---\nc", "d", "---\nd|\n---\nc"],
    ["in front of its last dashes", "---\na: b\n|---\nc", "d", "---\na: b\nd|\n---\nc"],
    ["a marker inside code", "```\n>|\n```", "a", "```\n>a|\n```"],
    ["below a last list, at the margin", "- a\n|", "b", "- a\n\nb|"],
    ["on an empty line between paragraphs", "a\n\n|\nb", "c", "a\n\nc|\n\nb"],
    [
      "on a line of quoted code that lacks its marker",
      "> ```\n> a\n>|\n> b\n> ```",
      "c",
      "> ```\n> a\n> c|\n> b\n> ```",
    ],
    ["a blank at the start of formatted text", "a *~~|b~~* c", " ", "a  |*~~b~~* c"],
    ["a letter within a format's first mark", "a *|*b** c", "d", "a **d|b** c"],
    ["a letter within its last mark", "a **b*|* c", "d", "a **bd|** c"],
    ["a blank within its last mark", "a **b*|* c", " ", "a **b** | c"],
    ["a blank at the end of raised text", "a^b|^ c", " ", "a^b^ | c"],
    ["a blank within raised text", "a^b|c^", " ", "a<sup>b |c</sup>"],
    ["a sign within a mark", "a *|*b** c", "*", "a **|*b** c"],
    ["a letter behind a tag's attributes", 'a <span id="b"|>c</span>', "d", 'a <span id="b">d|c</span>'],
    ["a letter between a link's text and its address", "a [b]|(c)", "d", "a [bd|](c)"],
    ["a letter between parentheses that wait for an address", "a [b](|)", "c", "a [b](c|)"],
    ["a letter within a picture's first mark", "a !|[b](c)", "d", "a d|![b](c)"],
    ["a letter between two links", "[a](b)|[c](d)", "e", "[a](b)e|[c](d)"],
    ["a word within an empty heading's mark", "a\n\n#|## ", "c", "a\n\n### c|"],
    ["above a rule", "|---", "a", "a|\n\n---"],
    ["a word in front of a heading's mark", "a\n\n|## b", "c", "a\n\n## c|b"],
    ["a word within it", "a\n\n#|# b", "c", "a\n\n## c|b"],
    ["a word right behind it", "a\n\n##| b", "c", "a\n\n## c|b"],
    ["in front of an empty heading's mark", "a\n\n|## ", "c", "a\n\n## c|"],
    ["in front of a footnote's label", "a\n\n|[^1]: b", "c", "a\n\n[^1]: c|b"],
    ["within it", "a\n\n[^1|]: b", "c", "a\n\n[^1c|]: b"],
    ["in front of a comment in code", "```\n|# \n```", "a", "```\na|# \n```"],
    ["a sign there", "|## b", "#", "#|## b"],
    ["above code in an item", "- |```\n  a\n  ```", "b", "- b|\n\n  ```\n  a\n  ```"],
    ["before a mere line break", "- |<br>", "a", "- a|<br>"],
    ["behind code", "```\na\n```|\nb", "c", "```\na\n```\n\nc|\n\nb"],
    ["behind code with a blank after it", "```\na\n``` |\n\nb", "c", "```\na\n``` \n\nc|\n\nb"],
    ["behind a formula in an item", "- $$\n  a\n  $$|\n- b", "c", "- $$\n  a\n  $$\n\n  c|\n- b"],
    ["behind a rule", "a\n\n---|", "b", "a\n\n---\n\nb|"],
    ["behind stars", "a\n\n***|", "b", "a\n\n***b|"],
    ["above code in a quote", "> |```\n> a\n> ```", "b", "> b|\n>\n> ```\n> a\n> ```"],
  ])("%s", (_name, before, text, expected) => expect(type(before, text)).toBe(expected))

  // In the first row the typed line reads as four blanks and three backticks. The fence equals the
  // opening one, so `typedFenceFilter` deletes the blanks, 6 to 10. The third row keeps its indent
  // because three backticks don't equal the four of the opening, and the last because "a" stands
  // before the fence.
  it.each([
    ["goes back to where the block began", "```py\n    ``|\n\na", "```py\n```|\n\na"],
    ["also in an item's quote", "- > ~~~~\n  >     ~~~|", "- > ~~~~\n  > ~~~~|"],
    ["not when it is none", "````md\n  ``|", "````md\n  ```|"],
    ["nor behind code", "```\na ``|", "```\na ```|"],
  ])("a closing fence in the source mode: %s", (_name, before, expected) => {
    // `false` turns the visual mode off, so the filters made with `sourceModeFilter` are the ones
    // at work.
    const state = stateOf(before, inputFilters, false)
    // The typed sign must be the one the row's fence is made of, or the line would never end in a
    // whole fence.
    const insert = before.includes("~") ? "~" : "`"
    expect(markedText(apply(state, state.replaceSelection(insert), {userEvent: "input.type"}))).toBe(expected)
  })

  it("closes a fence once the caret leaves its line", () => {
    const typed = stateWithFilters("|\n\nb")
    // The backticks come one by one, each in a transaction of its own, as from a keyboard. The
    // fence has to be known as a draft for the filter to close it.
    const draft = ["`", "`", "`"].reduce(
      (state, character) => apply(state, state.replaceSelection(character), {userEvent: "input.type"}),
      typed,
    )
    // The draft's line spans 0 to 3 and the caret goes to 6, so it leaves that line. The closing
    // adds five characters in front of it, which takes it to 11, still at the document's end.
    const left = apply(draft, {selection: {anchor: draft.doc.length}, userEvent: "select"})
    expect(markedText(left)).toBe("```\n\n```\n\nb|")
    // Position 4 is the empty line between the two fences.
    expect(codeContextAt(left, 4), "reads as code now").toBeDefined()
  })
})

describe("replacing a selection", () => {
  const replace = (marked: string, text: string) => {
    const state = stateWithFilters(marked)
    // The event is `input.type` even if the text is empty, so these rows test a replacement and
    // not the deletion that `delete.selection` stands for.
    return markedText(apply(state, state.replaceSelection(text), {userEvent: "input.type"}))
  }

  // A selection may begin or end in a fence or cross one. What is left must have an opening and a
  // closing fence for each block that remains, so the line breaks beside them stay although they
  // were selected. Only a block that lies wholly within the selection goes with its fences.
  it.each([
    ["from text into code", "a| b\n\n```js\nc|d\n```\n\ne", "a|\n\n```js\nd\n```\n\ne"],
    ["from code into text", "```\na|b\n```\n\nc| d\n\ne", "```\na|\n```\n\n d\n\ne"],
    ["from code into code", "```\na|b\n```\n\n~~~\nc|d\n~~~", "```\na|\n```\n\n~~~\nd\n~~~"],
    ["in a quote", "> a|b\n> \n> ```\n> c|d\n> ```\n> e", "> a|\n> \n> ```\n> d\n> ```\n> e"],
    ["with a whole block", "a|\n\n```\nb\n```\n\nc| d", "a| d"],
    ["over the last line's end", "```\na|\n|```\n\nb", "```\na|\n```\n\nb"],
    ["over the first line's start", "```js|\n|a\n```\n\nb", "```js\n|a\n```\n\nb"],
    ["over the whole body", "```js|\na\n|```\n\nb", "```js\n|\n```\n\nb"],
    ["from text up to the closing fence", "```\na\n|```\n\nb|c", "```\na\n```\n\n|c"],
    ["from text to the closing fence's end", "```\na\n```|\n\n|b", "```\na\n```\n\n|b"],
    ["from text to the opening fence", "a|\n\n|```\nb\n```", "a|\n\n```\nb\n```"],
    ["of a formula", "$$\na|\n|$$\n\nb", "$$\na|\n$$\n\nb"],
    ["over a line's end in an item", "- ```\n  a|\n  |```\n- b", "- ```\n  a|\n  ```\n- b"],
    ["over a line's start in a quote", "> ```\n|> |a\n> ```", "> ```\n> |a\n> ```"],
  ])("%s keeps fences in pairs", (_name, before, after) => {
    expect(replace(before, "")).toBe(after)
    // The expected text is the same but for an "x" in front of the caret, so one row covers both
    // an empty replacement and a letter.
    expect(replace(before, "x")).toBe(after.replace("|", "x|"))
  })
})

describe("deleting a selection", () => {
  const remove = (marked: string) => {
    const state = stateWithFilters(marked)
    return markedText(apply(state, state.replaceSelection(""), {userEvent: "delete.selection"}))
  }

  // Numbers go on counting only where they did before. When "2. b" goes from 1, 2, 3, 4, 7, the
  // items behind it turn from 3 and 4 into 2 and 3, but the 7 stays, as it didn't follow the 4.
  // The last row holds the same for a 5 that comes after a 2.
  it.each([
    ["leaves properties above it alone", "---\na: b\n---|\n\n|# c", "---\na: b\n---\n\n# |c"],
    ["and a picture", "![](a)|\n\n|b", "![](a)\n\n|b"],
    ["keeps the marker in front of it", "a\n|- b|c", "a\n- |c"],
    ["leaves two footnotes apart", "a[^1]| b|[^2]", "a[^1]|[^2]"],
    ["takes a marker whole", "- a|b\n- |c", "- a|c"],
    ["takes lines whole, with their markers", "- a\n- |b\n|- c", "- a\n- |c"],
    ["leaves a nested item in its place", "- |a\n|  - b", "- |b"],
    ["takes all of a document", "|- a\n- b|", "|"],
    ["lets numbers count on", "1. a\n2. |b\n|3. c\n4. d\n7. e", "1. a\n2. |c\n3. d\n7. e"],
    ["an empty line of an item", "- a\n\n  |\n|- b", "- a\n\n- |b"],
    ["a quote's code in an item", "|- a\n\n  > ```\n  > |b\n  > ```\n- c", "- > ```\n  > |b\n  > ```\n- c"],
    ["a nested item's code", "- |a\n  - ```\n    |b\n    ```\n- c", "- ```\n  |b\n  ```\n- c"],
    ["its quoted code", "- |a\n  - > ```\n    > |b\n    > ```\n- c", "- > ```\n  > |b\n  > ```\n- c"],
    ["also from the first", "5. |a\n|6. b\n7. c", "5. |b\n6. c"],
    ["in the lists around it", "1. a\n   1. b|\n2. c|\n3. d", "1. a\n   1. b|\n2. d"],
    [
      "moves what nested items held besides",
      "- a|x\n- b\n  1. c|\n\n     d\n  2. e",
      "- a|\n\n  d\n\n  2. e",
    ],
    ["takes brackets without an address for text", "a [b| c] d [e|f]", "a [b|f]"],
    ["keeps the marks of a link to a note", "a [[b|c]] d|e", "a [[b|]]e"],
    ["takes the whole picture that it ends in", "a ![b|](u) c| d", "a | d"],
    ["takes the whole mark of a footnote that it ends in", "a[^|1] b| c", "a| c"],
    ["but not where they didn't", "1. a|\n2. b|\n5. c", "1. a|\n5. c"],
  ])("%s", (_name, before, after) => expect(remove(before)).toBe(after))
})

it("makes one of two formats when the letter between them goes", () => {
  const state = stateWithFilters("**a**b|**c**")
  const {head} = state.selection.main
  // Deleting 5 to 6 alone would leave "**a****c**", with four stars in a row. Those have to go as
  // well, which puts the caret at 3, between the two letters.
  const changes = {from: head - 1, to: head}
  expect(markedText(apply(state, {changes, userEvent: "delete.backward"}))).toBe("**a|c**")
})

// `fixUndoSelection` tells the two cases apart by whether the selection overlaps text that the
// redo brought.
it("selects nothing that is redone in a selection's place, but what a format is given again", () => {
  const redone = (marked: string, insert: string) => {
    const state = stateWithFilters(marked)
    const transactions: Transaction[] = []
    const dispatch = (transaction: Transaction) => transactions.push(transaction)
    const {from, to} = state.selection.main
    // Both positions count in the document before the change, so the second isn't shifted by the
    // first insertion: for "word" they are 2 and 6.
    const changes = [
      {from, insert},
      {from: to, insert},
    ]
    // An "x" replaces the selection, while any other text is put on both sides of it and leaves
    // the selected word as it is.
    const edited = insert === "x" ? state.update(state.replaceSelection("x")) : state.update({changes})
    undo({state: edited.state, dispatch})
    // Redo has to start from the state that undo gave. `dispatch` only collects, so the undo is at
    // index 0 and the redo at index 1.
    redo({state: transactions[0]!.state, dispatch})
    // The last transaction is the correction if one was added, and otherwise the redo itself.
    return markedText(fixUndoSelection([transactions[1]!]).at(-1)!.state)
  }
  expect(redone("a |word| b", "x")).toBe("a x| b")
  // The redo brings 2 to 4 and 8 to 10, and the word lies from 4 to 8. Ranges that merely touch
  // don't overlap, so the word stays selected.
  expect(redone("a |word| b", "**")).toBe("a **|word|** b")
})

it("takes undo and redo back from a closing fence into the code", () => {
  const state = stateWithFilters("```\na|\n```")
  // Position 9 is the end of the closing fence. The text goes in there and the caret stays in
  // front of it, so redo brings the caret back to a place where nothing shows.
  const edited = apply(state, {
    changes: {from: 9, insert: "\n\nb"},
    selection: {anchor: 9},
    userEvent: "input",
  })
  const transactions: Transaction[] = []
  const dispatch = (transaction: Transaction) => transactions.push(transaction)
  undo({state: edited, dispatch})
  redo({state: transactions[0]!.state, dispatch})
  const fixed = fixUndoSelection([transactions[1]!])
  // The caret moves from 9 to 5, behind the "a" in the code, and the redone text stays as it is.
  expect(markedText(fixed.at(-1)!.state)).toBe("```\na|\n```\n\nb")
  // A transaction that is neither undo nor redo gets no correction, so the list still holds one.
  expect(fixUndoSelection([edited.update({})])).toHaveLength(1)
})
