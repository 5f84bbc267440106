import {language} from "@codemirror/language"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {containerPrefixLength, isHeading, lineContentStart, nodeAt, outward} from "../../syntax"
import {splitPointAt} from "../inline-markup/split"
import {continuationPrefix} from "../lists/items"
import {type ListPaste, pasteIntoList} from "./list"
import {pasteSlice} from "./paste-slice"

// Fitting pasted blocks into the quote or list where they land.

const parse = (state: EditorState, source: string) => state.facet(language)!.parser.parse(source)

interface FittedText {
  /** Where it begins: at the selection, or in front of the mark of a heading that is still empty. */
  from: number
  text: string
  /** Where in the text the caret goes: behind what was pasted, in code before the closing fence. */
  caret: number
}

/** Text whose further lines begin like those around the selection; behind the last one the old text goes on. */
export function withLineStarts(state: EditorState, text: string): string {
  const prefix = continuationPrefix(state, state.selection.main.from)
  const [first, ...further] = text.split("\n")
  const last = further.length - 1
  const starts = further.map((line, index) => (line || index === last ? prefix + line : prefix.trimEnd()))
  return [first, ...starts].join("\n")
}

/** Whether a text comes from a list or quote like the one at the selection: its lines bring their beginnings along. */
function hasLineStarts(state: EditorState, text: string) {
  const prefix = continuationPrefix(state, state.selection.main.from)
  const further = text
    .split("\n")
    .slice(1)
    .filter(line => line.trim())
  return further.every(line => line.startsWith(prefix) || containerPrefixLength(line) > 0)
}

/**
 * Pasted Markdown as it has to stand at the selection: its lines begin like those around them, and headings,
 * lists, tables and code get lines of their own.
 */
function fitIntoPlace(state: EditorState, pasted: string): FittedText {
  const {from: caretFrom, to} = state.selection.main
  const start = state.doc.lineAt(caretFrom)
  const end = state.doc.lineAt(to)
  const {firstChild: first, lastChild: last} = parse(state, pasted).topNode
  const textStart = start.from + containerPrefixLength(start.text)
  const isEmptyHeading = /^#{1,6}[ \t]*$/.test(state.sliceDoc(textStart, start.to))
  const from = isEmptyHeading && first?.name !== "Paragraph" ? textStart : caretFrom
  const hasTextBefore = from > textStart
  const hasTextAfter = state.sliceDoc(to, end.to).trim() !== ""
  const before = hasTextBefore && first?.name !== "Paragraph" ? "\n\n" : ""
  let after = hasTextAfter && last?.name !== "Paragraph" ? "\n\n" : ""
  // A table would take the next line for one of its rows.
  const next = end.number < state.doc.lines ? state.doc.line(end.number + 1).text : ""
  if (!after && last?.name === "Table" && next.trim()) after = "\n"

  const caret = last?.name === "FencedCode" ? pasted.lastIndexOf("\n") : pasted.length
  return {
    from,
    text: withLineStarts(state, before + pasted + after),
    caret: withLineStarts(state, before + pasted.slice(0, caret)).length,
  }
}

/** The kinds of emphasis that enclose the whole selection. */
function enclosingEmphasis(state: EditorState): Set<string> {
  const {from, to} = state.selection.main
  const kinds = [...outward(nodeAt(state, from, 0)), ...outward(nodeAt(state, from, -1))]
    .filter(({name}) => name === "StrongEmphasis" || name === "Emphasis")
    .filter(({firstChild, lastChild}) => firstChild!.to <= from && lastChild!.from >= to)
  return new Set(kinds.map(({name}) => name))
}

/** Text for a place that is emphasised already, without the marks that would double it. */
function withoutDoubledEmphasis(state: EditorState, text: string): string {
  const kinds = enclosingEmphasis(state)
  const {topNode} = parse(state, text)
  const paragraph = topNode.firstChild
  if (!kinds.size || paragraph?.name !== "Paragraph" || paragraph.nextSibling) return text
  let result = ""
  let position = 0
  topNode.tree!.iterate({
    enter({node}) {
      if (node.name !== "EmphasisMark" || !kinds.has(node.parent!.name)) return
      result += text.slice(position, node.from)
      position = node.to
    },
  })
  return result + text.slice(position)
}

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
  const isBlock = parse(state, text).topNode.firstChild?.name !== "Paragraph"
  const besideBox = isBlock && isBehindBox(state) ? pasteSource(state, text) : undefined
  if (besideBox) return besideBox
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

/** Whether pasted text would come right behind a task's box, where there is only text. */
function isBehindBox(state: EditorState) {
  const {from, text} = state.doc.lineAt(state.selection.main.from)
  const prefix = text.slice(0, containerPrefixLength(text))
  return /\[[ xX]\][ \t]*$/.test(prefix) && state.selection.main.from <= from + prefix.length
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
  const {topNode} = parse(state, source)
  const hasBlocks = topNode.getChildren("Paragraph").length < countChildren(topNode)
  // Beside text, code, lists and the like get lines of their own.
  if (topNode.lastChild && hasBlocks && (isBesideText(state) || isBehindBox(state))) {
    const openEnd = topNode.lastChild.name === "Paragraph"
    return pasteSlice(state, {text: source.trimEnd(), openStart: false, openEnd})
  }
  if (/\n/.test(source) && wouldTearFormat(state, source))
    return pasteSlice(state, {text: source.replace(/^\s*\n|\s+$/g, ""), openStart: true, openEnd: true})
  const isFit = hasLineStarts(state, source)
  return isFit ? undefined : state.replaceSelection(withLineStarts(state, source))
}
