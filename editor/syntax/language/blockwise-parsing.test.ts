/*
 * Guards incremental parsing of Markdown from two sides. The first tests edit a parsed state and
 * compare its tree, flattened to text, with that of a fresh state holding the same document. The
 * later ones check that little is parsed again, by comparing tree objects by identity: a reused
 * subtree is the same object before and after an edit.
 */
import {ensureSyntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import type {Tree} from "@lezer/common"
import {expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import {markdownLanguage} from "./markdown-language"

const language = markdownLanguage(normalizeSyntaxOptions())

/** All nodes of a state's tree with their places. */
function nodes(state: EditorState) {
  const found: string[] = []
  // The huge time limit lets the parse reach the end of the document, since a partial tree would
  // make comparisons meaningless.
  ensureSyntaxTree(state, state.doc.length, 1e9)!.iterate({
    enter: ({name, from, to}) => void found.push(`${name} ${from}-${to}`),
  })
  return found.join("\n")
}

/**
 * The bar separates the pieces, so those that contain one themselves are appended afterwards.
 */
const pieces =
  "text|\n|\n\n|# heading|- item\n|  - nested\n|1. one\n|> quote\n|```\n|~~~js\n|$$\n|$$ a $$|<div>\n|</div>\n|[a]: b\n|    deep\n|**|\t|<!--|-->|***\n|a: b\n|---\n|---"
    .split("|")
    .concat("| a | b |\n", "| - | - |\n", "[[a|b]]")

it("gives the same tree after any edits as a parse from the start", () => {
  // A fixed seed makes each run produce the same documents and edits, so a failure can be
  // repeated. The products stay below 2^53 and are therefore exact.
  let seed = 3
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  const text = (count: number) => Array.from({length: count}, () => pieces[random(pieces.length)]).join("")
  for (let round = 0; round < 40; round++) {
    let state = EditorState.create({doc: text(random(1500)), extensions: language})
    // Parsing once up front gives the first edit a tree to reuse.
    nodes(state)
    for (let step = 0; step < 40; step++) {
      const changes = Array.from({length: 1 + random(2)}, () => {
        const from = random(state.doc.length + 1)
        // The product is often 0, which makes a pure insertion; at most 22 characters are
        // replaced.
        const to = Math.min(state.doc.length, from + random(3) * random(12))
        return {from, to, insert: text(random(3))}
      })
      state = state.update({changes}).state
      // Now and then an edit comes before the one before it was parsed.
      if (random(5))
        expect(nodes(state)).toBe(nodes(EditorState.create({doc: state.doc, extensions: language})))
    }
  }
})

it.each([
  ["a list without its indentation", "|    |- a\n- b"],
  ["a quote without its indentation", "|   | > a"],
  ["an item's text on a line of its own", "- ||    - a", "\n"],
])("reads what is left of an edited line anew: %s", (_name, marked, insert = "") => {
  // The bars enclose what the edit replaces: "- ||    - a" removes nothing and puts a line break
  // after "- ".
  const [before = "", removed = "", after = ""] = marked.split("|")
  let state = EditorState.create({doc: before + removed + after, extensions: language})
  nodes(state)
  state = state.update({
    changes: {from: before.length, to: before.length + removed.length, insert},
  }).state
  expect(nodes(state)).toBe(nodes(EditorState.create({doc: state.doc, extensions: language})))
})

it("reads only some items of a long list anew, wherever in it somebody writes", () => {
  const itemsOf = (tree: Tree) => {
    const items = new Set<Tree>()
    // A set of tree objects, not of positions, because items behind an edit shift even when they
    // are reused.
    tree.iterate({enter: ({name, node}) => void (name === "ListItem" && items.add(node.tree!))})
    return items
  }
  const item = "- item\n"
  let state = EditorState.create({doc: item.repeat(1000), extensions: language})
  let known = new Set<Tree>()
  /** How many items of the tree that reaches this far weren't in the one before. */
  const newItems = (end: number) => {
    const items = itemsOf(ensureSyntaxTree(state, end, 1e9)!)
    // Makes sure that the tree holds the whole list, or a low count of new items would prove
    // nothing.
    expect(items.size).toBe(1000)
    const count = [...items].filter(item => !known.has(item)).length
    known = items
    return count
  }
  // Only what shows is asked for at first.
  expect(newItems(50)).toBe(1000)
  // Asking for the rest must not replace items that the first, shorter request already produced.
  expect(newItems(state.doc.length)).toBe(0)
  for (const place of [2, 500, 998]) {
    // Each item is 7 characters long, so place 2 gives offset 18, inside the word: "- itxem".
    state = state.update({changes: {from: place * item.length + 4, insert: "x"}}).state
    expect(newItems(state.doc.length)).toBeLessThan(10)
  }
})

it("keeps a paragraph that somebody writes behind: a picture may stand in it as text", () => {
  const paragraphOf = (state: EditorState) =>
    ensureSyntaxTree(state, state.doc.length, 1e9)!.topNode.firstChild!.tree
  // The address makes this paragraph long, while the edit below only touches the short one after
  // it.
  const picture = `![](data:${"x".repeat(200)})`
  const state = EditorState.create({doc: `${picture}\n\ntext`, extensions: language})
  const paragraph = paragraphOf(state)
  const edited = state.update({changes: {from: state.doc.length, insert: "x"}}).state
  // Identity matters here: an equal but newly built tree would fail.
  expect(paragraphOf(edited)).toBe(paragraph)
})
