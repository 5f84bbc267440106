import {markdownLanguage} from "@codemirror/lang-markdown"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isHeading, lineContentStart, nodeAt, outward} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {withoutDoubledEmphasis} from "./emphasis"
import {fitIntoPlace, hasLineStarts, withLineStarts} from "./fit"
import {type ListPaste, pasteIntoList} from "./list"
import {pasteSlice} from "./paste-slice"

/** Formatting that pasted text brings along, where it matters to the place that it lands in. */
export interface PastedFormatting {
  inline: boolean
  list: boolean
}

/** What replaces the selection by pasted Markdown, so that it fits the emphasis, list or quote where it lands. */
export function pasteMarkdownText(
  state: EditorState,
  pasted: string,
  formatting?: PastedFormatting,
): TransactionSpec {
  if (state.selection.ranges.length > 1) return state.replaceSelection(pasted)
  if (!formatting) return state.replaceSelection(withLineStarts(state, pasted))
  const text = formatting.inline ? withoutDoubledEmphasis(state, pasted) : pasted
  const list = formatting.list ? pasteIntoList(state, text) : undefined
  if (list) return replaceByList(state, list)
  const {from, text: insert, caret} = fitIntoPlace(state, text)
  return {changes: {from, to: state.selection.main.to, insert}, selection: {anchor: from + caret}}
}

function replaceByList(state: EditorState, {text, further}: ListPaste): TransactionSpec {
  const {from, to} = state.selection.main
  return {changes: [{from, to, insert: text}, ...further], selection: {anchor: from + text.length}}
}

function countChildren({firstChild}: SyntaxNode) {
  let count = 0
  for (let child = firstChild; child; child = child.nextSibling) count++
  return count
}

/** Whether there is text on the line of the selection that stays. */
function isBesideText(state: EditorState) {
  const {from, to} = state.selection.main
  const line = state.doc.lineAt(from)
  const start = Math.min(from, lineContentStart(state, from)?.to ?? line.from)
  return (state.sliceDoc(start, from) + state.sliceDoc(to, state.doc.lineAt(to).to)).trim() !== ""
}

/** Whether lines would end the formatting around the selection: it can't go on from one block to the next. */
function wouldTearFormat(state: EditorState, source: string) {
  const {from} = state.selection.main
  const inHeading = [...outward(nodeAt(state, from, -1))].some(isHeading)
  const split = splitPointAt(state, from)
  return (inHeading || /^\s*\n|\n[ \t]*\n|\n\s*$/.test(source)) && (split.close !== "" || split.from !== from)
}

/** The same for plain text. Nothing where it is pasted as it stands. */
export function pasteSource(state: EditorState, source: string): TransactionSpec | undefined {
  const list = pasteIntoList(state, source)
  if (list) return replaceByList(state, list)
  if (state.selection.ranges.length > 1) return
  const {topNode} = markdownLanguage.parser.parse(source)
  const hasBlocks = topNode.getChildren("Paragraph").length < countChildren(topNode)
  // Beside text, code, lists and the like get lines of their own.
  if (topNode.lastChild && hasBlocks && isBesideText(state)) {
    const openEnd = topNode.lastChild.name === "Paragraph"
    return pasteSlice(state, {text: source.trimEnd(), openStart: false, openEnd})
  }
  if (/\n/.test(source) && wouldTearFormat(state, source))
    return pasteSlice(state, {text: source.replace(/^\s*\n|\s+$/g, ""), openStart: true, openEnd: true})
  const isFit = hasLineStarts(state, source)
  return isFit ? undefined : state.replaceSelection(withLineStarts(state, source))
}
