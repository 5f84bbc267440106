import type {EditorState, StateCommand} from "@codemirror/state"
import {isOpeningLine} from "../../markdown/front-matter/range"
import {
  enclosing,
  isBlankQuoteLine,
  isLocked,
  lineContentStart,
  lineTextStart,
  readItemLine,
  waitingMarks,
} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {continuationPrefix} from "../lists/items"
import {breakBehind, paragraphBreak} from "../paragraph-gaps"
import {replacing, runAfter} from "../replace/selection"
import {rawBlockOf} from "./lines"

const emptyRow = "|  |  |  |"

export const tableTemplate = [emptyRow, "| --- | --- | --- |", emptyRow, emptyRow].join("\n")
/** Where its first cell takes text. */
export const firstCell = "| ".length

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

/** Where a block can stand that comes to a caret, and whether in front of the text there or where there is none. */
function placeFor(state: EditorState, caret: number) {
  const block = rawBlockOf(state, state.doc.lineAt(caret))
  const split = block ? {from: block.to, to: block.to, close: "", open: ""} : splitPointAt(state, caret)
  const line = state.doc.lineAt(split.from)
  if (isBlankQuoteLine(line.text)) return {from: caret, to: caret, close: "", open: "", isAbove: true}
  const start = lineContentStart(state, split.from)
  if (block || split.from > lineTextStart(state, split.from)) return {...split, isAbove: false}
  const item = start?.listItemStart ? readItemLine(line.text) : undefined
  // No block can come in front of an item's text or behind a task's box.
  const isAbove = !item || (!item.box && item.contentStart === line.length)
  const place = item ? line.to : (start?.to ?? line.from)
  return {from: place, to: place, close: "", open: "", isAbove}
}

/** Puts a template on lines of its own where the caret is, inside the quote or item there. */
const insertAtCaret =
  (template: string, caret: number): StateCommand =>
  target => {
    const {state} = target
    const {doc} = state
    const marks = waitingMarks(state)
    if (marks) {
      const without = state.update({changes: marks, selection: {anchor: marks.from}, filter: false})
      return runAfter(without, insertAtCaret(template, caret))(target)
    }
    const {from, to, close, open, isAbove} = placeFor(state, state.selection.main.head)
    const {number, from: lineStart, text} = doc.lineAt(from)
    const prefix = isBlankQuoteLine(text) ? text : continuationPrefix(state, from)
    const marker = isAbove ? doc.sliceString(lineStart, from) : ""
    // At the top of a note, dashes would begin its properties.
    const isFilledAbove = number > 1 ? !isBlankQuoteLine(doc.line(number - 1).text) : template === "---"
    const needsLine = isBlankQuoteLine(marker) && isFilledAbove
    const before = isAbove ? (needsLine ? `\n${prefix}` : "") : paragraphBreak(prefix)
    // Dashes would be one rule with that of their item, or end properties that a rule at the top would begin.
    const isRuleAtTop = isOpeningLine(doc.line(1).text) && !enclosing(state, 1, -1, "FrontMatter")
    const lines = isRuleAtTop || /-[ \t]+$/.test(marker) ? template.replace(/^---$/, "***") : template
    const insert =
      close + before + lines.replaceAll("\n", `\n${prefix}`) + breakBehind(state, to, prefix) + open
    target.dispatch(
      state.update({
        changes: {from, to, insert},
        selection: {anchor: from + close.length + before.length + caret},
        scrollIntoView: true,
        userEvent: "input.format",
      }),
    )
    return true
  }

/**
 * Puts a template in place of the selection; below code, where that begins in some.
 * @param caret where it then stands in the template
 */
export const insertTemplate =
  (template: string, caret = 0): StateCommand =>
  target => {
    const {state} = target
    if (isLocked(state)) return false
    const {main} = state.selection
    const insert = insertAtCaret(template, caret)
    return main.empty ? insert(target) : runAfter(state.update(replacing(state, main)), insert)(target)
  }
