import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {breakWidth, nodeAt, outward, ownTextStart, readItemLine} from "../../syntax"
import {furtherLineStart} from "../lists/items"
import {type FormattableBlock, formattableBlocks} from "./blocks"
import {type Markup, piecesOf} from "./pieces"

interface SplitPoint {
  /** What the break replaces, mostly nothing: blanks that would stand between text and a mark. */
  from: number
  to: number
  /** Marks that end the formatting before the break, and begin it anew behind it */
  close: string
  open: string
  /** The blanks that it replaces, in front of the caret and behind it. */
  before?: string
  after?: string
}

/** Formulas, pictures, and links that name a note, would mean something else in two parts. */
const isIndivisible = (state: EditorState, {name, from, to}: SyntaxNode) =>
  /^(?:InlineMath|Image)$/.test(name) || (name === "Link" && /^\[\[.*\]\]$/.test(state.sliceDoc(from, to)))

/** What breaks the text in something that can't be parted does so behind it, or in front of it where its text begins. */
function besideIndivisible(state: EditorState, caret: number) {
  const whole = [...outward(nodeAt(state, caret, -1))].find(node => isIndivisible(state, node))
  if (!whole || whole.to === caret) return caret
  return /^(?:\$|!\[?|\[\[?(?:[^|]*\|)?)$/.test(state.sliceDoc(whole.from, caret)) ? whole.from : whole.to
}

/** Where the text of a caret's line begins: the blanks that quotes and lists put before it are none. */
function lineStartAt(state: EditorState, block: FormattableBlock | undefined, caret: number): number {
  const line = state.doc.lineAt(caret)
  // An item without text is read as a part of the text above it.
  const isFurther = block && block.node.from < line.from && !readItemLine(line.text)
  return isFurther ? furtherLineStart(state, block.node.parent, line) : ownTextStart(state, caret)
}

/** Where text is broken at a caret so that both parts keep their formatting. */
export function splitPointAt(state: EditorState, position: number): SplitPoint {
  const caret = besideIndivisible(state, position)
  const [block] = formattableBlocks(state, {from: caret, to: caret})
  const line = state.doc.lineAt(caret)
  const lineStart = lineStartAt(state, block, caret)
  const split = splitFormatting(state, block, caret)
  const isLineStart = Math.min(caret, split.from) === lineStart
  if (!isLineStart || !block || block.node.from >= line.from) return split
  // The new break takes the place of the one that is there, and formats that end behind it end above.
  const above = state.doc.line(line.number - 1)
  const ended = formatsAround(state, block, caret).filter(({from, to}) => from < lineStart && to <= split.to)
  return {
    from: above.to - breakWidth(above.text),
    to: Math.max(lineStart, split.to),
    close: ended.map(({close}) => close).join("") + split.close,
    open: split.open,
  }
}

/** The formats around a caret, from the inside out. */
function formatsAround(state: EditorState, block: FormattableBlock | undefined, caret: number): Markup[] {
  const pieces = block ? piecesOf(block.node, block.text, (from, to) => state.sliceDoc(from, to)) : []
  const around = new Set<Markup>()
  for (const {markup} of pieces)
    for (const one of markup) if (one.from < caret && one.to > caret) around.add(one)
  return [...around].toReversed()
}

/** The caret's place in its line, or the one outside of the formats at whose ends it is: no mark may stand beside blanks. */
export function outsideMarksAt(state: EditorState, position: number): number {
  const caret = besideIndivisible(state, position)
  const [block] = formattableBlocks(state, {from: caret, to: caret})
  let place = caret
  for (const {from, innerFrom, innerTo, to} of formatsAround(state, block, caret))
    if (place <= innerFrom) place = from
    else if (place >= innerTo) place = to
  return place
}

function splitFormatting(state: EditorState, block: FormattableBlock | undefined, caret: number): SplitPoint {
  const around = formatsAround(state, block, caret)
  if (!around.length) return {from: caret, to: caret, close: "", open: ""}

  const line = state.doc.lineAt(caret)
  const start = lineStartAt(state, block, caret)
  let [from, place, to] = [caret, caret, caret]
  let close = ""
  let open = ""
  // At an end of formatting the break goes outside.
  for (const markup of around) {
    from = Math.max(start, line.from + line.text.slice(0, from - line.from).trimEnd().length)
    to = line.to - line.text.slice(to - line.from).trimStart().length
    if (from <= markup.innerFrom) from = place = to = markup.from
    else if (to >= markup.innerTo) from = place = to = markup.to
    else {
      close += markup.close
      open = markup.open + open
    }
  }
  if (!close) return {from, to, close, open}
  // Marks like those of bold text are none beside a blank.
  if (!/[*_~=^$]$/.test(open)) return {from: place, to: place, close, open}
  return {from, to, close, open, before: state.sliceDoc(from, place), after: state.sliceDoc(place, to)}
}
