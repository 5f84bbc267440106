// What the entries of the slash menu put into the text.
import {isolateHistory} from "@codemirror/commands"
import type {StateCommand, Transaction} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {createFormatCommand} from "../../commands"
import type {TextRange} from "../../syntax"
import {diagramSamples} from "./diagram-samples"
import {plantumlKey} from "./entries"
import {plantumlTemplates} from "./plantuml-templates"

/** A new block, and where the caret goes in it. */
interface BlockInsertion {
  text: string
  caret: number
  /** The lines below would become part of it. */
  isOpen?: boolean
  /** What comes of it shows below its source. */
  isDrawing?: boolean
}

const mathFence = "latex"
const drawing = "drawing-"

const fence = (language: string, body = ""): BlockInsertion => ({
  text: `\`\`\`${language}\n${body}\n\`\`\``,
  caret: language.length + 4,
})

const emptyRow = "|  |  |  |"

const pipeTable: BlockInsertion = {
  text: [emptyRow, "| --- | --- | --- |", emptyRow, emptyRow, emptyRow].join("\n"),
  caret: 2,
  isOpen: true,
}

const htmlRow = (cell: string) => `<tr>${`<${cell}></${cell}>`.repeat(3)}</tr>`

const htmlTableStart = '<table data-qz-table-format="html"><tbody>'

const htmlTable: BlockInsertion = {
  text: `${htmlTableStart}${htmlRow("th")}${htmlRow("td").repeat(3)}</tbody></table>`,
  caret: `${htmlTableStart}<tr><th>`.length,
  isOpen: true,
}

const plantumlTemplateSource = (key: string) =>
  plantumlTemplates.find(({id}) => plantumlKey(id) === key)?.code ?? diagramSamples.plantuml!

function blockFor(key: string): BlockInsertion | undefined {
  if (key === "table") return pipeTable
  if (key === "html-table") return htmlTable
  if (key === "codeblock") return fence("text")
  if (key === "mathblock" || key === "drawing-katex") return fence(mathFence, diagramSamples.katex)
  if (key.startsWith(drawing)) {
    const language = key.slice(drawing.length)
    return {...fence(language, diagramSamples[language]), isDrawing: true}
  }
  if (!key.startsWith("plantuml-")) return
  return {...fence("plantuml", plantumlTemplateSource(key)), isDrawing: true}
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

/** Removes the typed slash command. */
export const clearQuery = (view: EditorView, {from, to}: TextRange) =>
  view.dispatch({changes: {from, to}, selection: {anchor: from}, userEvent: "input"})

/** Puts what an entry stands for in place of the typed command. Answers false for entries that do something else. */
export function insertEntry(view: EditorView, query: TextRange, key: string): boolean {
  const block = blockFor(key)
  const command = key === "todo" ? "block.taskList" : key.startsWith("block.") ? key : undefined
  if (block) insertBlock(view, query, block)
  else if (command) runInPlace(view, query, createFormatCommand(command))
  return block !== undefined || command !== undefined
}
