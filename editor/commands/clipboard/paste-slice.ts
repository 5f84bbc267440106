import {language} from "@codemirror/language"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  codeContextAt,
  isList,
  isListItem,
  nodeAt,
  outward,
  quotePrefix,
  readItemLine,
  type TextRange,
} from "../../syntax"
import {breakParagraph} from "../break-paragraph"
import {piecesOf} from "../inline-markup/pieces"
import {splitPointAt} from "../inline-markup/split"
import {continuationPrefix, listItemAt} from "../lists/items"
import {arranged} from "../replace/arranged"
import {type Leaf, leavesWithin} from "../replace/leaves"
import {joinTexts} from "../replace/replace"
import {replacing} from "../replace/selection"
import {joinParts, missingBlank, partOf, type TextPart, withLineBreaks} from "../replace/text"
import {copiedHere} from "./copy"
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
  const blanks = [
    {from: 0, to: from, markup: []},
    {from: to, to: source.length, markup: []},
  ]
  return {source, pieces: [blanks[0]!, ...pieces, blanks[1]!].filter(piece => piece.from < piece.to)}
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

/** Lines with what those around a position begin with. */
const withPrefix = (text: string, prefix: string) =>
  text.replace(/\n(.?)/g, (_, next) => (next ? `\n${prefix}${next}` : `\n${prefix.trimEnd()}`))

/** What the lines of a slice get in front where a block of text is: one that begins in a quote or item is laid beside it. */
function prefixFor(state: EditorState, leaf: Leaf, source: string): string {
  const [first] = source.split("\n", 1) as [string]
  const inside = continuationPrefix(state, leaf.from)
  const pasted = readItemLine(first)
  const item = pasted && listItemAt(state, leaf.from)
  const around = item ? (readItemLine(state.doc.lineAt(item.from).text)?.lead ?? inside) : inside
  const own = pasted?.lead ?? quotePrefix(first)
  return own && around.endsWith(own) ? around.slice(0, -own.length) : around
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

/** Makes one block of the texts at both ends of a range. The caret stays where it is in them. */
function join(steps: Steps, range: TextRange, caret: number) {
  const joined = joinTexts(steps.state, range)
  if (!joined) return
  const changes = steps.state.changes(joined.changes)
  steps.apply({changes, selection: {anchor: changes.mapPos(caret, -1)}})
}

/** Right below text, a list that doesn't begin to count is none: a blank line sets it apart. */
function keepItem(steps: Steps, start: number, prefix: string) {
  const {state} = steps
  const isItem = [...outward(nodeAt(state, start, 1))].some(node => isListItem(node) && node.from === start)
  if (!isItem) steps.apply({changes: {from: state.doc.lineAt(start).from, insert: `${prefix.trimEnd()}\n`}})
}

/** Puts a part of a note in the place of the selection; nothing where there is no text around it. */
export function pasteSlice(state: EditorState, slice: Slice): TransactionSpec | undefined {
  const steps = new Steps(state)
  const source = slice.text.replace(/^(?:[ \t]*\n)+|(?:\n[ \t]*)+$/g, "")
  // Line breaks at an end part what is pasted from the text there.
  const openStart = slice.openStart && slice.text.startsWith(source)
  const openEnd = slice.openEnd && slice.text.endsWith(source)
  const leaf = makeRoom(steps, !slice.openEnd)
  if (!leaf) return
  if (!source && slice.text) {
    // Nothing but the end of a block.
    const prefix = continuationPrefix(steps.state, steps.state.selection.main.head)
    steps.run(target => breakParagraph(target, prefix, prefix.trimEnd()))
    return steps.spec
  }
  const {doc, selection} = steps.state
  const {head} = selection.main
  const inline = openEnd && openStart ? inlineText(state, slice.text) : undefined
  if (inline) {
    const isHeading = leaf.node?.name.startsWith("ATX") ?? false
    const part = withLineBreaks(inline, isHeading, continuationPrefix(steps.state, head))
    steps.apply(pasteInline(steps.state, leaf, part))
    return steps.spec
  }

  const hasText = (from: number, to: number) => partOf(steps.state, leaf, from, to).pieces.length > 0
  const [hasBefore, hasAfter] = [hasText(leaf.from, head), hasText(head, leaf.to)]
  const prefix = prefixFor(steps.state, leaf, source)
  const line = doc.lineAt(leaf.start)
  const top = state.facet(language)!.parser.parse(source).topNode
  const isText = top.firstChild?.name === "Paragraph"
  // No caret can stand behind those.
  const isDrawn = /^(?:Table|HTMLBlock|HorizontalRule)$/.test(top.lastChild?.name ?? "")
  const item = listItemAt(steps.state, leaf.from)
  const gap = `\n${prefix.trimEnd()}\n${prefix}`
  const breakFor = (block: SyntaxNode | null) => (isList(block) && item ? `\n${prefix}` : gap)
  const below = breakFor(top.lastChild)

  if (!hasBefore && (!isText || !slice.openEnd || (item && isList(top.lastChild)))) {
    // The blocks go above the one at whose beginning the caret is, or in the place of an empty one.
    const lineStart = line.from + prefix.length
    const isTask = leaf.node?.name === "Task" && lineStart === leaf.start
    if (isTask && !isText && hasAfter) {
      // Behind a task's box there is only text: they get an item of their own.
      const marker = /\S+\s+$/.exec(doc.sliceString(line.from, lineStart))!
      const from = line.from + marker.index
      const insert = `${marker[0]}${withPrefix(source, prefix)}`
      const lead = doc.sliceString(line.from, from)
      steps.apply({changes: {from, insert: `${insert}\n${lead}`}, selection: {anchor: from + insert.length}})
      return steps.spec
    }
    // Text of a task begins behind its box.
    const start = isTask && isText ? leaf.from : lineStart
    const body = withPrefix(source, prefix)
    const end = start + body.length
    const to = hasAfter ? start : leaf.to
    const anchor = hasAfter && isDrawn ? end + below.length + leaf.from - start : end
    steps.apply({changes: {from: start, to, insert: body + (hasAfter ? below : "")}, selection: {anchor}})
    if (hasAfter && openEnd) join(steps, {from: end, to: end + below.length + leaf.from - start}, end)
    if (isList(top.firstChild)) keepItem(steps, start, prefix)
    return steps.spec
  }

  const edge = hasBefore ? leaf.to : leaf.from
  const split =
    hasBefore && hasAfter ? splitPointAt(steps.state, head) : {from: edge, to: edge, close: "", open: ""}
  // Blanks at the ends would not be text there.
  const lead = isText ? /^[ \t]*/.exec(source)![0] : ""
  const trail = hasAfter ? /^[ \t]*/.exec(doc.sliceString(split.to, leaf.to))![0] : ""
  const opening = hasBefore ? split.close + lead + breakFor(top.firstChild) : ""
  // Beside the item that it is put in, what follows becomes an item of its own.
  const marker = doc.sliceString(line.from + prefix.length, leaf.start)
  const closing = hasAfter ? (marker ? below : gap) + marker + split.open : ""
  const body = withPrefix(source.slice(hasBefore ? lead.length : 0), prefix) + trail
  const start = split.from + opening.length
  const end = start + body.length
  steps.apply({
    changes: {from: split.from, to: split.to + trail.length, insert: opening + body + closing},
    selection: {anchor: hasAfter && isDrawn ? end + closing.length : end},
  })
  if (hasAfter && openEnd) join(steps, {from: end, to: end + closing.length}, end - trail.length)
  if (hasBefore && (openStart || (isText && !slice.openStart))) {
    const {to} = steps.state.doc.lineAt(start)
    const first = leavesWithin(steps.state, {from: start, to}).find(({kind}) => kind === "text")
    const from = split.from + split.close.length + lead.length
    if (first) join(steps, {from, to: first.from}, steps.state.selection.main.head)
  }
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
  if (code?.inline && main.empty)
    return state.replaceSelection(visibleText(state, markdown) ?? plain.replace(/\s+/g, " "))
  if (!markdown || code || ranges.length > 1) return
  return pasteSlice(
    state,
    copied?.slice ?? {text: markdown, openStart: false, openEnd: !markdown.endsWith("\n")},
  )
}
