/*
 * Checks toggling inline formats and setting a text colour by comparing marked strings. Each
 * string becomes a state, the command runs on it, and the parsed result is written out with its
 * bars again, so a case fails when either the marks or the selection come out wrong. Most cases
 * are table rows that pair a situation with the text before and after.
 */
import {describe, expect, it} from "vitest"
import {markedText, parsed, stateOf} from "../testing"
import {setTextStyle} from "./text-style"
import {toggleInlineMarkup} from "./toggle"

/**
 * Without a closing mark the opening one serves at both ends, as in the bold cases. HTML elements
 * have to pass their own.
 */
const toggle = (marked: string, open: string, close?: string) =>
  markedText(parsed(toggleInlineMarkup(stateOf(marked), open, close).state))

describe("bold", () => {
  // Marks beside a blank wouldn't count in Markdown, so blanks stay outside: in "a word b" with 1
  // to 7 selected, the marks go to 2 and 6 while the selection keeps its blanks. Brackets get
  // backslashes when marks are put inside them or cross them, and lose these again with the
  // format, unless they would then read as a link, as "[a](b)" does, or still hold another format.
  it.each([
    ["a word", "a |word| b", "a **|word|** b"],
    ["without the blanks at its ends", "a| word |b", "a| **word** |b"],
    ["an alert without its head", "a\n\n|> [!NOTE]\n> b| c", "a\n\n|> [!NOTE]\n> **b|** c"],
    ["an alert whose head has text beside it", "|> [!NOTE] Mind\n> b| c", "|> [!NOTE] **Mind\n> b|** c"],
    ["what looks like the head of an alert further down", "> a\n>\n> |[!NOTE]|", "> a\n>\n> **|[!NOTE]|**"],
    ["an empty pair", "a | b", "a **|** b"],
    ["an empty pair again", "a **|** b", "a | b"],
    ["a caret in bold text", "a **wo|rd** b", "a wo|rd b"],
    ["a whole bold text", "a **|word|** b", "a |word| b"],
    ["a bold text with its marks", "a |**word**| b", "a |word| b"],
    ["a bold text with one of its marks", "a |**word|** b", "a |word| b"],
    ["the middle of bold text", "**one |two| three**", "**one** |two| **three**"],
    ["the middle of text bold by underscores", "__one |two| three__", "**one** |two| **three**"],
    ["text with bold parts", "|a **b** c **d**|", "|a b c d|"],
    ["text that is partly bold", "**a b| c** d| e", "**a b| c d|** e"],
    ["across italic text", "*a |b* c| d", "*a **|b*** **c|** d"],
    ["a nested part", "**a *b |c| d* e**", "**a *b*** *|c|* ***d* e**"],
    ["in Chinese text", "**中|文|字**", "**中**|文|**字**"],
    ["a heading without its mark", "|# Title|", "|# **Title|**"],
    ["an item without its marker", "|- [ ] todo|", "|- [ ] **todo|**"],
    ["around a link that is selected whole", "|[a](b)|", "**|[a](b)|**"],
    ["a word in brackets", "[see |this|] [^1]", "\\[see **|this|**\\] [^1]"],
    ["an empty pair in brackets", "a [b |]", "a \\[b **|**\\]"],
    [
      "a word of a link whose address stands elsewhere",
      "[a |b|][Site] c\n\n[site]: https://a.org",
      "[a **|b|**][Site] c\n\n[site]: https://a.org",
    ],
    ["a word in brackets beside others", "[a |b|][c]", "\\[a **|b|**\\][c]"],
    ["an empty pair in the head of an alert", "> [!no|te]\n> a", "> [!no**|**te]\n> a"],
    ["a whole text in brackets", "|[a]|", "**|[a]|**"],
    ["words from before brackets into them", "|a [b| c]", "**|a** \\[**b|** c\\]"],
    ["up to the middle of a link to a note", "|a [[b|c]] d", "**|a [[b|c]]** d"],
    ["within a link to a note that letters touch", "中[[a|b|c]]文", "中**[[a|b|c]]**文"],
    ["from within a link's address", "a [b](c|d) e| f", "a **[b](c|d) e|** f"],
    ["brackets that letters touch", "a |b[c| d]", "a **|b**\\[**c|** d\\]"],
    ["brackets that needed backslashes for it", "\\[see **|this|**\\]", "[see |this|]"],
    ["brackets that need their backslashes", "\\[**|a|**\\](b) \\[*", "\\[|a|\\](b) \\[*"],
    ["brackets that still hold a format", "\\[*a* **|b|**\\]", "\\[*a* |b|\\]"],
    ["code by its outside", "`a|b`|", "`a`**`|b`|**"],
  ])("%s", (_name, before, after) => expect(toggle(before, "**")).toBe(after))

  it("leaves code and tables between paragraphs alone", () => {
    const between = "\n\n```\ncode\n```\n\n| a |\n| - |\n\n"
    const state = stateOf("one")
    // The table has bars of its own, so the selection is given in offsets here: 2 is in front of
    // "one", and two less than the length leaves out the final " b".
    const text = `a one${between}## two b`
    const selected = state.update({
      changes: {from: 0, to: 3, insert: text},
      selection: {anchor: 2, head: text.length - 2},
    }).state
    const bold = parsed(toggleInlineMarkup(parsed(selected), "**").state)
    expect(bold.doc.toString()).toBe(`a **one**${between}## **two** b`)
    // The second toggle starts from the selection that the first one left, and has to restore the
    // text exactly.
    expect(toggleInlineMarkup(bold, "**").state.doc.toString()).toBe(text)
  })
})

describe("other formats", () => {
  // A code span ends at the next run of equally many backticks, so text with one backtick in it
  // needs two around it. Asterisks between a letter and a punctuation sign don't open emphasis,
  // which is why italic goes inside the quotation marks and why bold is dropped when its text
  // becomes code right behind a letter. Where a format can't hold something, such as a footnote's
  // mark in a formula, it is put around the pieces beside it. Half a selected formula is formatted
  // whole, though the selection stays as it was.
  it.each([
    ["italic in bold", "*", "**a |b|**", "**a *|b|***"],
    ["italic in bold with the caret in its mark", "*", "*|*b**", "***|*b**"],
    ["italic around all of bold", "*", "**|b|**", "***|b|***"],
    ["italic within quotation marks that letters touch", "*", "一|“二”|三", "一|“*二*”|三"],
    ["no italic within them", "*", "一|“*二*”|三", "一|“二”|三"],
    ["no italic in bold", "*", "**a *|b|***", "**a |b|**"],
    ["code with a backtick in it", "`", "|a`b|", "``|a`b|``"],
    ["code inside bold", "`", "|**a**|", "|**`a`**|"],
    ["code from within code", "`", "`a| ` b| c", "`a|  b|` c"],
    ["no code in bold text, with a blank at its edge", "`", "a **` |b|`**", "a  **|b|**"],
    ["code in bold text that a letter touches", "`", "a|**b**|", "a|`b`|"],
    ["highlight", "==", "|a|", "==|a|=="],
    ["math", "$", "a |x | b", "a $|x$ | b"],
    ["no math", "$", "a $|x|$ b", "a |x| b"],
    ["math over half a link", "$", "[a|b](c) d|e", "[a$|b$](c) $d|$e"],
    ["math over half a bold word", "$", "a| b **c|d**", "a| $b$ **$c|$d**"],
    ["math around a bold word", "$", "|a **b** c|", "$|a **b** c|$"],
    ["math in a bold word", "$", "|**b**|", "|**$b$**|"],
    ["math beside what no formula holds", "$", "|a[^1]b `c` ![](d) e|", "$|a$[^1]$b$ `c` ![](d) $e|$"],
    ["no code in a link to a note", "`", "|a [[b|c]]", "`|a `[[b|c]]"],
    ["code beside what no code holds", "`", "|a[^1]b$c$![](d)e|", "`|a`[^1]`b`$c$![](d)`e|`"],
    ["a link over code and bold text", "[", "|a `b` **c**|", "[|a `b` **c**|]"],
    ["a link beside one in bold text", "[", "|a **b [c](d)** e|", "[|a] **[b] [c](d)** [e|]"],
    ["no footnote's number", "*", "a[^|1|]", "a[^|1|]"],
    ["a footnote's mark with the text before it", "*", "|a[^1|] b", "*|a[^1|]* b"],
    ["text behind a footnote's mark that is selected in part", "**", "a[^|1] b| c", "a[^|1] **b|** c"],
    ["half a formula", "**", "a $b|c$ d| e", "a **$b|c$ d|** e"],
  ])("%s", (_name, open, before, after) =>
    expect(toggle(before, open, open === "[" ? "]" : open)).toBe(after),
  )

  it("underlines with an HTML element", () => {
    const underline = (marked: string) => toggle(marked, "<u>", "</u>")
    expect(underline("a |b| c")).toBe("a <u>|b|</u> c")
    expect(underline("a |<u>b</u>| c")).toBe("a |b| c")
    expect(underline("<u>a |b| c</u>")).toBe("<u>a</u> |b| <u>c</u>")
    // With the tags simply gone, two backticks would meet in the middle and no longer end the
    // first code span, so both spans are joined.
    expect(underline("`a`|<u>`b` c</u>|"), "touching code becomes one").toBe("`a|b` c|")
    // One toggle takes away the inner element alone, so the text is still underlined by the outer
    // one.
    expect(underline("<u>a <u>|b|</u></u>")).toBe("<u>a |b|</u>")
  })
})

describe("a colour", () => {
  const red = '<span style="color:red">'
  const colour = (marked: string) => markedText(parsed(setTextStyle(stateOf(marked), "color", "red").state))

  // A colour is one property among those of a span. The same property is replaced, others are
  // kept, and a word inside a larger span gets a nested one that repeats the outer background.
  // Each paragraph needs its own span, since an inline element can't reach across blocks.
  it.each([
    ["a word", "a |b| c", `a ${red}|b|</span> c`],
    ["each of two paragraphs", "a |b\n\n- c| d", `a ${red}|b</span>\n\n- ${red}c|</span> d`],
    [
      "sized text, which keeps its size",
      '<span style="font-size:20px">|a|</span>',
      '<span style="font-size:20px;color:red">|a|</span>',
    ],
    ["text of another colour", '<span style="color:blue">|a|</span>', `${red}|a|</span>`],
    [
      "a word in text with a background",
      '<span style="background-color:blue">a |b| c</span>',
      '<span style="background-color:blue">a <span style="background-color:blue;color:red">|b|</span> c</span>',
    ],
    ["text with coloured parts", '|a <span style="color:blue">b</span>| c', `${red}|a b</span>| c`],
    ["bold text", "**|a|**", `${red}**|a|**</span>`],
  ])("for %s", (_name, before, after) => expect(colour(before)).toBe(after))

  // Text in a span of another colour doesn't count as having this format already. The check asks
  // just that "red" is still there, not how the spans are arranged.
  it("isn't taken away with another one", () => {
    expect(toggle('<span style="color:red">|a|</span>', '<span style="color:blue">', "</span>")).toContain(
      "red",
    )
  })
})
