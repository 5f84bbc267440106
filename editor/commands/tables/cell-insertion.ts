import {StateEffect} from "@codemirror/state"
import {editorTexts} from "../../texts"
import {type HtmlInput, MarkdownInput, type TableView} from "../../visual"
import {type InsertionPlace, pasteTargets} from "../clipboard/insertion-place"
import {cellLines} from "./cell-lines"
import {insertHtml} from "./insert-fragment"

/** The place of the selection in a pipe cell. It follows what is typed meanwhile. */
function markdownPlace({view}: MarkdownInput) {
  if (!view.plugin(pasteTargets)) view.dispatch({effects: StateEffect.appendConfig.of(pasteTargets)})
  const target = view.plugin(pasteTargets)!.capture()
  return {
    ...target,
    selected: view.state.sliceDoc(target.range.from, target.range.to),
    insert(markdown: string) {
      const insert = cellLines(markdown)
      const {main} = view.state.selection
      const {from, to} = target.range
      const isWaiting = main.from === from && main.to === to
      view.dispatch({
        changes: {from, to, insert},
        selection: isWaiting ? {anchor: from + insert.length} : undefined,
        annotations: target.arrived(),
        userEvent: "input.paste",
      })
    },
  }
}

/** The same in an HTML cell, where the browser lets the range follow. */
function htmlPlace({dom}: HtmlInput, render: (markdown: string) => string) {
  const selection = dom.ownerDocument.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : document.createRange()
  if (!dom.contains(range.startContainer)) range.selectNodeContents(dom)
  return {
    selected: range.toString(),
    isValid: () => dom.contains(range.startContainer),
    insert: (markdown: string) => insertHtml(dom, range, render(markdown)),
    release: () => range.detach(),
  }
}

/**
 * Remembers the selection in the open cell of a table for something that takes a while to come. When the cell was left
 * meanwhile, it goes to the cell's end.
 */
export function captureCellInsertion(table: TableView): InsertionPlace | undefined {
  const {open, model, editor} = table
  if (!open) return
  const {input, cell} = open
  const render = (markdown: string) => editor.parser.inline(markdown)
  const place = input instanceof MarkdownInput ? markdownPlace(input) : htmlPlace(input as HtmlInput, render)
  const isOpen = () => table.open?.input === input
  const isValid = () =>
    editor.acceptsResults &&
    !table.signal.aborted &&
    table.model === model &&
    model.table.contains(cell) &&
    (!isOpen() || place.isValid())
  return {
    selected: place.selected,
    isValid,
    async insert(markdown) {
      await editor.whenComposed()
      if (editor.destroyed) return
      if (!isValid()) throw new Error(editorTexts(editor.preferences.locale).insertions.placeGone)
      if (isOpen()) return place.insert(markdown)
      const source = model.html ? render(markdown) : cellLines(markdown).replaceAll("\n", "<br>")
      model.setCell(cell, [model.value(cell), source].filter(Boolean).join(" "))
      table.write("input.paste")
    },
    release: () => place.release(),
  }
}
