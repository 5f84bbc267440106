// Formatted text written anew from parts of others.
import type {EditorState} from "@codemirror/state"
import {type Markup, type Piece, piecesOf} from "../inline-markup/pieces"
import {isBlank, isLikeMarkup, type TextChange} from "../inline-markup/render"
import {changed, spell} from "../inline-markup/spelling"
import type {Leaf} from "./leaves"

/** A stretch of source with the pieces of text in it. */
export interface TextPart {
  source: string
  pieces: readonly Piece[]
}

/** The part of a block's text between two positions. */
export function partOf(state: EditorState, {node, ...text}: Leaf, from: number, to: number): TextPart {
  const pieces = node ? piecesOf(node, text, (from, to) => state.sliceDoc(from, to)) : []
  return {
    source: state.sliceDoc(from, to),
    pieces: pieces
      .map(piece => ({...piece, from: Math.max(piece.from, from) - from, to: Math.min(piece.to, to) - from}))
      .filter(piece => piece.from < piece.to),
  }
}

/** Text in one formatting. */
export const plainPart = (source: string, markup: readonly Markup[]): TextPart => ({
  source,
  pieces: source ? [{from: 0, to: source.length, markup}] : [],
})

/** Where a position goes by changes; -1 stays in front of what is put there. */
function follow(position: number, changes: readonly TextChange[], side: -1 | 1) {
  let moved = position
  for (const {from, to, insert} of changes) {
    if (from > position || (from === position && side < 0)) break
    moved += insert.length - (Math.min(to, position) - from)
    if (to > position) break
  }
  return moved
}

/** Text whose further lines begin as those of the block that it comes to; a heading has none. */
export function withLineBreaks({source, pieces}: TextPart, isHeading: boolean, prefix: string): TextPart {
  const breaks = isHeading ? /(?: {2,}|\\)?\n[ \t]*/g : /\n/g
  const changes = [...source.matchAll(breaks)].map(({0: {length}, index}) => ({
    from: index,
    to: index + length,
    insert: isHeading ? " " : `\n${prefix}`,
  }))
  return {
    source: changed(source, changes),
    pieces: pieces.map(piece => ({
      ...piece,
      from: follow(piece.from, changes, -1),
      to: follow(piece.to, changes, 1),
    })),
  }
}

/**
 * Writes parts one behind the other as one text, in which each keeps its formatting.
 * The caret goes behind the new text, or to where the others meet.
 */
export function joinParts(state: EditorState, before: TextPart, added: TextPart, after: TextPart) {
  const source = before.source + added.source + after.source
  const shifted = (part: TextPart, by: number) =>
    part.pieces.map(piece => ({...piece, from: piece.from + by, to: piece.to + by}))
  const addedAt = before.source.length
  const afterAt = addedAt + added.source.length
  const [left, middle, right] = [shifted(before, 0), shifted(added, addedAt), shifted(after, afterAt)]
  // Only where they meet may marks move away from blanks.
  const atSeam = new Set([left.at(-1), right[0]])
  // A blank that stood outside for marks to count goes back between words of one formatting.
  const markupOf = (pieces: readonly Piece[], index: number) => {
    const [before, piece, after] = [pieces[index - 1], pieces[index]!, pieces[index + 1]]
    const isGap = atSeam.has(piece) && !piece.markup.length && isBlank(source.slice(piece.from, piece.to))
    const isJoined = isGap && before && after && isLikeMarkup(before.markup, after.markup)
    // Raised and lowered text has no blanks.
    return isJoined && !before.markup.some(({kind}) => /^Su(?:b|per)script$/.test(kind))
      ? before.markup
      : piece.markup
  }
  const written = (middle: readonly Piece[]) =>
    [...left, ...middle, ...right].map((piece, index, pieces) => ({
      ...piece,
      markup: markupOf(pieces, index),
      before: atSeam.has(piece) || middle.includes(piece) ? [] : piece.markup,
    }))
  // Beside a letter, marks around other marks are none: plain text takes on the formatting that begins or ends there.
  const beside = [left.at(-1), right[0]].find(piece => piece?.markup.length)?.markup ?? []
  const adapted = middle.map(piece => (piece.markup.length ? piece : {...piece, markup: beside}))
  const changes = spell(state, source, [written(middle), written(adapted)])
  const last = middle.at(-1) ?? left.at(-1)
  // What is written behind a link is no part of it.
  const isLink = middle.at(-1)?.markup.some(({kind}) => kind === "Link")
  const caret = isLink
    ? follow(afterAt, changes, -1)
    : last
      ? follow(last.to, changes, -1)
      : follow(right[0]?.from ?? source.length, changes, 1)
  return {text: changed(source, changes), caret}
}
