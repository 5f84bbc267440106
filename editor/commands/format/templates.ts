import type {EditorState, StateCommand} from "@codemirror/state"
import {isBlankQuoteLine, isLocked, lineContentStart, lineTextStart, readItemLine} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {continuationPrefix} from "../lists/items"
import {breakBehind, paragraphBreak} from "../paragraph-gaps"
import {replacing, runAfter} from "../replace/selection"
import {rawBlockOf} from "./lines"

const emptyRow = "|  |  |  |"

export const tableTemplate = [emptyRow, "| --- | --- | --- |", emptyRow, emptyRow].join("\n")

/** What commands insert as it stands, by command id. */
const blockTemplates: Readonly<Record<string, string>> = {
  "block.htmlTable":
    '<table data-qz-table-format="html"><tbody><tr><th>标题</th><th>标题</th></tr><tr><td>内容</td><td>内容</td></tr></tbody></table>',
  "block.toc": "[toc]",
  "block.hr": "---",
  "block.footnote": "[^note]: 注释",
}

const drawing = "drawing-"

export const templateOf = (id: string): string | undefined =>
  id.startsWith(drawing) && id.length > drawing.length
    ? `\`\`\`${id.slice(drawing.length)}\n\n\`\`\``
    : blockTemplates[id]

/** Where a template can stand that comes to a caret, and whether in front of the text there or where there is none. */
function placeFor(state: EditorState, caret: number, template: string) {
  const block = rawBlockOf(state, state.doc.lineAt(caret))
  const split = block ? {from: block.to, to: block.to, close: "", open: ""} : splitPointAt(state, caret)
  const line = state.doc.lineAt(split.from)
  const start = lineContentStart(state, split.from)
  if (block || split.from > lineTextStart(state, split.from)) return {...split, isAbove: false}
  const item = start?.listItemStart ? readItemLine(line.text) : undefined
  // No block can come in front of an item's text or behind a task's box; dashes would be one rule with the marker.
  const isAbove = !item || (!item.box && !template.startsWith("-") && item.contentStart === line.length)
  const place = item ? line.to : (start?.to ?? line.from)
  return {from: place, to: place, close: "", open: "", isAbove}
}

/** Puts a template on lines of its own where the caret is, inside the quote or item there. */
const insertAtCaret =
  (template: string): StateCommand =>
  ({state, dispatch}) => {
    const {doc} = state
    const {from, to, close, open, isAbove} = placeFor(state, state.selection.main.head, template)
    const prefix = continuationPrefix(state, from)
    const {number} = doc.lineAt(to)
    // At the top of a note, dashes would begin its properties.
    const needsLine = number > 1 ? !isBlankQuoteLine(doc.line(number - 1).text) : template.startsWith("---")
    const before = isAbove ? (needsLine ? `\n${prefix}` : "") : paragraphBreak(prefix)
    const block = template.replaceAll("\n", `\n${prefix}`) + breakBehind(state, to, prefix)
    const insert = close + before + block + open
    dispatch(
      state.update({
        changes: {from, to, insert},
        selection: {anchor: from + close.length + before.length},
        scrollIntoView: true,
        userEvent: "input.format",
      }),
    )
    return true
  }

/** Puts a template in place of the selection; below code, where that begins in some. */
export const insertTemplate =
  (template: string): StateCommand =>
  target => {
    const {state} = target
    if (isLocked(state)) return false
    const {main} = state.selection
    const insert = insertAtCaret(template)
    return main.empty ? insert(target) : runAfter(state.update(replacing(state, main)), insert)(target)
  }
