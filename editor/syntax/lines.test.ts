/*
 * Checks the text-only marker readers on sample lines, then the continuation indent of list items
 * in parsed documents.
 */
import {ensureSyntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../markdown"
import {markdownLanguage} from "./language/markdown-language"
import {containerPrefixLength, quotePrefix, sameQuotePrefix} from "./lines"
import {enclosing, listContinuationIndent} from "./nodes"

describe("reading a line's markers", () => {
  it.each([
    ["  > > text", "  > > "],
    [">>text", ">>"],
    [">   text", "> "],
    ["text > a", ""],
  ])("quotePrefix of %j", (line, prefix) => expect(quotePrefix(line)).toBe(prefix))

  // `> 1. - b` gives 2 + 3 + 2 = 7; `-a` gives 0, as a list marker needs a blank after it.
  it.each([
    ["> - [ ] a", 8],
    ["10.  a", 5],
    ["-a", 0],
    ["  a", 2],
    ["> 1. - b", 7],
  ])("containerPrefixLength of %j", (line, length) => expect(containerPrefixLength(line)).toBe(length))

  it("compares quote prefixes without their blanks", () => {
    expect(sameQuotePrefix(">>", "> > ")).toBe(true)
    expect(sameQuotePrefix(">> a", "> > ")).toBe(false)
  })

  // `>- a` gets two spaces for the marker and one more because no blank follows the quote mark.
  it.each([
    ["- a", "  "],
    ["> 10.  a", ">      "],
    [">- a", ">   "],
  ])("continues %j with %j", (text, indent) => {
    const state = EditorState.create({doc: text, extensions: markdownLanguage(normalizeSyntaxOptions())})
    // The item is looked up in the syntax tree, so parsing must reach the text's end first.
    ensureSyntaxTree(state, text.length, 1e9)
    expect(listContinuationIndent(state, enclosing(state, text.length, -1, "ListItem")!)).toBe(indent)
  })
})
