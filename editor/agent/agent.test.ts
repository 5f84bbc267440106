/*
 * Checks the agent's side of the editor, from reading a document to the fate of a proposed change.
 * Many cases parse a short text with one shared parser and compare ids, offsets or whole texts, so
 * that an expected string also pins down the line breaks. The proposal cases follow the path of an
 * edit: it is placed among blocks or captures, resolved to operations on offsets, and applied
 * either at once or out of the review state after a change by the user. Receipts, plugin links,
 * embeds and Markdown validation are then tested by themselves.
 */
import {type ChangeSpec, EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {MarkdownParser} from "../markdown"
import {applyRawEdits, RawText, rawTextField} from "../syntax/raw-text"
import {Captures} from "./captures"
import {blockRange, headingTree, searchBlocks, sectionEnd} from "./document-reads"
import {type ProposedEdit, placeEdit, resolveEdits} from "./proposals"
import {ReviewProposalTracker} from "./receipts"
import {parsePluginEmbed, pluginLinkMarkdown, pluginReferenceForLink} from "./references"
import {reviewField, reviewOf, setReview} from "./review-state"
import {resolveTextRange} from "./text-range"
import {TrackedBlocks} from "./tracked-blocks"
import {validateMarkdown} from "./validate-markdown"

const parser = new MarkdownParser()

function read(raw: string) {
  const text = RawText.read(raw)
  // A block's id is its index here, so the tests can name blocks "0", "1" and so on.
  const blocks = parser.blocks(text.text).map((block, index) => ({...block, id: `${index}`}))
  return {text, blocks}
}

describe("block ids", () => {
  /** The ids of the blocks before and after a change, as letters. */
  function follow(before: string, ...changes: {from: number; to?: number; insert?: string}[]) {
    const blocks = new TrackedBlocks()
    let state = EditorState.create({doc: before})
    const names = new Map<string, string>()
    const list = () =>
      blocks
        .read(state.doc, () => parser.blocks(state.doc.toString()))
        .map(({id}) => {
          // Letters go by first appearance: the three blocks of the old text are a, b and c, and
          // the first id that wasn't there before becomes d.
          if (!names.has(id)) names.set(id, String.fromCharCode(97 + names.size))
          return names.get(id)
        })
        .join("")
    const old = list()
    for (const change of changes) {
      const transaction = state.update({changes: change})
      // The blocks aren't read between two changes, so the tracker has to carry its ids through
      // several changes in a row. Each change counts its offsets in the text that the one before
      // it has left.
      blocks.follow(transaction.changes)
      state = transaction.state
    }
    return `${old} ${list()}`
  }

  // The blocks start at 0, 5 and 10, and an id stays with the start of its block. A paragraph put
  // in at 5 therefore takes over b, and the block that it pushes down becomes d. In the last case
  // the change covers 4 to 7, which swallows the start at 5, so that the block there gets a new
  // id.
  it.each([
    [
      "typing in a block and before it",
      [
        {from: 6, insert: "x"},
        {from: 0, insert: "y"},
      ],
      "abc abc",
    ],
    ["a block put in front", [{from: 5, insert: "new\n\n"}], "abc abdc"],
    ["a deleted block", [{from: 5, to: 10}], "abc ac"],
    ["two blocks joined", [{from: 3, to: 5}], "abc ac"],
    ["a start that was replaced", [{from: 4, to: 7, insert: "\nx"}], "abc adc"],
  ])("follow %s", (_, changes, ids) => expect(follow("one\n\ntwo\n\nend", ...changes)).toBe(ids))
})

it("captures hold while their text does; a caret holds on", () => {
  const captures = new Captures()
  const caret = captures.add({from: 5, to: 5, kind: "selection"})
  const selection = captures.add({from: 1, to: 3, kind: "selection"})
  // It lies where the caret does but is of another kind, so it gets an id of its own and is
  // dropped by the change below, though it is empty.
  const range = captures.add({from: 5, to: 5, kind: "range"})
  expect(captures.add({from: 1, to: 3, kind: "selection"})).toBe(selection)
  captures.follow(EditorState.create({doc: "0123456789"}).changes({from: 0, insert: "ab"}))
  expect(captures.get(caret)).toMatchObject({from: 7, to: 7})
  // `get` is passed without its object, which works because it is an arrow function held in a
  // field.
  expect([selection, range].map(captures.get)).toEqual([undefined, undefined])
})

it("reads sections, headings and matches", () => {
  // The blocks are 0 "# A", 1 "text", 2 "### B", 3 "İ Straße" and 4 "# C". B skips a level and
  // still belongs to A, whose section ends with block 3.
  const reading = read("# A\n\ntext\n\n### B\n\nİ Straße\n\n# C\n")
  expect(headingTree(reading)).toMatchObject([{title: "A", children: [{title: "B"}]}, {title: "C"}])
  expect(blockRange(reading, "0", sectionEnd(reading, "0")).markdown).toBe("# A\n\ntext\n\n### B\n\nİ Straße")
  expect(sectionEnd(reading, "4")).toBe("4")
  expect(() => sectionEnd(reading, "1")).toThrow("Use a heading block ID")
  expect(() => blockRange(reading, "1", "0")).toThrow("Invalid document block range")
  // The match begins fewer than 60 characters into the block, so the excerpt is cut off at neither
  // end and shows the whole block.
  expect(searchBlocks(reading, "straße", 5)).toEqual([{blockId: "3", excerpt: "İ Straße"}])
})

describe("text ranges", () => {
  // The emoji takes two UTF-16 units, and the line feeds at the end make the text long enough to
  // ask for more than 200 lines.
  const {doc} = RawText.read(`one\r\n\u{1f600}x\r\n${"\n".repeat(300)}`)
  const at = (line: number, column: number) => ({line, column})
  const resolve = (start = at(1, 1), end = start, baseRevision = 1) =>
    resolveTextRange(doc, 1, {baseRevision, start, end})

  it("count lines and columns from 1", () => {
    expect(resolve(at(1, 2), at(2, 3))).toEqual({from: 1, to: 6})
    // Column 4 is the place behind the last character of "one"; column 5, which is refused below,
    // would be past the line.
    expect(resolve(at(1, 4))).toEqual({from: 3, to: 3})
  })

  // Rows without an end or a revision fall back on the defaults of `resolve`: an empty range at
  // the current revision. An end before its start gets the same message as a range that is too
  // long.
  it.each([
    ["Document changed", at(1, 1), at(1, 1), 0],
    ["Invalid text position", at(0, 1)],
    ["Invalid text column", at(1, 5)],
    ["splits a Unicode character", at(2, 2)],
    ["at most 200 lines", at(1, 1), at(201, 1)],
    ["at most 200 lines", at(2, 1), at(1, 1)],
  ] as const)("%s", (message, start, end?, revision?) =>
    expect(() => resolve(start, end, revision)).toThrow(message),
  )
})

describe("a proposal", () => {
  /** The edits of a proposal at their places; blocks are called by their number. */
  function place(raw: string, edits: readonly ProposedEdit[]) {
    const {text, blocks} = read(raw)
    const targets = {
      text,
      blocks: () => blocks,
      parse: (markdown: string) => parser.blocks(markdown),
      capture: (id: string) => {
        // "4-7" gives the stretch from 4 to 7, and a single number such as "0" gives a caret,
        // because `to` falls back on `from`.
        const [from = 0, to = from] = id.split("-").map(Number)
        return {from, to, kind: "selection" as const}
      },
    }
    const operations = resolveEdits(text, edits, edit => placeEdit(targets, edit))
    // The state starts from the same `RawText` that the edits were resolved against, so their
    // offsets fit it.
    const extensions = [rawTextField.init(() => text), reviewField]
    return {operations, state: EditorState.create({doc: text.doc, extensions})}
  }
  /** The text after the edits of a proposal. */
  function propose(raw: string, ...edits: ProposedEdit[]) {
    const {state, operations} = place(raw, edits)
    return applyRawEdits(state, operations).after
  }
  const above = (blockId: string): ProposedEdit => ({type: "insertBefore", blockId, markdown: "X"})
  const below = (blockId: string): ProposedEdit => ({type: "insertAfter", blockId, markdown: "X"})

  // In "a\n- b" the line above the list isn't blank, so the insertion brings an empty line for
  // that side as well. In the case of text beside other blocks, "A" would run into the paragraphs
  // around it and gets an empty line on both sides, while "## B" remains a block by itself and
  // gets none. Captured places count in the text before the proposal: 4-7 still means "two"
  // although another edit inserts at 0.
  it.each([
    ["a block in front", "a\r\n\r\nb", [above("1")], "a\r\n\r\nX\r\n\r\nb"],
    ["a block behind", "a\r\n\r\nb", [below("0")], "a\r\n\r\nX\r\n\r\nb"],
    ["a block between a heading and its text", "# a\nb", [below("0")], "# a\n\nX\n\nb"],
    ["a block before a list under a text", "a\n- b", [above("1")], "a\n\nX\n\n- b"],
    ["nothing before front matter", "---\na: 1\n---\n\nb", [above("0")], "---\na: 1\n---\n\nX\n\nb"],
    [
      "other text for blocks",
      "a\n\nb\n\nc",
      [
        {type: "deleteBlock", blockId: "0"},
        {type: "replaceBlock", blockId: "1", markdown: "B"},
      ],
      "\n\nB\n\nc",
    ],
    [
      "another list, and leaves the line below it blank",
      "- milk\r\n- eggs\r\n\r\nCall Ann\r\n",
      [{type: "replaceBlock", blockId: "0", markdown: "- tea\n- rice"}],
      "- tea\r\n- rice\r\n\r\nCall Ann\r\n",
    ],
    [
      "text beside other blocks, which it doesn't join",
      "text\n# a\nmore\n## b\nend",
      [
        {type: "replaceBlock", blockId: "1", markdown: "A"},
        {type: "replaceBlock", blockId: "3", markdown: "## B"},
      ],
      "text\n\nA\n\nmore\n## B\nend",
    ],
    [
      "text at captured places",
      "one two",
      [
        {type: "insertAtCursor", cursorId: "0", markdown: "a "},
        {type: "replaceSelection", selectionId: "4-7", markdown: "b"},
      ],
      "a one b",
    ],
  ] as const)("puts %s", (_, text, edits, result) => expect(propose(text, ...edits)).toBe(result))

  /** The text when the user changes it first and then accepts an edit; nothing when the edit has gone. */
  function acceptAfter(changes: ChangeSpec, raw: string, edit: ProposedEdit) {
    const {state, operations} = place(raw, [edit])
    // The edit goes into the review state first, since it is there that it follows the user's
    // change.
    const shown = state.update({effects: setReview.of({operations, locale: "en"})}).state
    const changed = shown.update({changes}).state
    const left = reviewOf(changed)?.operations
    return left && applyRawEdits(changed, left).after
  }
  const anew: ProposedEdit = {type: "replaceBlock", blockId: "1", markdown: "X"}

  // Block 1 is the "b" from 3 to 4. Two rows insert at 4: "\n\ny" begins another paragraph and
  // leaves the edit alone, whereas "y" becomes part of the block and ends it. An insertion below
  // block 0 waits at 1, so deleting 0 to 3 takes away the text on both sides of it.
  it.each([
    ["the text before it", anew, {from: 0, insert: "y"}, "ya\n\nX\n\nc"],
    ["a paragraph right behind it", anew, {from: 4, insert: "\n\ny"}, "a\n\nX\n\ny\n\nc"],
    ["the text that it comes below", below("0"), {from: 1, insert: "y"}, "ay\n\nX\n\nb\n\nc"],
    ["a paragraph where it is to come", below("0"), {from: 1, insert: "\n\ny"}, "a\n\nX\n\ny\n\nb\n\nc"],
    ["the text that it comes above", above("1"), {from: 3, insert: "y"}, "a\n\nX\n\nyb\n\nc"],
    ["its own text", anew, {from: 4, insert: "y"}, undefined],
    ["a line joined to its own", anew, {from: 4, to: 6}, undefined],
    ["all around its place", below("0"), {from: 0, to: 3}, undefined],
  ] as const)("keeps its place when the user changes %s", (_, edit, changes, result) =>
    expect(acceptAfter(changes, "a\n\nb\n\nc", edit)).toBe(result),
  )

  // The first pair overlaps because both edits start at 0, even though the insertion is empty
  // there. "0-1" is a selection with text in it, which can't serve as a cursor.
  it.each([
    ["Edits overlap", [above("0"), {type: "replaceBlock", blockId: "0", markdown: ""}]],
    ["Unknown block ID", [above("9")]],
    ["Selection is stale", [{type: "insertAtCursor", cursorId: "0-1", markdown: ""}]],
    ["Invalid edit count", []],
    ["Invalid Markdown edit", [{type: "insertBefore", blockId: "0"} as unknown as ProposedEdit]],
  ] as const)("is refused: %s", (message, edits) =>
    expect(() => propose("a", ...(edits as readonly ProposedEdit[]))).toThrow(message),
  )
})

it("receipts tell how a review has gone", () => {
  const tracker = new ReviewProposalTracker()
  const {proposalId} = tracker.start({documentId: "a", revision: 1}, 3)
  tracker.advance({rejected: 1}, 1)
  expect(tracker.get(proposalId)).toMatchObject({status: "pending_review", remaining: 2, applied: false})
  // Nothing remains after 1 rejected and 2 accepted edits, but 2 of 3 is only a part.
  tracker.advance({accepted: 2}, 2)
  expect(tracker.get(proposalId)).toMatchObject({
    status: "partially_accepted",
    reviewPending: false,
    appliedRevision: 2,
  })
  const next = tracker.start({documentId: "a", revision: 2}, 1)
  tracker.start({documentId: "a", revision: 2}, 1)
  expect(tracker.get(next.proposalId).status).toBe("cancelled")
  // With these there have been 103 receipts, of which the newest 100 are kept, so the first one is
  // gone.
  for (let count = 0; count < 100; count++) tracker.start({documentId: "a", revision: 2}, 1)
  expect(() => tracker.get(proposalId)).toThrow("Unknown review proposal")
})

// The extension matches in any case, and a drive letter isn't taken for the scheme of a web
// address. "%E0" is no complete UTF-8 sequence and can't be decoded.
it.each([
  ["notes/a%20b.DRAW", "notes/a b.DRAW"],
  ["C:/a.draw", "C:/a.draw"],
  ["https://x.org/a.draw", undefined],
  ["%E0.draw", undefined],
  ["a.md", undefined],
])("finds the plugin of %s", (target, src) =>
  expect(pluginReferenceForLink(target, "", [{id: "draw", supportedExtensions: [".draw"]}])?.src).toBe(src),
)

it("writes a plugin's file as a link that leads to it", () => {
  const src = "my drawings\\50% (a]b) #1.draw"
  const link = pluginLinkMarkdown({src})
  // The label is the file name with its bracket escaped. In the target, spaces, "%", "#" and
  // parentheses are percent-encoded, as they would otherwise end the target or change its meaning.
  expect(link).toBe("[50% (a\\]b) #1.draw](my%20drawings/50%25%20%28a]b%29%20%231.draw)")
  const inline = parser.blocks(link)[0]!.tokens.find(({type}) => type === "inline")!
  const target = inline.children!.find(({type}) => type === "link_open")!.attrGet("href")!
  // Comparing the decoded address leaves the parser free to escape further characters by itself.
  expect(decodeURIComponent(`${target}`)).toBe(src.replace("\\", "/"))
})

// Unknown properties are dropped, while a wrong one spoils the whole embed: a capital in the
// plugin's id, a blank path, a line break in the path or a title that is no string.
it.each([
  [
    {plugin: "draw", src: "a.draw", title: "A", more: 1},
    {plugin: "draw", src: "a.draw", title: "A"},
  ],
  [{plugin: "Draw", src: "a.draw"}, undefined],
  [{plugin: "draw", src: " "}, undefined],
  [{plugin: "draw", src: "a\nb"}, undefined],
  [{plugin: "draw", src: "a", title: 1}, undefined],
  [null, undefined],
])("reads the embedded file %j", (embed, expected) =>
  expect(parsePluginEmbed(JSON.stringify(embed))).toEqual(expected),
)

describe("Markdown that somebody wants to propose", () => {
  const fence = "An unclosed code fence was found."
  const markers = "PlantUML start/end markers do not match."
  const unchecked = "PlantUML rendering and compilation were not performed."

  // A fence is closed only by the same character, at least as often, with nothing but blanks
  // behind it. Three backticks thus don't close four, and "``` x" closes nothing.
  it.each([
    ["# a\r\n\r\nb", []],
    ["````\n```\n", [fence]],
    ["```\n``` x\n~~~\n", [fence]],
    ["~~~\n~~~~ \n", []],
    ["```plantuml\n@startuml\n@enduml\n```", [unchecked]],
    ["```PlantUML\n@startuml\n```", [markers, unchecked]],
  ])("%j", (markdown, warnings) => {
    const result = validateMarkdown(markdown, parser)
    expect(result.warnings).toEqual(warnings)
    // The note that PlantUML wasn't rendered is no error, so a text with that warning alone is
    // still valid.
    expect(result.valid).toBe(warnings.every(warning => warning === unchecked))
  })

  it("is told as what it would become", () =>
    expect(validateMarkdown("# a\r\n<p>b</p>", parser).blockTypes).toEqual(["heading", "html_block"]))
})
