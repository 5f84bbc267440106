import {EditorSelection, type EditorState, type Transaction} from "@codemirror/state"
import {emptyMarksOf, nodeAt, type TextRange} from "../../syntax"
import {type FormattableBlock, formattableBlocks} from "./blocks"
import {escapeSigns, unescapeSigns} from "./literal-signs"
import {isEmphasisMark} from "./marks"
import {isLiteral, type Markup, markDelimiterNodes, piecesOf, type ReadText, tagKind} from "./pieces"
import type {TextChange} from "./render"
import {type Delimiters, isFormatted, isWithin, restyle, selectedPieces, stretchesOf} from "./restyle"
import {formatSelection, formatted, withWholeParts} from "./selection"
import {withTextBrackets} from "./text-brackets"

/** The kind of markup that a pair of delimiters makes; nothing for mere text such as "[". */
export function kindOf(open: string): string | undefined {
  return /^<[a-z]/i.test(open) ? tagKind(open) : markDelimiterNodes[open]
}

const remove = (from: number, to: number): TextChange => ({from, to, insert: ""})

/** The markup of a kind that a caret stands in or touches. */
export function markupsAround(state: EditorState, caret: number, kind: string): Markup[] {
  const [block] = formattableBlocks(state, {from: caret, to: caret})
  if (!block) return []
  return piecesOf(block.node, block.text, (from, to) => state.sliceDoc(from, to))
    .flatMap(({markup}) => markup)
    .filter(markup => markup.kind === kind && markup.from <= caret && markup.to >= caret)
}

/** The innermost markup of a kind around a caret. */
const markupAround = (state: EditorState, caret: number, kind: string) =>
  markupsAround(state, caret, kind)
    .filter(({innerFrom, innerTo}) => innerFrom <= caret && innerTo >= caret)
    .reduce<Markup | undefined>(
      (inner, markup) => (inner && inner.from >= markup.from ? inner : markup),
      undefined,
    )

/**
 * Delimiters as mere text: around the selection or at its ends they are removed, otherwise put around it.
 * @param repeats a longer run of the same character is another delimiter: "*" isn't half of "**"
 */
function toggleText(
  state: EditorState,
  {from, to}: TextRange,
  open: string,
  close: string,
  repeats: boolean,
): TextChange[] {
  const text = (start: number, end: number) =>
    state.sliceDoc(Math.max(0, start), Math.min(end, state.doc.length))
  const isDelimited = (outer: TextRange, before: string, after: string) =>
    text(outer.from, outer.from + open.length) === open &&
    text(outer.to - close.length, outer.to) === close &&
    !(repeats && (before === open[0] || after === close[0]))
  const around = {from: from - open.length, to: to + close.length}
  if (
    around.from >= 0 &&
    isDelimited(around, text(around.from - 1, around.from), text(around.to, around.to + 1))
  )
    return [remove(around.from, from), remove(to, around.to)]
  const inner = {from: from + open.length, to: to - close.length}
  if (
    inner.from <= inner.to &&
    isDelimited({from, to}, text(inner.from, inner.from + 1), text(inner.to - 1, inner.to))
  )
    return [remove(from, inner.from), remove(inner.to, to)]
  // Blanks at the ends stay outside, where there is anything else.
  const selected = text(from, to)
  const [start, end] = selected.trim()
    ? [from + selected.length - selected.trimStart().length, from + selected.trimEnd().length]
    : [from, to]
  return [
    {from: start, to: start, insert: open},
    {from: end, to: end, insert: close},
  ]
}

/** Puts marks around the caret among those that wait there for text, or takes them away. */
function toggleWaiting(
  state: EditorState,
  caret: number,
  open: string,
  close: string,
): Transaction | undefined {
  const waiting = emptyMarksOf(state)
  if (!waiting || !kindOf(open)) return
  const [before, after] = [state.sliceDoc(waiting.from, caret), state.sliceDoc(caret, waiting.to)]
  const has = before.match(/\*\*|~~|==|<[^>]+>|./g)!.includes(open)
  const marks = has ? [before.replace(open, ""), after.replace(close, "")] : [before + open, close + after]
  return formatted(
    state,
    [{...waiting, insert: marks.join("")}],
    EditorSelection.single(waiting.from + marks[0]!.length),
  )
}

/** Where a caret that stands within a mark means: at the text beside it. */
function besideMark(state: EditorState, caret: number): number {
  const mark = nodeAt(state, caret)
  if (!isEmphasisMark(mark) || mark.from >= caret || mark.to <= caret) return caret
  return mark.prevSibling ? mark.from : mark.to
}

function toggleCaret(
  state: EditorState,
  position: number,
  open: string,
  close: string,
  kind?: string,
): TextChange[] {
  const caret = besideMark(state, position)
  const markup = kind ? markupAround(state, caret, kind) : undefined
  return markup
    ? [
        remove(markup.from, markup.innerFrom),
        ...(isLiteral(markup) ? escapeSigns(state, {from: markup.innerFrom, to: markup.innerTo}) : []),
        remove(markup.innerTo, markup.to),
      ]
    : toggleText(state, {from: caret, to: caret}, open, close, kind !== undefined)
}

/** Where text becomes code, or code text, backslashes go from or come to its signs. In formulas they mean the same. */
function signChanges(state: EditorState, block: FormattableBlock, kind: string, add: boolean): TextChange[] {
  const {pieces, chosen} = selectedPieces(block, kind, (from, to) => state.sliceDoc(from, to))
  if (add) return kind === "InlineCode" ? chosen.flatMap(piece => unescapeSigns(state, piece)) : []
  return pieces
    .filter(piece => isWithin(piece, block.selected) && piece.markup.some(markup => markup.kind === kind))
    .flatMap(piece => escapeSigns(state, piece))
}

function toggleSelection(state: EditorState, range: TextRange, delimiters: Delimiters): TextChange[] {
  const blocks = formattableBlocks(state, range)
  const add = !blocks.some(block => isFormatted(state, block, delimiters.kind))
  return blocks.flatMap(block => [
    ...restyle(state, block, delimiters, add),
    ...(isLiteral(delimiters) ? signChanges(state, block, delimiters.kind, add) : []),
  ])
}

/** The parts of a selection that a link is put around: in each block one, or more where another link parts it. */
function linkedTexts(state: EditorState, range: TextRange): TextRange[] {
  const read: ReadText = (from, to) => state.sliceDoc(from, to)
  const blocks = formattableBlocks(state, range)
  if (!blocks.length) return [range]
  return blocks
    .flatMap(block => stretchesOf(selectedPieces(block, "Link", read), () => true))
    .filter(({markup}) => !markup.some(isLiteral))
}

/**
 * Formats the selected text with a pair of delimiters, or takes the formatting away where the text has it.
 * Works block by block; the same text stays selected.
 */
export function toggleInlineMarkup(state: EditorState, open: string, close = open): Transaction {
  const {empty, head} = state.selection.main
  const {from, to} = withWholeParts(state, state.selection.main)
  const kind = kindOf(open)
  const waiting = empty && toggleWaiting(state, head, open, close)
  if (waiting) return waiting
  let changes: TextChange[]
  if (empty) changes = toggleCaret(state, head, open, close, kind)
  else if (kind) changes = toggleSelection(state, {from, to}, {kind, open, close})
  else changes = linkedTexts(state, {from, to}).flatMap(range => toggleText(state, range, open, close, false))

  if (!empty) return formatSelection(state, changes)
  const all = withTextBrackets(state, changes)
  const [first] = changes
  const start = state.changes(all).mapPos(first?.insert ? first.from : from, -1)
  return formatted(state, all, EditorSelection.single(first?.insert ? start + open.length : start))
}
