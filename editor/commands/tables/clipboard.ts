import {withLineFeeds} from "../../../packages/core"
import {elementOf} from "../../page-nodes"
import {codeContextAt} from "../../syntax"
import {HtmlInput, MarkdownInput, type TableView} from "../../visual"
import {clipboardHtmlToMarkdown} from "../clipboard/convert"
import {copiedHere, selectedContent} from "../clipboard/copy"
import {storeImages} from "../clipboard/files"
import {extractHtmlFragment} from "../clipboard/fragment"
import {prepareClipboardImages, withoutTransientImages} from "../clipboard/images"
import {inlineText, withoutMark} from "../clipboard/pasting/inline-text"
import {pasteInline} from "../clipboard/pasting/text"
import {arranged} from "../replace/arranged"
import {leavesWithin} from "../replace/leaves"
import {clearCells} from "./actions"
import {captureCellInsertion} from "./cell-insertion"
import {cellLines} from "./cell-lines"
import {fillCells, readClipboardTable, readLines} from "./clipboard-table"
import {insertHtml} from "./insert-fragment"

/** What is pasted into a cell. */
export interface CellPaste {
  html: string
  plain: string
  files: readonly File[]
}

/** The source of what is selected in a table: text of the open cell, or cells. */
export function selectedSource(table: TableView): string | undefined {
  const {open, model, selection} = table
  if (open?.input instanceof MarkdownInput) {
    const {state} = open.input.view
    const {from, to, empty} = state.selection.main
    if (empty) return
    // The marks of formats that begin or end outside come along, those of line breaks are the cell's own.
    const isLine = !state.sliceDoc(from, to).includes("\n")
    return isLine ? selectedContent(state).plain : open.input.sourceBetween(from, to)
  }
  return open || !selection.cells.size ? undefined : model.selectionSource(selection.cells)
}

function copyFromHtml(input: HtmlInput, event: ClipboardEvent, cut: boolean) {
  const text = input.selectedText
  if (!text || !event.clipboardData) return
  event.preventDefault()
  event.stopPropagation()
  event.clipboardData.setData("text/plain", text)
  if (cut) input.dom.ownerDocument.execCommand("delete")
}

/** Whether some text of a closed cell is selected, as it can be where nothing is written. */
const hasSelectedText = ({open, selection, dom}: TableView) =>
  !open && !selection.isRange && dom.ownerDocument.getSelection()?.isCollapsed === false

export function copyFromTable(table: TableView, event: ClipboardEvent, cut: boolean) {
  const input = table.open?.input
  if (input instanceof HtmlInput) return copyFromHtml(input, event, cut && !table.isReadOnly)
  if (hasSelectedText(table)) return
  const source = selectedSource(table)
  if (source === undefined || !event.clipboardData) return
  event.preventDefault()
  event.stopPropagation()
  event.clipboardData.setData("text/plain", source)
  event.clipboardData.setData("text/markdown", source)
  if (!cut || table.isReadOnly) return
  const {open} = table
  if (open?.input instanceof MarkdownInput)
    open.input.view.dispatch(open.input.view.state.replaceSelection(""), {userEvent: "delete.cut"})
  else clearCells(table)
}

/** Puts Markdown or plain text into the open cell, in place of what is selected. */
function insertText({open, editor}: TableView, text: string, isMarkdown: boolean) {
  const input = open?.input
  if (input instanceof MarkdownInput) {
    const {state} = input.view
    const source = isMarkdown ? cellLines(text) : text
    const [leaf] = leavesWithin(state, state.selection.main)
    const part = leaf?.kind === "text" ? inlineText(state, source) : undefined
    const spec = leaf && part ? pasteInline(state, leaf, part) : state.replaceSelection(source)
    input.view.dispatch(spec, {
      annotations: arranged.of(true),
      userEvent: "input.paste",
      scrollIntoView: true,
    })
  } else if (input instanceof HtmlInput) {
    const page = input.dom.ownerDocument
    const selection = page.getSelection()
    if (!isMarkdown || !selection?.rangeCount) return void page.execCommand("insertText", false, text)
    const range = selection.getRangeAt(0)
    insertHtml(input.dom, range, editor.parser.html(text).trimEnd())
    selection.removeAllRanges()
    selection.addRange(range)
  }
}

/** Puts what takes a while to come into the open cell. */
export async function pasteLater(table: TableView, read: () => Promise<string | undefined>) {
  const place = captureCellInsertion(table)
  try {
    const markdown = await read()
    if (markdown) await place?.insert(markdown)
  } finally {
    place?.release()
  }
}

/** Reads pictures that have to be stored first, if there are any. */
function readImages(table: TableView, {html, plain, files}: CellPaste) {
  const {editor} = table
  const store = editor.options.onInsertImage
  const storeHtml = prepareClipboardImages(extractHtmlFragment(html))
  if (!store || !(storeHtml || (files.length && !html && !plain))) return
  return async () => {
    if (!storeHtml) return (await storeImages(editor.options, files)).join(" ")
    const stored = await storeHtml(store, () => !table.signal.aborted, files)
    return stored && clipboardHtmlToMarkdown(editor.view.state, stored, plain).value
  }
}

const isInCode = ({open}: TableView) => {
  if (open?.input instanceof MarkdownInput) return codeContextAt(open.input.view.state) !== undefined
  const node = open?.input.dom.ownerDocument.getSelection()?.anchorNode
  return Boolean(elementOf(node)?.closest("code, pre"))
}

/**
 * Pastes into the open cell, or in place of what the chosen one holds; several cells or lines go on from there. Answers
 * whether there was anything to paste.
 */
export function pasteIntoTable(table: TableView, paste: CellPaste): boolean {
  const {active} = table.selection
  if (table.isReadOnly || !active) return false
  const inCode = isInCode(table)
  const values = inCode ? undefined : readClipboardTable(paste.html, paste.plain)
  if (values) return fillCells(table, values)
  const images = inCode ? undefined : readImages(table, paste)
  const html = inCode || images ? "" : withoutTransientImages(paste.html)
  const own = inCode || html ? undefined : copiedHere(paste.plain)
  const result = own
    ? {value: withoutMark(own.slice).text, rich: true}
    : html
      ? clipboardHtmlToMarkdown(table.editor.view.state, html, paste.plain)
      : undefined
  // An HTML cell takes plain text as it stands.
  const markdown = result?.rich || !table.model.html ? result?.value : undefined
  // Terminals and editors end their last line with a break, which is none within a cell.
  const text = withLineFeeds(markdown ?? paste.plain).replace(/(?<=[^\n])\n$/, "")
  if (!text && !images) return false
  if (!table.open) {
    if (!images && !result?.rich) return fillCells(table, readLines(text))
    table.openCell(active)
    table.open!.input.selectAll()
  }
  if (images) void table.editor.runHostTask(() => pasteLater(table, images))
  else insertText(table, text, result?.rich ?? false)
  return true
}
