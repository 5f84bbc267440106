import {history, redo, undo} from "@codemirror/commands"
import {ensureSyntaxTree, syntaxTree} from "@codemirror/language"
import {EditorState, type TransactionSpec} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown"
import {cellParagraphs, escapeTablePipes} from "../../markdown/table-source"
import {getMarkdownShortcutBindings} from "../../shortcuts"
import {markdownLanguage} from "../language/markdown-language"
import {containerPrefixLength, quotePrefix, sameQuotePrefix} from "../lines"
import {listContinuationIndent} from "../nodes"
import {clearDraftFence, draftFence, draftFenceField, draftMaskedDocument} from "./draft-fence"
import {frontMatterMaskedDocument, frontMatterTypingField, isFrontMatterPending} from "./front-matter-typing"
import {addHardBreak, hardBreakHistory, hardBreaksField} from "./hard-breaks"
import {mathEnabledFacet, visualModeFacet} from "./modes"

const extensions = [
  visualModeFacet.of(true),
  mathEnabledFacet.of(true),
  history({newGroupDelay: 0}),
  draftFenceField,
  frontMatterTypingField,
  hardBreaksField,
  hardBreakHistory,
  markdownLanguage(normalizeSyntaxOptions()),
]

/** A state that text is typed into, its caret at "|". */
class Session {
  state: EditorState

  constructor(text: string) {
    const anchor = Math.max(0, text.indexOf("|"))
    this.state = EditorState.create({doc: text.replace("|", ""), selection: {anchor}, extensions})
    this.parse()
  }

  private parse = () => void ensureSyntaxTree(this.state, this.state.doc.length, 1000)

  dispatch = (...specs: TransactionSpec[]) => {
    this.state = this.state.update(...specs).state
    this.parse()
  }

  type(text: string) {
    for (const character of text)
      this.dispatch({...this.state.replaceSelection(character), userEvent: "input.type"})
    return this
  }

  run(command: typeof undo) {
    command({state: this.state, dispatch: transaction => (this.state = transaction.state)})
    this.parse()
  }

  get blocks() {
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
    session.dispatch({
      changes: {from: session.state.selection.main.head, insert: "\n"},
      effects: clearDraftFence.of(),
    })
    expect(draftFence(session.state)).toBeUndefined()
    expect(syntaxTree(session.state).toString()).toContain("FencedCode")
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
    const session = new Session("|\n---")
    session.dispatch({changes: {from: 0, insert: "---"}, userEvent: "input.paste"})
    expect(isFrontMatterPending(session.state)).toBe(false)
  })
})

describe("hard breaks", () => {
  it("last as long as their line ends in one, and come back with undo", () => {
    const session = new Session("one|two")
    const breaks = () => session.state.field(hardBreaksField)
    session.dispatch({changes: {from: 3, insert: "  \n"}, effects: addHardBreak.of(5)})
    expect(breaks()).toEqual([5])
    session.run(undo)
    expect(breaks()).toEqual([])
    session.run(redo)
    expect(breaks()).toEqual([5])
    session.dispatch({changes: {from: 0, insert: "x"}})
    expect(breaks()).toEqual([6])
    session.dispatch({changes: {from: 5, to: 6}})
    expect(breaks()).toEqual([])
  })
})

describe("reading a line's markers", () => {
  it.each([
    ["  > > text", "  > > "],
    [">>text", ">>"],
    [">   text", "> "],
    ["text > a", ""],
  ])("quotePrefix of %j", (line, prefix) => expect(quotePrefix(line)).toBe(prefix))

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

  it.each([
    ["- a", "  "],
    ["> 10.  a", ">      "],
    [">- a", ">   "],
  ])("continues %j with %j", (text, indent) => {
    const {state} = new Session(text)
    let item = syntaxTree(state).resolve(text.length, -1)
    while (item.name !== "ListItem") item = item.parent!
    expect(listContinuationIndent(state, item)).toBe(indent)
  })
})

it("keeps table cells apart from what they hold", () => {
  expect(escapeTablePipes("a|b \\| \\\\| [[c|d]] [[e|f")).toBe("a\\|b \\| \\\\\\| [[c|d]] [[e|f")
  expect(cellParagraphs("<p>a</p><p></p>")).toHaveLength(2)
  expect(cellParagraphs("<p>a</p> b")).toBeUndefined()
})

it("binds the commands' keys as the user wants them", () => {
  const keys = getMarkdownShortcutBindings({
    "inline.bold": " Mod-g ",
    "inline.italic": " ",
    "inline.strike": "Mod-d",
  })
  expect(Object.entries(keys).slice(0, 3)).toEqual([
    ["inline.bold", "Mod-g"],
    ["inline.underline", "Mod-u"],
    ["inline.link", "Mod-k"],
  ])
  expect(Object.keys(keys)).toHaveLength(18)
})
