import {language} from "@codemirror/language"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import {codeContextAt, containerPrefixLength} from "../../syntax"
import {breakParagraph} from "../break-paragraph"
import {piecesOf} from "../inline-markup/pieces"
import {continuationPrefix} from "../lists/items"
import {arranged} from "../replace/arranged"
import {type Leaf, leavesWithin} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {joinParts, missingBlank, partOf, type TextPart, withLineBreaks} from "../replace/text"
import {copiedHere} from "./copy"
import {pasteBlocks} from "./paste-blocks"
import type {Slice} from "./selected-source"
import {Steps} from "./steps"

// Pasting Markdown so that its text joins the text around it and its blocks stay blocks.

const textAt = (state: EditorState, position: number): Leaf | undefined =>
  leavesWithin(state, {from: position, to: position}).find(
    ({kind, start, to}) => kind === "text" && position >= start && position <= to,
  )

/** The text of a single paragraph with the blanks around it; nothing for any other Markdown. */
function inlineText(state: EditorState, source: string): TextPart | undefined {
  const top = state.facet(language)!.parser.parse(source).topNode
  const paragraph = top.firstChild
  if (paragraph && (paragraph.name !== "Paragraph" || paragraph.nextSibling)) return
  const [from, to] = paragraph ? [paragraph.from, paragraph.to] : [source.length, source.length]
  const pieces = paragraph ? piecesOf(paragraph, {from, to}, (from, to) => source.slice(from, to)) : []
  const before = {from: 0, to: from, markup: []}
  const after = {from: to, to: source.length, markup: []}
  return {source, pieces: [before, ...pieces, after].filter(piece => piece.from < piece.to)}
}

/** The text of Markdown without its marks, for code within a line. */
export const visibleText = (state: EditorState, source: string) =>
  inlineText(state, source)
    ?.pieces.map(({from, to}) => source.slice(from, to))
    .join("")

function pasteInline(state: EditorState, leaf: Leaf, part: TextPart): TransactionSpec {
  const {from, to} = state.selection.main
  const isPlain = part.pieces.every(({markup}) => !markup.length)
  const before = partOf(state, leaf, leaf.from, from)
  const after = partOf(state, leaf, to, leaf.to)
  // Text without formatting looks like the text that it comes to.
  const look = isPlain
    ? (before.pieces.at(-1)?.markup.filter(({innerFrom, innerTo}) => innerFrom < from && innerTo > to) ?? [])
    : []
  const pieces = isPlain ? part.pieces.map(piece => ({...piece, markup: look})) : part.pieces
  const {text, caret} = joinParts(state, before, {...part, pieces}, after)
  const blank = missingBlank(state, leaf)
  const anchor = leaf.from + blank.length + caret
  return {changes: {from: leaf.from, to: leaf.to, insert: blank + text}, selection: {anchor}}
}

/** Where a slice goes: the block of text with the caret, once what is selected has made room. */
function makeRoom(steps: Steps, isWhole: boolean) {
  const {main} = steps.state.selection
  if (isWhole && !main.empty) steps.apply(replacing(steps.state, main))
  else if (!main.empty) {
    // A letter shows which block stays for new text.
    steps.apply(replacing(steps.state, main, "x"))
    const {head} = steps.state.selection.main
    steps.apply(replacing(steps.state, {from: head - 1, to: head}))
  }
  const {head} = steps.state.selection.main
  const leaf = textAt(steps.state, head)
  // In front of a heading's mark is in front of its text.
  if (leaf && head < leaf.from) steps.apply({selection: {anchor: leaf.from}})
  return leaf
}

/** The blanks behind a selection with which its block begins. Once that is gone, they would not be text. */
function blanksBehind({doc, selection: {main}}: EditorState): string {
  const line = doc.lineAt(main.from)
  const isFirst = main.from - line.from <= containerPrefixLength(line.text)
  return main.empty || !isFirst
    ? ""
    : /^[ \t]*(?=\S|$)/.exec(doc.sliceString(main.to, doc.lineAt(main.to).to))![0]
}

function pasteInto(steps: Steps, slice: Slice): boolean {
  const leaf = makeRoom(steps, !slice.openEnd)
  if (!leaf) return false
  const text = slice.text.replace(/^(?:[ \t]*\n)+|(?:\n[ \t]*)+$/g, "")
  const prefix = continuationPrefix(steps.state, steps.state.selection.main.head)
  const isWithinText = slice.openStart && slice.openEnd && text === slice.text
  const inline = isWithinText ? inlineText(steps.state, text) : undefined
  if (!text && slice.text)
    // Nothing but the end of a block.
    steps.run(target => breakParagraph(target, prefix, prefix.trimEnd()))
  else if (inline) {
    const isHeading = leaf.node?.name.startsWith("ATX") ?? false
    steps.apply(pasteInline(steps.state, leaf, withLineBreaks(inline, isHeading, prefix)))
  } else pasteBlocks(steps, leaf, slice, text)
  return true
}

/** Puts a part of a note in the place of the selection; nothing where there is no text around it. */
export function pasteSlice(state: EditorState, slice: Slice): TransactionSpec | undefined {
  const steps = new Steps(state)
  const blanks = slice.openEnd ? blanksBehind(state) : ""
  if (!blanks) return pasteInto(steps, slice) ? steps.spec : undefined
  const {from, to} = state.selection.main
  steps.apply({selection: {anchor: from, head: to + blanks.length}})
  if (!pasteInto(steps, {...slice, text: slice.text + blanks})) return
  steps.apply({selection: {anchor: steps.state.selection.main.head - blanks.length}})
  return steps.spec
}

/**
 * Pastes what was copied in an editor. Cut text comes back to its place exactly as it was, other text joins what is
 * around it. Nothing where the clipboard holds no Markdown for this place.
 */
export function pasteCopied(
  state: EditorState,
  plain: string,
  markdown: string,
): TransactionSpec | undefined {
  const {main, ranges} = state.selection
  const copied = copiedHere(plain)
  const annotations = arranged.of(true)
  if (copied) {
    const {doc, range, cut} = copied
    const selection = {anchor: range.to}
    if (main.from === range.from && main.to === range.to && state.doc.eq(doc)) return {selection, annotations}
    if (cut && main.empty && main.head === cut.caret && state.doc.eq(cut.doc))
      return {changes: cut.changes, selection, annotations}
  }
  const code = codeContextAt(state)
  if (code?.inline && main.from >= code.from && main.to <= code.to)
    return state.replaceSelection(visibleText(state, markdown) || plain.replace(/\s+/g, " "))
  if (!markdown || code || ranges.length > 1) return
  return pasteSlice(
    state,
    copied?.slice ?? {text: markdown, openStart: false, openEnd: !markdown.endsWith("\n")},
  )
}
