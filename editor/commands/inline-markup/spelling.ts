// Writing formatted text so that it reads as it is meant.
import {language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {type Markup, type Piece, piecesOf, type ReadText} from "./pieces"
import {type RestyledPiece, renderPieces, type TextChange} from "./render"

/** Every character but blanks and brackets, which can be text or marks, each with the kinds of markup around it. */
function styles(pieces: readonly Piece[], read: ReadText): string {
  return pieces
    .map(({from, to, markup}) => {
      const marks = markup.filter(({close}) => close !== "]")
      const kinds = marks
        .map(({kind}) => kind)
        .sort()
        .join()
      return read(from, to)
        .replace(/\n[ \t>]*|[\s[\]]/g, "")
        .replace(/./gsu, character => `${kinds}:${character} `)
    })
    .join("")
}

/** A text after changes to it, which are in order. */
export function changed(text: string, changes: readonly TextChange[]): string {
  let result = ""
  let position = 0
  for (const {from, to, insert} of changes) {
    result += text.slice(position, from) + insert
    position = to
  }
  return result + text.slice(position)
}

/** A change can put marks side by side that then read differently: parses the result and compares. */
function readsAsMeant(state: EditorState, text: string, pieces: readonly Piece[], changes: TextChange[]) {
  const parser = state.facet(language)?.parser
  if (!parser) return true
  // Line ends and what a quote or list puts after them are blanks to the text's formatting.
  const result = changed(text, changes).replace(/\n[ \t>]*/g, gap => " ".repeat(gap.length))
  const block = parser.parse(result).topNode.firstChild
  if (!block) return false
  const readResult: ReadText = (from, to) => result.slice(from, to)
  const actual = piecesOf(block, {from: 0, to: result.length}, readResult)
  return styles(actual, readResult) === styles(pieces, (from, to) => text.slice(from, to))
}

/** The same pieces with other marks for one kind of markup. */
function withMarks(
  pieces: RestyledPiece[],
  kind: string,
  marks: (markup: Markup) => Partial<Markup>,
): RestyledPiece[] {
  const swapped = new Map<Markup, Markup>()
  const swap = (markup: Markup) => {
    if (markup.kind !== kind) return markup
    if (!swapped.has(markup)) swapped.set(markup, {...markup, ...marks(markup)})
    return swapped.get(markup)!
  }
  return pieces.map(piece => ({...piece, markup: piece.markup.map(swap), before: piece.before.map(swap)}))
}

/** Underscores are marks only at the edges of words, and asterisks not beside all others. */
const madeOf = (sign: "_" | "*") => (markup: Markup) => {
  const mark = sign.repeat(markup.open.length)
  return {open: mark, close: mark}
}

/** Tildes side by side read differently, at the start of a line as code; and neither mark holds blanks. */
const tagged = (tag: "sub" | "sup") => () => ({kind: `<${tag}>`, open: `<${tag}>`, close: `</${tag}>`})

/** The same pieces, with other markup where there are several around a changed one. */
const renested = (pieces: RestyledPiece[], nest: (markup: readonly Markup[]) => readonly Markup[]) =>
  pieces.map(piece =>
    piece.markup === piece.before || piece.markup.length < 2 ? piece : {...piece, markup: nest(piece.markup)},
  )

// Between a letter and other marks, only those of a highlight are read as such, and beside Chinese those of bold text.
const withOutside = (kind: string) => (markup: readonly Markup[]) =>
  markup.toSorted((a, b) => Number(b.kind === kind) - Number(a.kind === kind))
const withInnermostOnly = (markup: readonly Markup[]) =>
  markup.filter((one, depth) => depth === markup.length - 1 || /^(?:Link$|<)/.test(one.kind))

/** The changes that give a text one of several markups: the first that reads as it is meant. */
export function spell(
  state: EditorState,
  text: string,
  candidates: readonly RestyledPiece[][],
): TextChange[] {
  const read: ReadText = (from, to) => text.slice(from, to)
  const spellings = [
    ...candidates.flatMap(pieces => [
      pieces,
      withMarks(pieces, "Emphasis", madeOf("_")),
      withMarks(pieces, "StrongEmphasis", madeOf("_")),
      withMarks(pieces, "Emphasis", madeOf("*")),
      withMarks(pieces, "StrongEmphasis", madeOf("*")),
      withMarks(pieces, "Subscript", tagged("sub")),
      withMarks(pieces, "Superscript", tagged("sup")),
      renested(pieces, withOutside("Highlight")),
      renested(pieces, withOutside("StrongEmphasis")),
    ]),
    ...candidates.map(pieces => renested(pieces, withInnermostOnly)),
  ]
  let first: TextChange[] | undefined
  for (const pieces of spellings) {
    const changes = renderPieces(pieces, {from: 0, to: text.length}, read)
    if (readsAsMeant(state, text, pieces, changes)) return changes
    first ??= changes
  }
  return first ?? []
}
