/*
 * Checks how the editor's Markdown is parsed and which piece of code is found around a caret. Each
 * case goes through `open`, which turns a marked text into a parsed state. The first table then
 * compares the printed tree, the second the body, prefix and language that `codeContextAt` gives,
 * and the last test maps positions between a nested body and the text around it.
 */
import {ensureSyntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../markdown/syntax-options"
import {codeBodyDocument, codeContextAt} from "./code-context"
import {markdownLanguage} from "./language/markdown-language"

const language = markdownLanguage(normalizeSyntaxOptions())

/** A state of a text, its caret at "|" if there is one. */
function open(text: string) {
  // "a| b" becomes "a b" with the caret at 1. Without a mark `indexOf` gives -1, which is raised
  // to 0.
  const caret = text.indexOf("|")
  const state = EditorState.create({
    doc: text.replace("|", ""),
    selection: {anchor: Math.max(0, caret)},
    extensions: language,
  })
  ensureSyntaxTree(state, state.doc.length, 5000)
  return state
}

/** The tree of a text, one node a word, children in brackets. */
function shape(text: string) {
  const state = open(text)
  // The tree is null if 5000 ms do not suffice, and the test then fails here.
  return ensureSyntaxTree(state, state.doc.length, 5000)!.toString()
}

describe("the editor's Markdown", () => {
  // Dollar fences give the same nodes as backtick fences, and an unclosed one ends with its
  // container. Empty heading marks and indented text stay paragraphs.
  it.each([
    ["$$\na\n\nb\n$$", "Document(FencedCode(CodeMark,CodeText,CodeText,CodeMark))"],
    ["$$ a $$\ntext", "Document(FencedCode(CodeMark,CodeText,CodeMark),Paragraph)"],
    ["$$$$", "Document(FencedCode(CodeMark,CodeMark))"],
    ["text\n$$\na", "Document(Paragraph,FencedCode(CodeMark,CodeText))"],
    [
      "> $$\n> a\n\ntext",
      "Document(Blockquote(QuoteMark,FencedCode(CodeMark,QuoteMark,CodeText)),Paragraph)",
    ],
    [
      "- $$\n  a\n- b",
      "Document(BulletList(ListItem(ListMark,FencedCode(CodeMark,CodeText)),ListItem(ListMark,Paragraph)))",
    ],
    ["###\ntext", "Document(Paragraph)"],
    ["text\n## \ntext", "Document(Paragraph)"],
    ["### a", "Document(ATXHeading3(HeaderMark))"],
    [">\n> a", "Document(Blockquote(QuoteMark,Paragraph,QuoteMark,Paragraph))"],
    ['<img src="a">\ntext', "Document(HTMLBlock,Paragraph)"],
    ["a\n---", "Document(Paragraph,HorizontalRule)"],
    ["    a", "Document(Paragraph)"],
  ])("reads %j", (text, tree) => expect(shape(text)).toBe(tree))
})

describe("code around the caret", () => {
  const body = (text: string) => {
    const state = open(text)
    const context = codeContextAt(state)
    return (
      context && {
        text: state.sliceDoc(context.from, context.to),
        prefix: context.prefix,
        language: context.language,
      }
    )
  }
  // The prefix is left out before the first line of a body but kept in later ones, hence "a\n\n
  // b" in the numbered item.
  it.each([
    ["$$\na|\nb\n$$", {text: "a\nb", prefix: "", language: "latex"}],
    ["$$ a| $$", {text: " a ", prefix: "", language: "latex"}],
    ["> $$\n> a|\n> $$", {text: "a", prefix: "> ", language: "latex"}],
    ["- ```js\n  a|\n  ```", {text: "a", prefix: "  ", language: "js"}],
    ["1. ~~~\n   a|\n\n   b", {text: "a\n\n   b", prefix: "   ", language: ""}],
    ["```\n|\n```", {text: "", prefix: "", language: ""}],
    ["a `b|c` d", {text: "bc", prefix: "", language: ""}],
    ["text\n```|", undefined],
    ["text\n$$|", undefined],
    ["```\na|", {text: "a", prefix: "", language: ""}],
    ["a| b", undefined],
  ])("finds it in %j", (text, expected) => expect(body(text)).toEqual(expected))

  it("gives the body as a document of its own", () => {
    const state = open("> - ```\n>   a|\n>\n>   bc\n>   ```")
    const {doc, local, parent} = codeBodyDocument(state, codeContextAt(state)!)
    expect(doc.toString()).toBe("a\n\nbc")
    // The end counts too: "a\n\nbc" has the positions 0 to 5, and "bc" lies from 3 to 5.
    for (let position = 0; position <= doc.length; position++) expect(local(parent(position))).toBe(position)
    expect(state.sliceDoc(parent(3), parent(5))).toBe("bc")
  })
})
