/*
 * Checks incremental parsing against parsing from scratch. Documents are put together from
 * Markdown fragments and edited at random, and the tree that the editor state has carried through
 * the edits must equal that of a new state with the same text. Trees are compared as text, one
 * line per node. The random numbers come from a fixed seed, so each run repeats the same documents
 * and edits.
 */
import {ensureSyntaxTree, type LanguageSupport, syntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import type {Tree} from "@lezer/common"
import {expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../syntax-options"
import {markdownLanguage} from "./language"

const language: LanguageSupport = markdownLanguage(normalizeSyntaxOptions())

function nodes(tree: Tree) {
  const found: string[] = []
  tree.iterate({enter: ({name, from, to}) => void found.push(`${name} ${from}-${to}`)})
  return found.join("\n")
}

/**
 * The huge time limit, in milliseconds, keeps the parser from stopping before the end of the
 * document.
 */
const parsed = (state: EditorState) => nodes(ensureSyntaxTree(state, state.doc.length, 1e9)!)

/**
 * Some pieces have no line break, so they run into whatever follows and form lines that nobody
 * would write by hand.
 */
const pieces = [
  "text",
  "\n",
  "\n\n",
  "# heading",
  "- item\n",
  "  - nested\n",
  "1. one\n",
  "> quote\n",
  "```\n",
  "~~~js\n",
  "$$\n",
  "$$ a $$",
  "| a | b |\n",
  "| - | - |\n",
  "---\n",
  "---",
  "<div>\n",
  "</div>\n",
  "[a]: b\n",
  "    indented\n",
  "**",
  "\t",
  "<!--",
  "-->",
  "***\n",
  "a: b\n",
]

it("gives the same tree after any edits as a parse from the start", () => {
  let seed = 3
  const random = (limit: number) => {
    // The product stays below 2^53 and is therefore exact. From seed 3 the first value is 144813,
    // so random(1500) gives 813 pieces for the first document.
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  const text = (count: number) => Array.from({length: count}, () => pieces[random(pieces.length)]).join("")
  for (let round = 0; round < 400; round++) {
    let state = EditorState.create({doc: text(random(1500)), extensions: language})
    // A full parse up front gives the edits a finished tree to reuse.
    parsed(state)
    for (let step = 0; step < 40; step++) {
      // One or two changes, both with positions in the document before the step. Each removes up
      // to 22 characters and inserts up to two pieces.
      const changes = Array.from({length: 1 + random(2)}, () => {
        const from = random(state.doc.length + 1)
        return {from, to: Math.min(state.doc.length, from + random(3) * random(12)), insert: text(random(3))}
      })
      const before = state
      state = state.update({changes}).state
      // About one step in five goes unchecked, so that a later comparison follows several edits at
      // once.
      if (random(5)) {
        const tree = parsed(state)
        const fresh = parsed(EditorState.create({doc: state.doc, extensions: language}))
        if (tree !== fresh) {
          const a = tree.split("\n"),
            b = fresh.split("\n")
          const at = b.findIndex((line, index) => line !== a[index])
          console.log(round, step, JSON.stringify(changes), a.slice(0, 9), b.slice(0, 9))
          const p = Number(/\d+/.exec(b[at]!)![0])
          console.log(
            JSON.stringify(state.sliceDoc(p - 60, p + 60)),
            JSON.stringify(before.sliceDoc(p - 60, p + 60)),
          )
        }
        expect(tree === fresh).toBe(true)
      }
    }
  }
  void syntaxTree
})
