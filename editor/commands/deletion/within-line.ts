import {type CharCategory, type EditorState, findClusterBreak} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isFootnoteMark, nodeAt, type TextRange, wordLength} from "../../syntax"
import {isContents} from "../inline-markup/blocks"
import {hiddenSourceAround} from "../inline-markup/hidden-source"
import {piecesOf} from "../inline-markup/pieces"
import {leavesWithin} from "../replace/leaves"
import {replacing} from "../replace/selection"
import {type CommandTarget, editableCaret} from "../target"
import {deleteStructure} from "."
import {type Direction, deletionEvent} from "./delete"
import {deleteEmptyMarks, deleteTextMark} from "./marks"

/** A letter as its reader sees it, or a whole picture, formula or the like. */
interface Sign extends TextRange {
  /** Signs side by side of one kind are a word; what is drawn is one by itself. */
  kind: CharCategory | SyntaxNode
  text: string
}

interface DrawnSign extends Sign {
  kind: SyntaxNode
}

/** What a drawing is in place of text. */
const object = "\ufffc"

/** The parts of a picture around a caret in its text: from there, each reaches to an end of the picture. */
function marksOfPicture(picture: SyntaxNode, caret: number): TextRange[] | undefined {
  const [opening, closing] = picture.getChildren("LinkMark")
  if (!opening || !closing || caret < opening.to || caret > closing.from) return
  return [
    {from: picture.from, to: opening.to},
    {from: closing.from, to: picture.to},
  ]
}

/** What shows as a drawing in place of its source. A caret in its text makes text of that. */
function drawnWithin(state: EditorState, block: SyntaxNode, caret: number): DrawnSign[] {
  const drawn: DrawnSign[] = []
  if (isContents(state, block)) return [{from: block.from, to: block.to, kind: block, text: object}]
  const add = (kind: SyntaxNode, {from, to}: TextRange = kind) => drawn.push({from, to, kind, text: object})
  block.cursor().iterate(({name, from, to, node}) => {
    const isAround = from < caret && to > caret
    if (isAround && name !== "Image") return true
    const isDrawn = /^(?:Image|InlineMath|Autolink|Emoji|HTMLTag)$/.test(name) || isFootnoteMark(state, node)
    const marks = isAround ? marksOfPicture(node, caret) : undefined
    if (marks) for (const mark of marks) add(node, mark)
    else if (isDrawn) add(node)
    return !isDrawn
  })
  return drawn
}

/** The signs of a block's text within a range, without the marks between them. */
function signsOf(state: EditorState, block: SyntaxNode, range: TextRange, caret: number): Sign[] {
  const isSource = hiddenSourceAround(state, range) !== undefined
  const pieces = isSource ? [range] : piecesOf(block, range, (from, to) => state.sliceDoc(from, to))
  // Tags that format text are marks of it.
  const isMark = (tag: TextRange) => !pieces.some(({from, to}) => from <= tag.from && to >= tag.to)
  const drawn = isSource
    ? []
    : drawnWithin(state, block, caret).filter(
        ({from, to, kind}) =>
          from < range.to && to > range.from && !(kind.name === "HTMLTag" && isMark(kind)),
      )
  const signs: Sign[] = [...drawn]
  const categorize = state.charCategorizer(caret)
  for (const piece of pieces) {
    const text = state.sliceDoc(piece.from, piece.to)
    for (let start = 0; start < text.length; ) {
      // A sign that is written with a backslash goes with it.
      const isEscaped = text[start] === "\\" && nodeAt(state, piece.from + start, 1).name === "Escape"
      const end = findClusterBreak(text, isEscaped ? start + 1 : start)
      const [from, to] = [piece.from + start, piece.from + end]
      const letter = text.slice(isEscaped ? start + 1 : start, end)
      if (!drawn.some(one => from >= one.from && from < one.to))
        signs.push({from, to, kind: categorize(letter), text: letter})
      start = end
    }
  }
  return signs.sort((a, b) => a.from - b.from)
}

/** How many signs from the caret on are a word; blanks right at the caret belong to it. */
const countWord = (direction: Direction) => (signs: readonly Sign[]) => {
  const first = signs.findIndex(({text}) => text.trim())
  if (first < 0) return signs.length
  const other = signs.findIndex(({kind}, index) => index > first && kind !== signs[first]!.kind)
  const letters = signs.slice(0, other < 0 ? signs.length : other).map(({text}) => text)
  const length = wordLength((direction < 0 ? letters.toReversed() : letters).join(""), direction)
  let count = 0
  for (let reached = 0; reached < length; count++) reached += letters[count]!.length
  return count
}

/** What shows between a caret and an end of its line, from the caret on; nothing in code. */
function signsBeside(state: EditorState, caret: number, direction: Direction): Sign[] | undefined {
  const line = state.doc.lineAt(caret)
  const beside = line.text.slice(...(direction < 0 ? [0, caret - line.from] : [caret - line.from]))
  // Blanks at the ends of a line are no part of its block.
  const blanks = (direction < 0 ? /[ \t]*$/ : /^[ \t]*/).exec(beside)![0].length
  const text = caret + direction * blanks
  const [leaf] = leavesWithin(state, {from: text, to: text})
  if (leaf?.kind === "raw") return
  const {from, to} = hiddenSourceAround(state, {from: caret, to: caret}) ?? leaf ?? {from: caret, to: caret}
  const range =
    direction < 0 ? {from: Math.max(line.from, from), to: caret} : {from: caret, to: Math.min(line.to, to)}
  const signs = leaf?.node && range.from < range.to ? signsOf(state, leaf.node, range, caret) : []
  return direction < 0 ? signs.toReversed() : signs
}

/** Where the word beside a caret ends that doesn't stand at the edge of its line's text; nothing in code. */
export function wordEdge(state: EditorState, caret: number, direction: Direction): number | undefined {
  const signs = signsBeside(state, caret, direction) ?? []
  return signs[countWord(direction)(signs) - 1]?.[direction < 0 ? "from" : "to"]
}

/**
 * Deletes some of what shows between the caret and an end of its line, whatever marks stand between. Where nothing does,
 * it deletes what keeps the lines apart.
 * @param count how many signs, from the caret on
 */
const deleteWithinLine =
  (direction: Direction, count: (signs: readonly Sign[]) => number) =>
  (target: CommandTarget): boolean => {
    const {state} = target
    const caret = editableCaret(target)
    if (caret === undefined) return false
    if (deleteEmptyMarks(direction)(target) || (direction < 0 && deleteTextMark(target))) return true
    const signs = signsBeside(state, caret, direction)
    if (!signs) return false
    if (!signs.length && !hiddenSourceAround(state, {from: caret, to: caret})) {
      deleteStructure(target, direction, false)
      return true
    }
    const last = signs[count(signs) - 1]
    if (!last) return true
    const word = {from: Math.min(caret, last.from), to: Math.max(caret, last.to)}
    target.dispatch(state.update(replacing(state, word), {userEvent: deletionEvent(direction)}))
    return true
  }

/** Ctrl with Backspace or Delete in text. */
export const deleteWord = (direction: Direction) => deleteWithinLine(direction, countWord(direction))

/** @param edge where the line ends, if that isn't its end in the source */
export const deleteToLineEdge = (direction: Direction, edge?: number) =>
  deleteWithinLine(direction, signs => {
    const isBeyond = ({from, to}: Sign) => edge !== undefined && (direction < 0 ? from < edge : to > edge)
    const end = signs.findIndex(isBeyond)
    return end < 0 ? signs.length : end
  })
