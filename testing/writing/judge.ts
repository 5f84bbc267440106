// What a person expects of an edit: the letters that were selected go, those that were typed come, and all others stay
// in their order, their blocks and their formats.
import type {EditorState} from "@codemirror/state"
import {belowFrontMatter, clampCaretToContent, isBlankQuoteLine, tableAround} from "../../editor/syntax"
import {isTyped} from "./notes"
import {formatsAround, type Seen, see, strayMarks} from "./seen"

export interface Made {
  before: EditorState
  after: EditorState
  /** The letters that the edit was to put there. */
  typed: string
  /**
   * Whether a key without a selection may take text at the caret: a letter, a word, a line. What "arranges" takes none,
   * and leaves all in order; what "moves" takes the selected ones elsewhere.
   */
  takes?: "letter" | "word" | "line" | "arranges" | "moves"
  /** Whether it parts a block in two. */
  breaks?: boolean
}

const withoutLists = (around: string) =>
  around.replace(/(?:Bullet|Ordered)List>ListItem>?/g, "").replace(/>$/, "")

/** Between a letter and code no mark of emphasis is read as such: Markdown can't have it there. */
const withoutLostMarks = (look: string) =>
  look.includes("InlineCode") ? look.replace(/>(?:StrongEmphasis|Emphasis|Strikethrough)/g, "") : look

const lengthOf = ({doc}: EditorState) => doc.toString().replace(/\s/g, "").length

/** A mark that shows since the caret is beside it is deleted like a letter. */
function deletesMark({before, after, takes}: Made) {
  const {head, empty} = before.selection.main
  const gone = lengthOf(before) - lengthOf(after)
  const text = before.sliceDoc(Math.max(0, head - 1), head + 1)
  return (
    takes === "letter" &&
    empty &&
    gone <= 1 &&
    see(before).length === see(after).length &&
    /[^\s\p{L}]/u.test(text)
  )
}

/** Letters in their order, whatever is around them. */
const order = (seen: readonly Seen[]) => seen.map(({letter}) => letter).join("")

function arrangementComplaint({before, after, takes}: Made) {
  const {from, to} = before.selection.main
  const [old, now] = [see(before), see(after)]
  const isSelected = ({letter}: Seen) =>
    old.some(one => one.letter === letter && one.position >= from && one.position < to)
  const parts = takes === "moves" ? [isSelected, (seen: Seen) => !isSelected(seen)] : [() => true]
  for (const part of parts)
    if (order(old.filter(part)) !== order(now.filter(part))) return "letters are lost or in another order"
  const stray = strayMarks(after)
  if (stray.length > strayMarks(before).length) return `signs show: ${stray}`
}

/** The first thing that a person would complain of; nothing when the edit did what it should. */
export function complaint(made: Made): string | undefined {
  const {before, after, typed, takes, breaks = false} = made
  if (takes === "arranges" || takes === "moves") return arrangementComplaint(made)
  if (deletesMark(made)) return
  const old = see(before)
  const now = see(after)
  const {from, to, empty} = before.selection.main
  const line = before.doc.lineAt(from)
  // A table goes as a whole.
  const {to: lineEnd} = tableAround(before, line.to) ?? line
  const [start, end] = takes === "line" && empty ? [line.from, lineEnd] : [from, to]
  const isSelected = ({position}: Seen) => position >= start && position < end
  const places = new Map(now.map((seen, index) => [seen.letter, index]))
  if (places.size < now.length) return "a letter stands there twice"

  // The blocks at both ends, where text may join or be parted.
  const left = old.findLast(({position}) => position < start)
  const right = old.find(({position}) => position >= end)
  const isTouched = (seen: Seen) =>
    seen.block === right?.block || (empty && takes !== undefined && seen.block === left?.block)

  let lost = ""
  let previous: {seen: Seen; index: number} | undefined
  for (const seen of old) {
    const index = places.get(seen.letter)
    if (isSelected(seen)) {
      if (index !== undefined) return `${seen.letter} was selected and is still there`
      continue
    }
    if (index === undefined) {
      lost += seen.letter
      continue
    }
    const there = now[index]!
    if (previous && index < previous.index) return `${seen.letter} stands before ${previous.seen.letter}`
    const joins = isTouched(seen) && (breaks ? seen.position >= end : !(seen.block === left?.block && !empty))
    const [oldLook, newLook] = [seen.look, there.look].map(look =>
      withoutLostMarks(joins ? look.replace(/^[^>]+/, "") : look),
    )
    if (oldLook !== newLook) return `${seen.letter} was ${seen.look}, is ${there.look}`
    // What follows in the same list may move with the item that it belongs to.
    const mayMove = joins || (seen.position >= end && (seen.top === right?.top || seen.top === left?.top))
    const [oldPlace, newPlace] = [seen.around, there.around].map(around =>
      mayMove ? (joins ? "" : withoutLists(around)) : around,
    )
    if (oldPlace !== newPlace)
      return `${seen.letter} was in ${seen.around || "no list"}, is in ${there.around}`
    if (previous) {
      const isAcross = previous.seen.position < start && seen.position >= end
      const wereOne = previous.seen.block === seen.block
      const areOne = now[previous.index]!.block === there.block
      if (!isAcross && wereOne !== areOne)
        return `${previous.seen.letter} and ${seen.letter} ${areOne ? "have become one block" : "are torn apart"}`
    }
    previous = {seen, index}
  }
  const most = empty ? {letter: 1, word: 20, line: 0, none: 0}[takes ?? "none"] : 0
  if (lost.length > most) return `${lost} went too`
  const written = now.filter(({letter}) => isTyped(letter) && !old.some(seen => seen.letter === letter))
  if (written.map(({letter}) => letter).join("") !== typed) return "what was typed doesn't show"
  if (typed) {
    const index = places.get(typed[0]!)!
    const neighbour = now[index - 1]
    if (left && neighbour?.letter !== left.letter) return `${typed} stands elsewhere`
    if (!left && index) return `${typed} stands elsewhere`
  }
  const {head, empty: isCaret} = after.selection.main
  const place = clampCaretToContent(after, head, head)
  // Among the blanks in front of an item's text it can, and an empty line shows while the caret is there.
  // So do properties that are open.
  const isOnText =
    !isBlankQuoteLine(after.doc.lineAt(head).text) && belowFrontMatter(after, head) === undefined
  if (isCaret && isOnText && after.sliceDoc(Math.min(head, place), Math.max(head, place)).trim())
    return "the caret stands where none can"
  const stray = strayMarks(after)
  if (stray.length > strayMarks(before).length) return `signs show: ${stray}`
}

/**
 * What is wrong with a letter that is typed where text was deleted: it goes on in a format that has lost some, or that
 * the caret was in, but never gets into another.
 */
export function looksComplaint(before: EditorState, written: EditorState, typed: string): string | undefined {
  const letter = see(written).find(({letter}) => letter === typed)
  const {main} = before.selection
  const left = see(written).map(({letter}) => letter)
  const old = see(before).flatMap(({position}) => formatsAround(before, position))
  const caretWasIn = main.empty ? [-1, 0].flatMap(side => formatsAround(before, main.head + side)) : []
  for (const format of letter ? formatsAround(written, letter.position) : []) {
    const [first, second] = format.split(typed) as [string, string]
    const isWithin = first !== "" && second !== ""
    const other = (first + second)[0]
    const same = old.filter(letters => other && letters.includes(other))
    const hasLost = same.some(letters => [...letters].some(letter => !left.includes(letter)))
    const wasIn = caretWasIn.some(letters => other && letters.includes(other))
    if (other && !isWithin && !hasLost && !wasIn) return `${typed} is in the format of ${other}`
  }
}
