/*
 * Brings an editor state to a text written elsewhere, and checks where the selection lands and
 * what undo does afterwards. Bars in the sample strings stand for the selection: they are turned
 * into a state and written back from one, so that text and caret are compared as a single string.
 * The last test works without an editor and checks on random texts that the differences found turn
 * one text exactly into the other.
 */
import {history, undo} from "@codemirror/commands"
import {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {applyDocumentChanges} from "../../../packages/core/documents"
import {compareTexts, rawTextField, synchronization} from "."
import {wholeDifferences} from "./compare-texts"

/** A text with "|" at the caret, or at both ends of the selection. */
function open(marked: string) {
  // One bar gives two parts and a caret, two bars give three parts and a selection. "x\n|one
  // two|\ny" has its anchor at 2 and its head at 9.
  const [before = "", ...rest] = marked.split("|")
  const anchor = before.length
  const head = rest.length > 1 ? anchor + rest[0]!.length : anchor
  return EditorState.create({
    doc: before + rest.join(""),
    selection: {anchor, head},
    extensions: [rawTextField, history()],
  })
}

function show({doc, selection: {main}}: EditorState) {
  // A caret gets one bar, since an empty middle part would add a second. The direction of a
  // selection is not shown.
  const parts = [doc.sliceString(0, main.from), ...(main.empty ? [] : [doc.sliceString(main.from, main.to)])]
  return [...parts, doc.sliceString(main.to)].join("|")
}

/**
 * The new text must differ from the present one, or there is no transaction to apply. With the
 * default undo setting the change stays out of the history.
 */
const synchronize = (state: EditorState, text: string) => state.update(synchronization(state, text)!).state

describe("what another program writes leaves the caret where it was in the text", () => {
  it.each([
    ["between two changes", "alpha\n\nbeta one|\n\ngamma\n", "ALPHA\n\nbeta one|\n\nGAMMA\n"],
    ["in a changed line", "The  cat sat| on  the mat .", "The cat sat| on the mat."],
    ["in a word that changes", "a colour|less text", "a color|less text"],
    ["at the end of a line, before new ones", "one|", "one|\ntwo\n"],
    ["at the start of a line, behind new ones", "one\n\n|two", "one\n\nnew\n\n|two"],
    ["at the start of the text, behind new ones", "|one", "---\ndate: 1\n---\n|one"],
    ["on the empty last line, behind new ones", "one\n|", "one\ntwo\n|"],
    ["between Chinese characters", "他昨天去了|北京，今天回来", "他今天去了|北京，明天回来"],
    [
      "in a paragraph that is wrapped anew",
      "one two three four| five\nsix",
      "one two\nthree four|\nfive six",
    ],
    ["where its line goes", "one\ntw|o\nthree", "one\n|three"],
    ["around a selection", "x\n|one two|\ny", "X\n|one two|\nY"],
  ])("%s", (_, before, after) => {
    // The expected string without its bars is what the other program writes. Where "two" is
    // deleted around the caret, the caret falls from 6 to 4, the start of "three".
    expect(show(synchronize(open(before), after.replaceAll("|", "")))).toBe(after)
  })
})

it("what was deleted comes back in its own paragraph, after changes around it", () => {
  let state = open("alpha\n\nbeta| kept|\n\ngamma")
  state = state.update(state.replaceSelection("")).state
  state = synchronize(state, "ALPHA\n\nbeta\n\nGAMMA")
  // Undo passes over the synchronisation and takes back the deletion, whose place has been mapped
  // through the changes of the other paragraphs.
  undo({state, dispatch: transaction => (state = transaction.state)})
  expect(state.doc.toString()).toBe("ALPHA\n\nbeta kept\n\nGAMMA")
})

describe("undo takes back what was typed, and nothing that others wrote meanwhile", () => {
  // Brackets enclose what is typed. " common" and " comma" share letters: if only the differing
  // ones were replaced, undo would pull the shared ones out of the other program's word. Where the
  // typed text is gone already, undo has nothing left to remove.
  it.each([
    ["a word in the middle that they removed", "one[ mine] two", "one two", "one two"],
    ["a paragraph that they removed", "one[\n\nmine]\n\ntwo", "one\n\ntwo", "one\n\ntwo"],
    ["a word like theirs in its place", "one[ common]", "one comma cones", "one comma cones"],
    ["a word in place of which they have lines", "one[ mine]", "one\n\nlogged 1", "one\n\nlogged 1"],
    [
      "a word in a text that they format and shorten",
      "Set a b\n\nSet c d\n\nSet e f[ mine]\n\nSet g h",
      "SET a b\n\nSET e f mine\n\nSET g h",
      "SET a b\n\nSET e f\n\nSET g h",
    ],
  ])("%s", (_, typed, theirs, expected) => {
    // Relies on exactly one pair of brackets, which gives three parts.
    const [before, mine, after] = typed.split(/[[\]]/) as [string, string, string]
    let state = open(`${before}|${after}`)
    state = state.update(state.replaceSelection(mine)).state
    state = synchronize(state, theirs)
    undo({state, dispatch: transaction => (state = transaction.state)})
    expect(state.doc.toString()).toBe(expected)
  })
})

it("finds the differences of any two texts", () => {
  let seed = 11
  const random = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit
  const pieces = ["\n", "\n\n", " ", "one", "two", "three", "ab", ".", "好", "😀", "😁", "é"]
  // The two emoji share the first half of their surrogate pairs, so a comparison by code units
  // could cut between the halves.
  const write = (length: number) => Array.from({length}, () => pieces[random(pieces.length)])
  for (let round = 0; round < 3_000; round++) {
    const before = write(random(40))
    // About three texts in four start as a copy and get up to five small edits; the rest are
    // unrelated to the first text.
    const after = random(4) ? [...before] : write(random(40))
    for (let edits = random(6); edits > 0; edits--)
      after.splice(random(after.length + 1), random(3), ...write(random(3)))
    const [a, b] = [before.join(""), after.join("")]
    const differences = compareTexts(a, b)
    // Both forms must be exact: the fine differences, by which the selection is mapped, and the
    // whole ones, which become the change of the document.
    for (const stretches of [differences, wholeDifferences(a, b, differences)]) {
      const changes = stretches.map(({fromA, toA, fromB, toB}) => ({
        from: fromA,
        to: toA,
        insert: b.slice(fromB, toB),
      }))
      expect(applyDocumentChanges(a, [changes])).toBe(b)
      // True for an offset between the two halves of a surrogate pair. At offset 0 the slice never
      // holds a pair, so the start of the text passes.
      const isInCharacter = (at: number) => /^[\ud800-\udbff][\udc00-\udfff]/.test(a.slice(at - 1, at + 1))
      for (const {from, to} of changes) expect([from, to].filter(isInCharacter)).toEqual([])
    }
  }
})
