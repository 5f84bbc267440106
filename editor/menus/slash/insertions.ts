// What the entries of the slash menu do.
import {isolateHistory} from "@codemirror/commands"
import type {StateCommand, Transaction} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {createFormatCommand} from "../../commands"
import type {EditorContext} from "../../context"
import type {TextRange} from "../../syntax"
import {placeCaretInTable} from "../../visual/widget-registries"

/** Does what an entry stands for, in place of the typed command. */
export type SlashAction = (view: EditorView, query: TextRange, editor: EditorContext) => void

/** A new block, and where the caret goes in it. */
interface BlockInsertion {
  text: string
  caret: number
  /** The lines below would become part of it. */
  isOpen?: boolean
  /** What comes of it shows below its source. */
  isDrawing?: boolean
}

/** A fence with the caret in its first line. */
export const fence = (language: string, body = ""): BlockInsertion => ({
  text: `\`\`\`${language}\n${body}\n\`\`\``,
  caret: language.length + 4,
})

const emptyRow = "|  |  |  |"

export const pipeTable: BlockInsertion = {
  text: [emptyRow, "| --- | --- | --- |", emptyRow, emptyRow, emptyRow].join("\n"),
  caret: 2,
  isOpen: true,
}

const htmlRow = (cell: string) => `<tr>${`<${cell}></${cell}>`.repeat(3)}</tr>`

const htmlTableStart = '<table data-qz-table-format="html"><tbody>'

export const htmlTable: BlockInsertion = {
  text: `${htmlTableStart}${htmlRow("th")}${htmlRow("td").repeat(3)}</tbody></table>`,
  caret: `${htmlTableStart}<tr><th>`.length,
  isOpen: true,
}

/** Pixels of a drawing that should be seen. */
const drawingHeight = 320
/** Milliseconds for which a drawing may take to come. */
const drawingTime = 5000

/** Scrolls as a new drawing grows below its source, until it shows. Ends with whatever the user does next. */
function revealDrawing(view: EditorView, from: number, lines: number) {
  const {scrollDOM, defaultLineHeight} = view
  const reveal = () => {
    const top = view.documentTop + view.lineBlockAt(from).top
    const bottom = top + lines * defaultLineHeight + drawingHeight
    scrollDOM.scrollTop += Math.max(0, bottom - scrollDOM.getBoundingClientRect().bottom)
  }
  const growth = new ResizeObserver(reveal)
  const end = () => growth.disconnect()
  for (const type of ["keydown", "pointerdown", "wheel"])
    view.dom.ownerDocument.addEventListener(type, end, {
      capture: true,
      once: true,
      signal: AbortSignal.timeout(drawingTime),
    })
  setTimeout(end, drawingTime)
  growth.observe(view.contentDOM)
}

/** Puts a block in place of the typed command, as one undo step. Text around it stays what it is. */
function insertBlock(view: EditorView, {from, to}: TextRange, block: BlockInsertion) {
  const {text, caret, isOpen, isDrawing} = block
  const {doc} = view.state
  const line = doc.lineAt(from)
  const prefix = line.text.slice(0, from - line.from)
  const gap = `\n${prefix.trimEnd()}`
  const below = line.number < doc.lines ? doc.line(line.number + 1).text : ""
  const follows = doc.sliceString(to, line.to).trim() !== ""
  const touches = isOpen && below.replace(/^[\s>]+/, "") !== ""
  const after = follows ? `${gap}\n${prefix}` : touches ? gap : ""
  const opening = text.indexOf("\n")
  const anchor = from + caret + (opening >= 0 && caret > opening ? prefix.length : 0)
  view.dispatch({
    changes: {from, to, insert: text.replaceAll("\n", `\n${prefix}`) + after},
    selection: {anchor},
    annotations: isolateHistory.of("full"),
    scrollIntoView: true,
    userEvent: "input",
  })
  if (isDrawing) revealDrawing(view, from, text.split("\n").length)
}

/** Runs a command on the text without the typed slash command, both as one undo step. */
function runInPlace(view: EditorView, {from, to}: TextRange, command: StateCommand) {
  const cleared = view.state.update({changes: {from, to}, selection: {anchor: from}})
  let result: Transaction = cleared
  command({state: cleared.state, dispatch: transaction => (result = transaction)})
  view.dispatch({
    changes: result === cleared ? cleared.changes : cleared.changes.compose(result.changes),
    selection: result.newSelection,
    effects: result.effects,
    annotations: isolateHistory.of("full"),
    scrollIntoView: true,
    userEvent: "input.format",
  })
}

/** A new block that shows as a widget takes the keyboard: a table the cell with the caret, a drawing itself. */
function enterBlock(view: EditorView, from: number) {
  const drawing = view.contentDOM.querySelector<HTMLElement>(`.qz-rendered-block[data-render-from="${from}"]`)
  if (drawing) drawing.focus({preventScroll: true})
  else placeCaretInTable(view, view.state.selection.main.head)
}

/** Puts a block in place of the command. The text is the same each time: the menu is made once. */
export const inserting =
  (insertion: BlockInsertion): SlashAction =>
  (view, query) => {
    insertBlock(view, query, insertion)
    view.focus()
    enterBlock(view, query.from)
  }

/** Puts a fence there whose content shows as a drawing. */
export const drawing = (language: string, sample: string) =>
  inserting({...fence(language, sample), isDrawing: true})

/** Makes another kind of block of the paragraph, as a command of the editor does. */
export const formatting =
  (command: string): SlashAction =>
  (view, query) => {
    runInPlace(view, query, createFormatCommand(command))
    view.focus()
  }

/** Takes the typed command out and leaves the rest to the editor. */
export const running =
  (act: (editor: EditorContext) => unknown): SlashAction =>
  (view, {from, to}, editor) => {
    view.dispatch({changes: {from, to}, selection: {anchor: from}, userEvent: "input"})
    act(editor)
  }
