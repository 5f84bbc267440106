/*
 * Runs the state fields through real transactions without a view, then checks what they hold and
 * which blocks the parser finds. A session keeps the latest state; each step replaces it and
 * parses the result, since some fields look at the syntax tree from before a change. The user
 * event matters as much as the text: the same characters count differently when typed, pasted or
 * brought back by undo.
 */
import {history, redo, undo} from "@codemirror/commands"
import {ensureSyntaxTree, syntaxTree} from "@codemirror/language"
import {EditorState, type TransactionSpec} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown"
import {markdownLanguage} from "../language/markdown-language"
import {clearDraftFence, draftFence, draftFenceField, draftMaskedDocument} from "./draft-fence"
import {frontMatterMaskedDocument, frontMatterTypingField, isFrontMatterPending} from "./front-matter-typing"
import {addHardBreak, hardBreakHistory, hardBreaksField} from "./hard-breaks"
import {mathEnabledFacet, visualModeFacet} from "./modes"
import {setSourceRange, sourceRangeField, sourceRangeOf} from "./source-range"

/**
 * The group delay of 0 keeps changes made in quick succession as separate undo steps.
 */
const extensions = [
  visualModeFacet.of(true),
  mathEnabledFacet.of(true),
  history({newGroupDelay: 0}),
  draftFenceField,
  frontMatterTypingField,
  hardBreaksField,
  hardBreakHistory,
  sourceRangeField,
  markdownLanguage(normalizeSyntaxOptions()),
]

/** A state that text is typed into, its caret at "|". */
class Session {
  state: EditorState

  constructor(text: string) {
    // Without a "|" the index is -1, and the caret goes to 0.
    const anchor = Math.max(0, text.indexOf("|"))
    this.state = EditorState.create({doc: text.replace("|", ""), selection: {anchor}, extensions})
    this.parse()
  }

  /**
   * The huge time limit, in milliseconds, lets the parser reach the end of the document.
   */
  private parse = () => void ensureSyntaxTree(this.state, this.state.doc.length, 1e9)

  dispatch = (...specs: TransactionSpec[]) => {
    this.state = this.state.update(...specs).state
    this.parse()
  }

  type(text: string) {
    // One transaction per character: in "```js" the third backtick begins the draft, and "j" and
    // "s" then have to keep it.
    for (const character of text)
      this.dispatch({...this.state.replaceSelection(character), userEvent: "input.type"})
    return this
  }

  run(command: typeof undo) {
    command({state: this.state, dispatch: transaction => (this.state = transaction.state)})
    this.parse()
  }

  get blocks() {
    // Only top-level blocks: a fence in a list or quote doesn't appear here.
    const names: string[] = []
    for (let node = syntaxTree(this.state).topNode.firstChild; node; node = node.nextSibling)
      names.push(node.name)
    return names
  }
}

describe("a fence that is being typed", () => {
  it.each(["```js", "~~~~", "- ```", "> ```"])("%s swallows nothing until it is finished", typed => {
    const session = new Session("|\n\n# Title\n\ntext").type(typed)
    expect(session.blocks).toContain("ATXHeading1")
    expect(draftMaskedDocument(session.state).line(1).text).toMatch(/x(``|~~~)/)
    // The line still matches as an opener after the line feed, so without the effect the draft
    // would stay.
    session.dispatch({
      changes: {from: session.state.selection.main.head, insert: "\n"},
      effects: clearDraftFence.of(),
    })
    expect(draftFence(session.state)).toBeUndefined()
    expect(syntaxTree(session.state).toString()).toContain("FencedCode")
  })

  it("is none where undo only brings the caret to a finished block", () => {
    const session = new Session("a\n\n|\n\n$$\nx\n$$")
    session.dispatch({changes: {from: 3, to: 5}, selection: {anchor: 3}, userEvent: "delete.forward"})
    session.dispatch({selection: {anchor: 3}})
    session.run(undo)
    // Redo deletes both line feeds again, which moves "$$" from 5 to 3, right behind the caret. No
    // draft may begin there, as the block was closed before.
    session.run(redo)
    session.run(undo)
    session.dispatch({selection: {anchor: 5}})
    expect(draftFence(session.state)).toBeUndefined()
  })

  it("is none where undo brings a whole block back, with the caret behind it", () => {
    const session = new Session("a\n\n```\nb\n```|")
    // Undo inserts several lines at once, which rules out a draft although the caret's line,
    // "```", matches as an opener.
    session.dispatch({changes: {from: 0, to: 12}, userEvent: "delete.selection"})
    session.run(undo)
    expect(session.state.selection.main.head).toBe(12)
    expect(draftFence(session.state)).toBeUndefined()
  })

  it("is none inside code, or after pasting", () => {
    expect(draftFence(new Session("```\n|\n```").type("~~~").state)).toBeUndefined()
    const session = new Session("|")
    session.dispatch({changes: {from: 0, insert: "```"}, userEvent: "input.paste"})
    expect(draftFence(session.state)).toBeUndefined()
  })
})

describe("front matter that is being typed", () => {
  it("hides nothing below it until it is closed", () => {
    const session = new Session("|\n\n# Title\n\n---\n\nend").type("---")
    expect(isFrontMatterPending(session.state)).toBe(true)
    expect(session.blocks).toEqual(["Paragraph", "ATXHeading1", "HorizontalRule", "Paragraph"])
    expect(frontMatterMaskedDocument(session.state).line(1).text).toBe("x--")
    session.dispatch({changes: {from: 3, insert: "\na: 1\n---"}, userEvent: "input.type"})
    expect(isFrontMatterPending(session.state)).toBe(false)
    expect(session.blocks[0]).toBe("FrontMatter")
  })

  it("begins on the first line only, and not by pasting", () => {
    expect(isFrontMatterPending(new Session("a\n|").type("---").state)).toBe(false)
    // The second line matters: pasted dashes with no closing line below would be pending too.
    const session = new Session("|\n---")
    session.dispatch({changes: {from: 0, insert: "---"}, userEvent: "input.paste"})
    expect(isFrontMatterPending(session.state)).toBe(false)
  })
})

describe("hard breaks", () => {
  it("last as long as their line ends in one, and come back with undo", () => {
    const session = new Session("one|two")
    const breaks = () => session.state.field(hardBreaksField)
    // The effect's position counts in the new document: "one" and two blanks put the line feed at
    // 5.
    session.dispatch({changes: {from: 3, insert: "  \n"}, effects: addHardBreak.of(5)})
    expect(breaks()).toEqual([5])
    session.run(undo)
    expect(breaks()).toEqual([])
    session.run(redo)
    expect(breaks()).toEqual([5])
    session.dispatch({changes: {from: 0, insert: "x"}})
    expect(breaks()).toEqual([6])
    // One blank is left before the line feed, too few for a hard break, so the position is
    // dropped.
    session.dispatch({changes: {from: 5, to: 6}})
    expect(breaks()).toEqual([])
  })
})

describe("a block that shows as source", () => {
  const open = (selection: number) => {
    const session = new Session("one\n\ntwo\n\nthree")
    // The field checks the range against the selection of the same transaction: 6 touches 5 to 8,
    // while 0 drops it at once.
    session.dispatch({selection: {anchor: selection}, effects: setSourceRange.of({from: 5, to: 8})})
    return session
  }

  it("stays while the selection touches it, wherever the text moves", () => {
    const session = open(6)
    session.dispatch({changes: {from: 0, insert: "zero "}})
    expect(sourceRangeOf(session.state)).toEqual({from: 10, to: 13})
    const {state} = session
    expect(sourceRangeOf(state.update({selection: {anchor: 0}}).state)).toBeNull()
    expect(sourceRangeOf(state), "looking ahead changes nothing").toEqual({from: 10, to: 13})
  })

  it("needs the selection to begin with", () => expect(sourceRangeOf(open(0).state)).toBeNull())
})
