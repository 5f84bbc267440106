/*
 * Checks which blank lines show as empty paragraphs, where one list looks like several, and when a
 * line holds a bare list marker. Each case builds a fresh editor state from a short text, with the
 * visual mode and math switched on. The cases then query that state and its parsed tree directly,
 * without an editor view.
 */
import {ensureSyntaxTree} from "@codemirror/language"
import {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown"
import {markdownLanguage} from "../language/markdown-language"
import {isList} from "../nodes"
import {hardBreaksField} from "../state/hard-breaks"
import {mathEnabledFacet, visualModeFacet} from "../state/modes"
import {blankRunAt} from "./blank-runs"
import {bareListMarkerLine, listSegmentAt} from "./lists"

const language = markdownLanguage(normalizeSyntaxOptions())

function read(text: string) {
  const extensions = [language, hardBreaksField, visualModeFacet.of(true), mathEnabledFacet.of(true)]
  const state = EditorState.create({doc: text, extensions})
  // Parsing gets up to a second to reach the end of the text; without a finished tree this throws
  // instead of testing a partial one.
  return {state, top: ensureSyntaxTree(state, text.length, 1000)!.topNode}
}

/** A character a line: "_" an empty paragraph, "·" a collapsed blank line, "x" any other. */
function shownLines(text: string) {
  const {state, top} = read(text)
  return Array.from({length: state.doc.lines}, (_, index) => {
    const run = blankRunAt(state, index + 1, top)
    return run ? (run.keep ? "_" : "·") : "x"
  }).join("")
}

describe("blank lines", () => {
  it.each([
    ["one separates two blocks", "a\n\nb", "x·x"],
    ["so do two", "a\n\n\nb", "x··x"],
    ["every further pair is an empty paragraph", "a\n\n\n\nb", "x·_·x"],
    ["four hold one", "a\n\n\n\n\nb", "x·_··x"],
    ["five hold two", "a\n\n\n\n\n\nb", "x·_·_·x"],
    ["they show at the document's start", "\n\na", "_·x"],
    ["an empty document is one empty paragraph", "", "_"],
    ["one line feed at the end separates", "a\n", "x·"],
    ["two are an empty paragraph", "a\n\n", "x·_"],
    ["they show between the blocks of a quote", "> a\n>\n>\n>\n> b", "x·_·x"],
    ["none shows within a list item", "- a\n\n\n\n  b", "x···x"],
    ["they show between two items", "- a\n\n\n\n- b", "x·_·x"],
    ["code keeps its own", "```\na\n\n\n\nb\n```", "xxxxxxx"],
  ])("%s", (_name, text, expected) => expect(shownLines(text)).toBe(expected))
})

describe("lists", () => {
  function segments(text: string) {
    const {state, top} = read(text)
    const list = top.getChild("BulletList")!
    expect(isList(list)).toBe(true)
    const starts = [...text.matchAll(/- /g)].map(({index}) => listSegmentAt(state, list, index)!)
    // Items of one segment get the same cached object, so the set drops repeats by identity.
    return [...new Set(starts)].map(({from, to}) => text.slice(from, to))
  }

  it("look like two where an empty paragraph shows between their items", () => {
    expect(segments("- a\n- b\n\n\n\n- c")).toEqual(["- a\n- b", "- c"])
    expect(segments("- a\n\n\n- b")).toEqual(["- a\n\n\n- b"])
  })

  it("have no bullet yet where only the marker stands", () => {
    const bareLine = (text: string) => {
      const {state} = read(text)
      return bareListMarkerLine(state, text.length)?.number
    }
    expect(bareLine("- a\n-")).toBe(2)
    // The blank after the marker means the marker no longer ends the line.
    expect(bareLine("- a\n- ")).toBeUndefined()
    expect(bareLine("> - a\n> -")).toBeUndefined()
  })
})
