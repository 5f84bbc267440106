// The text that closes a fence which has only been opened.
import {isolateHistory} from "@codemirror/commands"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {fenceLanguage} from "../../markdown"
import {
  type CodeContext,
  clearDraftFence,
  closingFence,
  continuedPrefix,
  draftFence,
  enclosing,
  isLocked,
  isMathBlock,
  isOneLineFence,
  matchFenceOpener,
} from "../../syntax"
import {findFenceLanguage} from "../../syntax/languages"
import {insertStructure} from "../insert"
import type {CommandTarget} from "../target"
import {lengthenedField} from "./extend"

interface FenceClosing {
  from: number
  insert: string
  /** Where the body begins once the text is there. */
  body: number
}

/** The text that closes the fence opened on a position's line. */
export function fenceAutoCloseInsertion(state: EditorState, position: number): FenceClosing | undefined {
  const line = state.doc.lineAt(position)
  const opener = matchFenceOpener(state, line.text)
  const isMath = opener?.fence === "$$"
  if (!opener || !(isMath ? /^$/ : /^[\w#+.-]*$/).test(opener.info)) return
  if (draftFence(state)?.from !== line.from) {
    const node = enclosing(state, line.from + opener.prefix.length, 1, "FencedCode")
    if (!node || node.from < line.from || closingFence(node)) return
  }
  const prefix = continuedPrefix(opener.prefix)
  const body = isMath ? "" : `\n${prefix}`
  return {
    from: line.to,
    insert: `\n${prefix}${body}${opener.fence}`,
    body: line.to + 1 + prefix.length,
  }
}

/**
 * Closes the fence that was just opened on a line, as an undo step of its own, and puts the caret in its body.
 * @param force also when the caret isn't at the line's end; a selection elsewhere then stays where it is
 */
export function autoCloseFence(
  target: CommandTarget,
  position = target.state.selection.main.head,
  force = false,
): boolean {
  const {state} = target
  if (isLocked(target.state)) return false
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(position)
  const isCaretOnLine = main.empty && main.head >= line.from && main.head <= line.to
  if (!force && (ranges.length > 1 || !main.empty || main.head !== state.doc.lineAt(main.head).to))
    return false
  const closing = fenceAutoCloseInsertion(state, position)
  if (!closing) return false
  const {from, insert, body} = closing
  target.dispatch(
    state.update({
      changes: {from, insert},
      selection: force && !isCaretOnLine ? undefined : {anchor: body},
      effects: clearDraftFence.of(),
      annotations: isolateHistory.of("full"),
      scrollIntoView: !force,
      userEvent: "input.format",
    }),
  )
  return true
}

/** Enter behind a fence that was typed in front of a line's text: the text stays below the new block. */
export function openFenceAboveText({state, dispatch}: CommandTarget): boolean {
  const {main} = state.selection
  const line = state.doc.lineAt(main.head)
  const opener = matchFenceOpener(state, line.text.slice(0, main.head - line.from))
  const isComplete =
    opener && /^[\w#+.-]*$/.test(opener.info) && line.text.slice(main.head - line.from).trim()
  const node = isComplete ? enclosing(state, line.from + opener.prefix.length, 1, "FencedCode") : undefined
  if (!main.empty || !opener || !isComplete || (node && (node.from < line.from || closingFence(node))))
    return false
  const prefix = continuedPrefix(opener.prefix)
  const body = `\n${prefix}`
  dispatch(
    state.update({
      changes: {from: main.head, insert: `${body}${body}${opener.fence}\n${prefix.trimEnd()}${body}`},
      selection: {anchor: main.head + body.length},
      effects: clearDraftFence.of(),
      annotations: isolateHistory.of("full"),
      scrollIntoView: true,
      userEvent: "input.format",
    }),
  )
  return true
}

/**
 * Blocks of code get their closing fence with the opening one. Who types it all the same, below the code, and presses
 * Enter means to go on below the block. The line stays where it may belong to a fence in the code.
 */
export function leaveByTypedFence(target: CommandTarget, code: CodeContext): boolean {
  const {state} = target
  const {node, prefix, bodyFrom, to} = code
  const opening = node.firstChild
  const closing = closingFence(node)
  const caret = state.selection.main.head
  const line = state.doc.lineAt(caret)
  if (!opening || !closing || code.math || caret !== to || caret !== line.to || line.from <= bodyFrom)
    return false
  const typed = /^\s*(`{3,}|~{3,})\s*$/.exec(line.text.slice(prefix.length))?.[1]
  const fence = state.sliceDoc(opening.from, opening.to)
  // The line has lengthened the fences, unless it is indented too far to close a block.
  if (!typed || (fence !== typed && fence !== typed + typed[0])) return false
  const above = state.sliceDoc(bodyFrom, line.from)
  if (!above.trim() || new RegExp(`^[ \\t>]*${typed}`, "m").test(above)) return false
  const isMarkdown = findFenceLanguage(fenceLanguage(code.language))?.name === "Markdown"
  if (isMarkdown && !state.field(lengthenedField, false)) return false

  const below = `\n${prefix.trimEnd()}\n${prefix}`
  const further = [
    {from: opening.from + typed.length, to: opening.to},
    {from: line.from - 1, to: line.to},
    {from: closing.from + typed.length, to: closing.to},
  ]
  const removed = further.reduce((sum, {from, to}) => sum + to - from, 0)
  return insertStructure(target, {
    from: closing.to,
    insert: below,
    caret: closing.to + below.length - removed,
    further,
  })
}

/** The text that closes a block of code to which nothing was added yet; never for math or a fence being typed. */
export function unclosedFenceInsertion(
  state: EditorState,
  node: SyntaxNode,
): {from: number; insert: string} | undefined {
  if (closingFence(node) || isMathBlock(state, node)) return
  const line = state.doc.lineAt(node.from)
  if (draftFence(state)?.from === line.from) return
  const fence = /^(?:`{3,}|~{3,})/.exec(state.sliceDoc(node.from, line.to))?.[0]
  if (!fence) return
  const prefix = continuedPrefix(line.text.slice(0, node.from - line.from))
  const body = isOneLineFence(state, node) ? `\n${prefix}` : ""
  return {from: node.to, insert: `${body}\n${prefix}${fence}`}
}
