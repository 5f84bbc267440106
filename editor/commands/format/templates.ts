import type {StateCommand} from "@codemirror/state"
import {isLocked} from "../../syntax"

const emptyRow = "|  |  |  |"

export const tableTemplate = [emptyRow, "| --- | --- | --- |", emptyRow, emptyRow].join("\n")

/** What commands insert as it stands, by command id. */
export const blockTemplates: Readonly<Record<string, string>> = {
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

/** Puts a template in place of the selection, on lines of its own that no text touches. */
export const insertTemplate =
  (template: string): StateCommand =>
  target => {
    if (isLocked(target.state)) return false
    const {state} = target
    const {doc} = state
    const {from, to} = state.selection.main
    const line = doc.lineAt(from)
    const isBelowText = from === line.from && line.number > 1 && doc.line(line.number - 1).text.trim() !== ""
    const before = from > line.from ? "\n\n" : isBelowText ? "\n" : ""
    const after = state.sliceDoc(to, doc.lineAt(to).to).trim() ? "\n\n" : "\n"
    target.dispatch(
      state.update({
        changes: {from, to, insert: before + template + after},
        selection: {anchor: from + before.length},
        scrollIntoView: true,
        userEvent: "input.format",
      }),
    )
    return true
  }
