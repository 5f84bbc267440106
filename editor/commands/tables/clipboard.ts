import {withLineFeeds} from "../../../packages/core"
import {isSyntaxEnabled} from "../../markdown"
import {markdownEscape} from "../../markdown/html-to-markdown"
import {cellAsHtml, lineBreak, tableAsHtml} from "../../markdown/tables"
import {escapeTablePipes} from "../../markdown/tables/cell-source"
import {codeContextAt} from "../../syntax"
import {HtmlInput, MarkdownInput, type TableView} from "../../visual"
import {clipboardHtmlToMarkdown} from "../clipboard/convert"
import {storeImages} from "../clipboard/files"
import {extractHtmlFragment} from "../clipboard/fragment"
import {prepareClipboardImages, withoutTransientImages} from "../clipboard/images"
import {clearCells} from "./actions"
import {captureCellInsertion} from "./cell-insertion"
import {fillCells, readClipboardTable} from "./clipboard-table"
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
    const {from, to, empty} = open.input.view.state.selection.main
    return empty ? undefined : open.input.sourceBetween(from, to)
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

export function copyFromTable(table: TableView, event: ClipboardEvent, cut: boolean) {
  const input = table.open?.input
  if (input instanceof HtmlInput) return copyFromHtml(input, event, cut && !table.isReadOnly)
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

/** Bars in plain text would part cells: the table becomes an HTML table, which keeps the text as it is. */
function pasteBars({open, editor, model}: TableView, text: string): string | undefined {
  if (model.html || !(open?.input instanceof MarkdownInput) || escapeTablePipes(text) === text) return
  if (!isSyntaxEnabled(editor.syntaxOptions, "html", "html_tables")) return
  const {input, cell} = open
  const {doc, selection} = input.view.state
  const before = input.sourceBetween(0, selection.main.from)
  const behind = input.sourceBetween(selection.main.to, doc.length)
  const html = cellAsHtml(editor.parser, before + markdownEscape(text).replaceAll("\n", lineBreak) + behind)
  return tableAsHtml(model, editor.parser, new Map([[cell, html]]))
}

/** Puts Markdown or plain text into the open cell, in place of what is selected. */
function insertText({open, editor}: TableView, text: string, isMarkdown: boolean) {
  const input = open?.input
  if (input instanceof MarkdownInput) {
    // A cell has no blocks that an empty line could part.
    const {state} = input.view
    const spec = state.replaceSelection(isMarkdown ? text.replace(/\n{2,}/g, "\n") : text)
    input.view.dispatch(spec, {userEvent: "input.paste", scrollIntoView: true})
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

/** Pastes what takes a while to come. */
async function pasteLater(table: TableView, read: () => Promise<string | undefined>) {
  const place = captureCellInsertion(table)
  try {
    const markdown = await read()
    if (markdown) await place?.insert(markdown)
  } finally {
    place?.release()
  }
}

/** Pastes pictures that have to be stored first. Answers false when there are none. */
function pasteImages(table: TableView, {html, plain, files}: CellPaste): boolean {
  const {editor} = table
  const store = editor.options.onInsertImage
  const storeHtml = prepareClipboardImages(extractHtmlFragment(html))
  if (!store || !(storeHtml || (files.length && !html && !plain))) return false
  const read = async () => {
    if (!storeHtml) return (await storeImages(editor.options, files)).join(" ")
    const stored = await storeHtml(store, () => !table.signal.aborted, files)
    return stored && clipboardHtmlToMarkdown(stored, plain).value
  }
  void editor.runHostTask(() => pasteLater(table, read))
  return true
}

const isInCode = ({open}: TableView) => {
  if (open?.input instanceof MarkdownInput) return codeContextAt(open.input.view.state) !== undefined
  const node = open?.input.dom.ownerDocument.getSelection()?.anchorNode
  return Boolean((node instanceof Element ? node : node?.parentElement)?.closest("code, pre"))
}

/** Pastes into the open cell, or from the active cell on. Answers whether there was anything to paste. */
export function pasteIntoTable(table: TableView, paste: CellPaste): boolean {
  const {active} = table.selection
  if (table.isReadOnly || !active) return false
  if (!table.open) table.openCell(active, {edge: "end"})
  const inCode = isInCode(table)
  const values = inCode ? undefined : readClipboardTable(paste.html, paste.plain)
  if (values) return fillCells(table, values)
  if (!inCode && pasteImages(table, paste)) return true
  const html = inCode ? "" : withoutTransientImages(paste.html)
  const result = html ? clipboardHtmlToMarkdown(html, paste.plain) : undefined
  const text = withLineFeeds(result?.value ?? paste.plain)
  const converted = result?.rich ? undefined : pasteBars(table, text)
  if (converted !== undefined) table.replace(converted)
  else if (text) insertText(table, text, result?.rich ?? false)
  return text !== ""
}
