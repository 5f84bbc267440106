// Giving a stretch of text a formatting, or taking it away.

import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import type {TextRange} from "../../syntax"
import type {FormattableBlock} from "./blocks"
import {isLiteral, isWikiLink, type Markup, type Piece, piecesOf, type ReadText} from "./pieces"
import {isBlank, type RestyledPiece, sharedDepth, type TextChange} from "./render"
import {withWholeParts} from "./selection"
import {spell} from "./spelling"

export interface Delimiters {
  /** The kind of markup that they make. */
  kind: string
  open: string
  close: string
}

/** The pieces of a block, cut where the selection and what is drawn begin and end. */
function cutPieces({node, text, selected}: FormattableBlock, drawn: TextRange[], read: ReadText): Piece[] {
  const edges = [selected, ...drawn].flatMap(({from, to}) => [from, to])
  return piecesOf(node, text, read, "marks").flatMap(({from, to, markup}) => {
    const cuts = edges.filter(cut => cut > from && cut < to).sort((a, b) => a - b)
    const ends = [from, ...new Set(cuts), to]
    return ends.slice(1).map((end, index) => ({from: ends[index]!, to: end, markup}))
  })
}

export const isWithin = (inner: TextRange, outer: TextRange) =>
  inner.from >= outer.from && inner.to <= outer.to

/** Whether brackets are the mark of a footnote, which holds no text. */
export const isFootnote = ({kind, innerFrom}: Markup, read: ReadText) =>
  kind === "Link" && read(innerFrom, innerFrom + 1) === "^"

/** Whether marks can only stand around a link, not in it. */
const isClosed = (markup: Markup, read: ReadText) => isWikiLink(markup) || isFootnote(markup, read)

/** Pictures and the like, which code and formulas can't hold. */
function drawnIn(block: SyntaxNode): TextRange[] {
  const drawn: TextRange[] = []
  block.cursor().iterate(({name, from, to}) => {
    if (/^(?:Image|Emoji|HTMLTag)$/.test(name)) drawn.push({from, to})
  })
  return drawn
}

export interface Selected {
  pieces: readonly Piece[]
  /** The selected ones that the markup can be put around. */
  open: ReadonlySet<Piece>
  /** Those that hold more than blanks and the marks of footnotes. */
  chosen: readonly Piece[]
  kind: string
}

export function selectedPieces(block: FormattableBlock, kind: string, read: ReadText): Selected {
  const drawn = isLiteral({kind}) ? drawnIn(block.node) : []
  const pieces = cutPieces(block, drawn, read)
  const isNote = (markup: Markup) => isFootnote(markup, read)
  const isShut = (markup: Markup) =>
    isLiteral({kind})
      ? isClosed(markup, read) || (isLiteral(markup) && markup.kind !== kind)
      : kind === "Link" && markup.kind === kind
  const open = pieces.filter(
    piece =>
      isWithin(piece, block.selected) &&
      !piece.markup.some(isShut) &&
      !drawn.some(part => isWithin(piece, part)),
  )
  const chosen = open.filter(piece => !isBlank(read(piece.from, piece.to)) && !piece.markup.some(isNote))
  return {pieces, open: new Set(open), chosen, kind}
}

/**
 * The chosen pieces as far as nothing parts them, with the marks between them as text.
 * @param isText whether marks of a kind can be that
 */
export function stretchesOf({pieces, open, chosen}: Selected, isText: (markup: Markup) => boolean): Piece[] {
  const kept = new Set<Markup>()
  for (const piece of pieces) {
    const last = open.has(piece) ? piece.markup.findLastIndex(markup => !isText(markup)) : Infinity
    for (const markup of piece.markup.slice(0, last + 1)) kept.add(markup)
  }
  const depthOf = ({markup}: Piece) => markup.filter(one => kept.has(one)).length
  const stretches: Piece[][] = []
  let last: Piece | undefined
  for (const piece of pieces) {
    if (chosen.includes(piece)) {
      const depth = depthOf(piece)
      if (last && depth === depthOf(last) && sharedDepth(last.markup, piece.markup) >= depth)
        stretches.at(-1)!.push(piece)
      else stretches.push([piece])
      last = piece
    } else if (!open.has(piece)) last = undefined
  }
  return stretches.map(stretch => {
    const [first, last] = [stretch[0]!, stretch.at(-1)!]
    const depth = sharedDepth(first.markup, last.markup)
    return {
      from: first.markup[depth]?.from ?? first.from,
      to: last.markup[depth]?.to ?? last.to,
      markup: first.markup.slice(0, depth),
    }
  })
}

/** A formula takes the marks of formats in it as its own signs, which they may well be: "2*3*4". */
function withSigns(found: Selected): Selected {
  const chosen = stretchesOf(found, ({kind}) => !/^(?:Link$|<)/.test(kind))
  const others = found.pieces.filter(piece => !chosen.some(stretch => isWithin(piece, stretch)))
  const pieces = [...chosen, ...others].sort((a, b) => a.from - b.from)
  return {...found, pieces, open: new Set(chosen), chosen}
}

const ofKind = (kind: string) => (markup: Markup) => markup.kind === kind

/** Whether all of the selected text has a formatting, or some text that has it is selected as a whole. */
export function isFormatted(state: EditorState, block: FormattableBlock, kind: string): boolean {
  const read: ReadText = (from, to) => state.sliceDoc(from, to)
  const {pieces, chosen} = selectedPieces(block, kind, read)
  if (!chosen.length) return false
  if (chosen.every(piece => piece.markup.some(ofKind(kind)))) return true
  const isWhole = (markup: Markup) =>
    pieces.every(
      piece =>
        !piece.markup.includes(markup) ||
        isWithin(piece, block.selected) ||
        isBlank(read(piece.from, piece.to)),
    )
  return chosen.some(piece => piece.markup.filter(ofKind(kind)).some(isWhole))
}

/** Takes a kind of markup from the selected pieces; of nested HTML elements only the innermost. */
function without({pieces, kind}: Selected, selected: TextRange): RestyledPiece[] {
  return pieces.map(piece => {
    const before = piece.markup
    if (!isWithin(piece, selected)) return {...piece, before}
    const innermost = before.findLast(ofKind(kind))
    const keeps = kind.startsWith("<")
      ? (markup: Markup) => markup !== innermost
      : (markup: Markup) => markup.kind !== kind
    return {...piece, before, markup: before.filter(keeps)}
  })
}

type Placement = (markup: readonly Markup[]) => number

/** Puts new markup around the selected pieces, and takes markup of the same kind that they touch into it. */
function within(
  {pieces, kind}: Selected,
  open: ReadonlySet<Piece>,
  added: Markup,
  place: Placement,
): RestyledPiece[] {
  const touched = new Set([...open].flatMap(({markup}) => markup.filter(ofKind(kind))))
  return pieces.map(piece => {
    const before = piece.markup
    const joins = open.has(piece) || before.some(markup => touched.has(markup))
    if (!joins) return {...piece, before}
    const others = before.filter(markup => !touched.has(markup))
    return {...piece, before, markup: others.toSpliced(place(others), 0, added)}
  })
}

/** A delimiter that code doesn't contain. */
function codeDelimiters(text: string): Pick<Markup, "open" | "close"> {
  const runs = new Set((text.match(/`+/g) ?? []).map(run => run.length))
  let length = 1
  while (runs.has(length)) length++
  const mark = "`".repeat(length)
  const gap = /^`|`$/.test(text) ? " " : ""
  return {open: mark + gap, close: gap + mark}
}

/** A word is often selected with the blank behind it, which would belong to its code. */
function withoutEdgeBlanks({from, to}: TextRange, read: ReadText): TextRange {
  const text = read(from, to)
  return text.trim()
    ? {from: from + text.length - text.trimStart().length, to: from + text.trimEnd().length}
    : {from, to}
}

/** A range without the signs at its ends that are no letters; nothing when there are none, or no letters. */
function withoutEdgeSigns({from, to}: TextRange, read: ReadText): TextRange | undefined {
  const text = read(from, to)
  const letters = /[\p{L}\p{N}](?:.*[\p{L}\p{N}])?/su.exec(text)
  if (!letters || letters[0] === text) return
  return {from: from + letters.index, to: from + letters.index + letters[0].length}
}

/** The same without the address or the like that the letters at an end belong to: marks can't stand in it. */
function coreOf(state: EditorState, selected: TextRange, read: ReadText): TextRange | undefined {
  const letters = withoutEdgeSigns(selected, read)
  if (!letters) return
  const {from, to} = letters
  const first = withWholeParts(state, {from, to: from + 1})
  const last = withWholeParts(state, {from: to - 1, to})
  const core = {from: first.from < from ? first.to : from, to: last.to > to ? last.from : to}
  return core.from < core.to ? withoutEdgeBlanks(core, read) : undefined
}

/** The changes that give the selected text of a block a formatting, or take it away. */
export function restyle(
  state: EditorState,
  selection: FormattableBlock,
  delimiters: Delimiters,
  add: boolean,
): TextChange[] {
  const read: ReadText = (from, to) => state.sliceDoc(from, to)
  const block =
    add && delimiters.kind === "InlineCode"
      ? {...selection, selected: withoutEdgeBlanks(selection.selected, read)}
      : selection
  const {text, selected} = block
  const selectedText = selectedPieces(block, delimiters.kind, read)
  const found = add && delimiters.kind === "InlineMath" ? withSigns(selectedText) : selectedText
  if (!found.chosen.length) return []

  const candidates: RestyledPiece[][] = []
  if (add) {
    const marks =
      delimiters.kind === "InlineCode"
        ? codeDelimiters(found.chosen.map(({from, to}) => read(from, to).replace(/\\`/g, "`")).join(""))
        : delimiters
    const added: Markup = {
      kind: delimiters.kind,
      from: selected.from,
      innerFrom: selected.from,
      innerTo: selected.to,
      to: selected.to,
      open: marks.open,
      close: marks.close,
    }
    // Around the markup that is selected with its marks, within the rest; nothing can be inside code or a formula.
    const asSelected: Placement = markup => {
      const index = markup.findIndex(one => isLiteral(one) || isWithin(one, selected))
      return index < 0 ? markup.length : index
    }
    const inside: Placement = markup => {
      const closed = markup.findIndex(one => isClosed(one, read))
      return closed < 0 ? markup.length : closed
    }
    const places = isLiteral(delimiters) ? [inside] : [asSelected, inside, () => 0]
    // Behind a letter, no format can begin with the mark of a footnote.
    const isNote = ({markup}: Piece) => markup.some(one => isFootnote(one, read))
    const withoutNotes = new Set([...found.open].filter(piece => !isNote(piece)))
    for (const open of [found.open, withoutNotes])
      for (const place of places) candidates.push(within(found, open, added, place))
    // Beside a letter, the marks of italic text are none if a comma or the like is the first that they hold.
    const core = coreOf(state, selected, read)
    const inner =
      core && !isLiteral(delimiters) && selectedPieces({...block, selected: core}, delimiters.kind, read)
    if (inner) candidates.push(within(inner, inner.open, added, asSelected))
  } else candidates.push(without(found, selected))

  return changesFor(state, text, candidates)
}

/** The changes that give a block's text one of several markups: the first that reads as it is meant. */
export function changesFor(
  state: EditorState,
  {from, to}: TextRange,
  candidates: readonly RestyledPiece[][],
): TextChange[] {
  const shifted = (range: RestyledPiece) => ({...range, from: range.from - from, to: range.to - from})
  const changes = spell(
    state,
    state.sliceDoc(from, to),
    candidates.map(pieces => pieces.map(shifted)),
  )
  return changes.map(change => ({...change, from: change.from + from, to: change.to + from}))
}
