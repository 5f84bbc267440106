import {ensureSyntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import {expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import {markdownLanguage} from "./markdown-language"

const language = markdownLanguage(normalizeSyntaxOptions())

/** All nodes of a state's tree with their places. */
function nodes(state: EditorState) {
  const found: string[] = []
  ensureSyntaxTree(state, state.doc.length, 1e9)!.iterate({
    enter: ({name, from, to}) => void found.push(`${name} ${from}-${to}`),
  })
  return found.join("\n")
}

const pieces =
  "text|\n|\n\n|# heading|- item\n|  - nested\n|1. one\n|> quote\n|```\n|~~~js\n|$$\n|$$ a $$|<div>\n|</div>\n|[a]: b\n|    deep\n|**|\t|<!--|-->|***\n|a: b\n|---\n|---"
    .split("|")
    .concat("| a | b |\n", "| - | - |\n", "[[a|b]]")

it("gives the same tree after any edits as a parse from the start", () => {
  let seed = 3
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  const text = (count: number) => Array.from({length: count}, () => pieces[random(pieces.length)]).join("")
  for (let round = 0; round < 40; round++) {
    let state = EditorState.create({doc: text(random(1500)), extensions: language})
    nodes(state)
    for (let step = 0; step < 40; step++) {
      const changes = Array.from({length: 1 + random(2)}, () => {
        const from = random(state.doc.length + 1)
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
