import {isolateHistory} from "@codemirror/commands"
import type {EditorState} from "@codemirror/state"
import {continuedPrefix, isBlankQuoteLine, isLocked, textBlockAt} from "../../syntax"
import {fenceFor} from "../fences/source"
import {continuationPrefix} from "../lists/items"
import {breakBehind, paragraphBreak} from "../paragraph-gaps"
import type {CommandTarget} from "../target"
import {isFootnoteLine, isRawLine, linesOf, rawBlockOf} from "./lines"
import {firstCell, insertTemplate, tableTemplate} from "./templates"

const taskBox = /\[[ xX]\][ \t]+$/

/** The first block of text that is selected, with the task box that it may begin with; nothing within code or a table. */
function selectedBlock(state: EditorState) {
  const {main} = state.selection
  const line = linesOf(state, main.from, main.to).find(line => !isRawLine(state, line))
  if (!line) return
  const {from, to, prefix, node} = textBlockAt(state, Math.max(main.from, line.from))
  const box = node ? "" : (taskBox.exec(prefix)?.[0] ?? "")
  const outer = prefix.slice(0, prefix.length - box.length)
  return {from: from - box.length, to, lineStart: continuedPrefix(outer), node}
}

/** The code or table that the selection begins in. */
function rawBlockAt(state: EditorState) {
  const block = rawBlockOf(state, state.doc.lineAt(state.selection.main.from))
  return block && {to: block.to, lineStart: continuationPrefix(state, block.from)}
}

/** The text that goes into the fence: without heading mark, task box or the prefixes of further lines. */
function bodyOf(
  state: EditorState,
  {from, to, lineStart, node}: NonNullable<ReturnType<typeof selectedBlock>>,
) {
  const underline = node?.name.startsWith("Setext") ? state.doc.lineAt(to) : undefined
  const [first = "", ...rest] = state.sliceDoc(from, underline ? underline.from - 1 : to).split("\n")
  const own = first.replace(/^(?:#{1,6}[ \t]+|\[[ xX]\](?:[ \t]+|$))/, "")
  return [own, ...rest.map(line => (line.startsWith(lineStart) ? line.slice(lineStart.length) : line))]
}

/** Puts the caret's block into a fence, inside the quote and the list item where it stands. */
const wrapInFence =
  (kind: "code" | "math") =>
  (target: CommandTarget): boolean => {
    if (isLocked(target.state)) return false
    const {state} = target
    const block = selectedBlock(state)
    if (!block || isFootnoteLine(state, state.doc.lineAt(block.from))) return true
    const body = bodyOf(state, block)
    const fence = kind === "math" ? "$$" : fenceFor(body.join("\n"))
    const opening = kind === "math" ? fence : `${fence}text`
    target.dispatch(
      state.update({
        changes: {
          from: block.from,
          to: block.to,
          insert: [opening, ...body, fence].join(`\n${block.lineStart}`),
        },
        selection: {anchor: block.from + opening.length + 1 + block.lineStart.length},
        annotations: kind === "code" ? isolateHistory.of("full") : [],
        scrollIntoView: true,
        userEvent: "input.format",
      }),
    )
    return true
  }

export const wrapInCode = wrapInFence("code")
export const wrapInMath = wrapInFence("math")

/** Puts an empty table below the caret's block, or in place of an empty paragraph, with the caret in its first cell. */
export function insertTable(target: CommandTarget): boolean {
  if (isLocked(target.state)) return false
  const {state} = target
  const {main} = state.selection
  const rawBlock = rawBlockAt(state)
  if (main.empty && !rawBlock && isBlankQuoteLine(state.doc.lineAt(main.head).text))
    return insertTemplate(tableTemplate, firstCell)(target)
  const {to, lineStart} = rawBlock ?? selectedBlock(state)!
  const before = paragraphBreak(lineStart)
  const after = to < state.doc.length ? breakBehind(state, to, lineStart) : ""
  target.dispatch(
    state.update({
      changes: {from: to, insert: before + tableTemplate.replaceAll("\n", `\n${lineStart}`) + after},
      selection: {anchor: to + before.length + firstCell},
      scrollIntoView: true,
      userEvent: "input.format",
    }),
  )
  return true
}
