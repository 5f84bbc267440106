// Writing pieces back as Markdown, with the fewest marks that keep every piece's formatting.
import {textDifference} from "../../syntax/raw-text"
import type {Markup, Piece, ReadText} from "./pieces"

/** A piece whose markup is about to change. */
export interface RestyledPiece extends Piece {
  /** The markup that it had. */
  before: readonly Markup[]
}

export interface TextChange {
  from: number
  to: number
  insert: string
}

/** Emphasis-like marks don't count as such with a blank on their inner side, and elements would format it. */
const needsText = ({kind}: Markup) => !/^(?:Link|InlineCode)$/.test(kind)

const blankStart = /^(?:\\?\n[ \t>]*|\s)+/
const blankEnd = /(?:\\?\n[ \t>]*|\s)+$/

export const isBlank = (text: string) => text.replace(blankStart, "") === ""

/** Cuts the blanks off both ends of a piece, unless they belong to code. */
function cutBlanks(piece: RestyledPiece, read: ReadText): RestyledPiece[] {
  const text = read(piece.from, piece.to)
  if (isBlank(text) || piece.markup.at(-1)?.kind === "InlineCode") return [piece]
  const start = piece.from + (blankStart.exec(text)?.[0].length ?? 0)
  const end = piece.to - (blankEnd.exec(text)?.[0].length ?? 0)
  const ends = [piece.from, start, end, piece.to]
  return [0, 1, 2].flatMap(index => {
    const [from, to] = [ends[index]!, ends[index + 1]!]
    return from < to ? {...piece, from, to} : []
  })
}

/** How much of the markup around two pieces goes on from one to the other. */
export function sharedDepth(left: readonly Markup[] = [], right: readonly Markup[] = []) {
  let depth = 0
  while (depth < left.length && left[depth] === right[depth]) depth++
  return depth
}

/** Takes the blanks where markup newly begins or ends out of it. */
function freeBlanks(pieces: RestyledPiece[], read: ReadText): RestyledPiece[] {
  const filled = (piece: RestyledPiece) => !isBlank(read(piece.from, piece.to))
  return pieces.map((piece, index) => {
    if (filled(piece)) return piece
    const neighbours = [pieces.slice(0, index).findLast(filled), pieces.slice(index + 1).find(filled)]
    const isNewEdge = (markup: readonly Markup[], other: RestyledPiece | undefined) => {
      const last = markup.at(-1)!
      const isNew = !piece.before.includes(last) || piece.before.length !== markup.length
      const wentOn = isNew || other?.before.includes(last)
      return wentOn && sharedDepth(markup, other?.markup) < markup.length
    }
    let {markup} = piece
    // Code that is nothing but a blank would show, and a link would have no text.
    const isAlone = neighbours.every(other => sharedDepth(markup, other?.markup) < markup.length)
    if (markup.length && !needsText(markup.at(-1)!) && isAlone) markup = markup.slice(0, -1)
    while (markup.length && needsText(markup.at(-1)!) && neighbours.some(other => isNewEdge(markup, other)))
      markup = markup.slice(0, -1)
    return {...piece, markup}
  })
}

/** Marks that close and open between the markup of two pieces. */
function marksBetween(
  left: readonly Markup[],
  right: readonly Markup[],
  mark: (markup: Markup, side: "open" | "close") => string,
) {
  const shared = sharedDepth(left, right)
  const closing = left
    .slice(shared)
    .toReversed()
    .map(markup => mark(markup, "close"))
  return [...closing, ...right.slice(shared).map(markup => mark(markup, "open"))].join("")
}

/** The brackets of footnotes, or of links to notes, stand each for themselves. */
const isSameMarkup = (a: Markup, b: Markup) =>
  a.kind === b.kind && a.open === b.open && a.close === b.close && (a.from === b.from || !/\]$/.test(a.close))

export const isLikeMarkup = (left: readonly Markup[], right: readonly Markup[]) =>
  left.length === right.length && left.every((one, depth) => isSameMarkup(one, right[depth]!))

/**
 * Makes one of two like markups that come to touch because what stood between them is gone: side by side their
 * marks would read differently.
 */
function joinTouching(pieces: readonly RestyledPiece[]): RestyledPiece[] {
  const joined = new Map<Markup, Markup>()
  const isChanged = (piece: RestyledPiece | undefined) => piece !== undefined && piece.markup !== piece.before
  let left: readonly Markup[] = []
  return pieces.map((piece, index) => {
    const markup = piece.markup.map(one => joined.get(one) ?? one)
    if (isChanged(piece) || isChanged(pieces[index - 1]))
      for (const [depth, other] of markup.entries()) {
        const one = left[depth]
        if (!one || (one !== other && !isSameMarkup(one, other))) break
        joined.set(other, one)
        markup[depth] = one
      }
    left = markup
    return {...piece, markup}
  })
}

/** Markup that begins more than once: underscores can't do so within a word, asterisks can. */
function splitMarkup(pieces: readonly Piece[]): Set<Markup> {
  const seen = new Set<Markup>()
  const split = new Set<Markup>()
  pieces.forEach(({markup}, index) => {
    for (const one of markup) {
      if (seen.has(one) && !pieces[index - 1]?.markup.includes(one)) split.add(one)
      seen.add(one)
    }
  })
  return split
}

/** What makes one text of another that stands at a position; nothing when they are the same. */
export function smallestChange(position: number, old: string, text: string): TextChange | undefined {
  const change = textDifference(old, text)
  return change && {...change, from: position + change.from, to: position + change.to}
}

/** The changes that give the pieces of a range the markup they should have. */
export function renderPieces(
  restyled: readonly RestyledPiece[],
  range: {from: number; to: number},
  read: ReadText,
): TextChange[] {
  const pieces = freeBlanks(
    joinTouching(restyled).flatMap(piece => cutBlanks(piece, read)),
    read,
  )
  const split = splitMarkup(pieces)
  const mark = (markup: Markup, side: "open" | "close") =>
    split.has(markup) && /^_+$/.test(markup.open) ? "*".repeat(markup.open.length) : markup[side]
  const changes: TextChange[] = []
  for (let index = 0; index <= pieces.length; index++) {
    const [left, right] = [pieces[index - 1], pieces[index]]
    const from = left?.to ?? range.from
    const to = right?.from ?? range.to
    const insert = marksBetween(left?.markup ?? [], right?.markup ?? [], mark)
    const change = smallestChange(from, read(from, to), insert)
    if (change) changes.push(change)
  }
  return changes
}
