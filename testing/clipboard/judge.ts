// What a reader expects of copying and pasting, told by the letters: each is one of its own.
import type {EditorState} from "@codemirror/state"
import {nodeAt, outward} from "../../editor/syntax"
import {type Seen, see, strayMarks} from "../writing/seen"

/** A text as its reader sees it. */
export interface Content {
  state: EditorState
  seen: Seen[]
  /** Signs that show although nobody wrote them as text. */
  stray: string
}

export const read = (state: EditorState): Content => ({state, seen: see(state), stray: strayMarks(state)})

const kindOf = ({look}: Seen) => look.replace(/>.*/, "")
const formatsOf = ({look}: Seen) => look.split(">").slice(1)
export const isRaw = ({look}: Seen) => /^(?:FencedCode|CodeBlock|HTMLBlock|FrontMatter)/.test(look)
const lettersOf = (seen: readonly Seen[]) => seen.map(({letter}) => letter).join("")
const areOneBlock = (one: Seen, next: Seen) => one.block === next.block

/** Whether a blank or line break stands between two letters. */
const isParted = ({doc}: EditorState, one: Seen, next: Seen) =>
  /\s/.test(doc.sliceString(one.position + 1, next.position).replace(/\]\([^)]*\)/g, ""))

/** The signs that are more than those allowed. */
function surplus(signs: string, allowed: string) {
  const left = [...allowed]
  return [...signs].filter(sign => {
    const index = left.indexOf(sign)
    if (index >= 0) left.splice(index, 1)
    return index < 0
  }).length
}

/** Other programs get what was selected: whole Markdown, or words of one formatting. */
export function copyComplaint(source: Content, selected: Seen[], copied: Content): string | undefined {
  if (lettersOf(selected) !== lettersOf(copied.seen)) return "other letters are copied"
  if (surplus(copied.stray, source.stray) && !selected.some(isRaw)) return "signs are copied"
  const hasOneFormat = new Set(selected.map(one => formatsOf(one).join())).size === 1
  const hasOneBlock = selected.every(one => one.block === selected[0]!.block)
  const isWhole = ({block}: Seen) =>
    source.seen.every(one => one.block !== block || selected.some(({letter}) => letter === one.letter))
  for (const [index, one] of selected.entries()) {
    const there = copied.seen[index]!
    if (isRaw(one)) continue
    if (!hasOneFormat && formatsOf(one).join() !== formatsOf(there).join())
      return "a format is lost in copying"
    if (kindOf(one) === "TableCell") continue
    if (!hasOneBlock && isWhole(one) && kindOf(one) !== kindOf(there))
      return "another kind of block is copied"
    const previous = selected[index - 1]
    if (!previous) continue
    const previousThere = copied.seen[index - 1]!
    if (areOneBlock(previous, one) !== areOneBlock(previousThere, there))
      return "copied blocks become one or two"
    const isOne = areOneBlock(previous, one)
    if (isOne && isParted(source.state, previous, one) !== isParted(copied.state, previousThere, there))
      return "a blank is lost in copying"
  }
}

/** The blanks at the ends of selected words belong to them. */
export function endsComplaint({doc, selection}: EditorState, plain: string): string | undefined {
  const {from, to, empty} = selection.main
  const text = doc.sliceString(from, to)
  if (empty || /[^ \u4e00-\ud7a3]/.test(text)) return
  const edges = (text: string) => [text.length - text.trimStart().length, text.length - text.trimEnd().length]
  if (edges(text).join() !== edges(plain).join()) return "a blank at an end is lost in copying"
}

/** The first of some letters in the item that a letter belongs to as a further block, or in a list within. */
function ownerOf({state, seen}: Content, {position, block}: Seen, letters: string): Seen | undefined {
  for (const {name, from} of outward(nodeAt(state, position, 1))) {
    if (name !== "ListItem") continue
    const first = seen.find(one => one.position >= from && letters.includes(one.letter))
    if (first && first.block !== block) return first
  }
}

interface Pasted {
  before: Content
  /** Where it was pasted in the text before. */
  place: number
  clip: Content
  /** Whether whole lines were copied: they stay apart from the text that was there. */
  isWhole: boolean
  after: Content
}

/** The letters beside a place, as far as they stand on its line. */
function besidePlace({state, seen}: Content, place: number) {
  const line = state.doc.lineAt(place)
  const isOnLine = ({position}: Seen) => position >= line.from && position <= line.to
  const left = seen.findLast(({position}) => position < place)
  const right = seen.find(({position}) => position >= place)
  return {left, right, touched: [left, right].filter(one => one !== undefined).filter(isOnLine)}
}

function orderComplaint({before, place, clip, after}: Pasted): string | undefined {
  const isAbove = ({position}: Seen) => position < place
  const old = lettersOf(before.seen)
  const above = lettersOf(before.seen.filter(isAbove))
  if (lettersOf(after.seen) === above + lettersOf(clip.seen) + old.slice(above.length)) return
  if (lettersOf(after.seen.filter(({letter}) => old.includes(letter))) !== old)
    return "letters that were there are lost or moved"
  const missing = old.length + clip.seen.length - after.seen.length
  if (missing) return missing > 0 ? "pasted letters are missing" : "pasted letters come twice"
  return "the pasted text stands elsewhere"
}

/** The text that was there keeps its look, its blocks and what belongs to them. */
function oldTextComplaint({before, place, clip, after, isWhole}: Pasted): string | undefined {
  const {left, right, touched} = besidePlace(before, place)
  const old = before.seen
  const from = old.filter(({position}) => position < place).length
  const to = from + clip.seen.length
  const isInside = left !== undefined && right !== undefined && areOneBlock(left, right)
  const letters = lettersOf(old)
  const thereOf = (index: number) => after.seen[index < from ? index : index + clip.seen.length]!
  for (const [index, one] of old.entries()) {
    const there = thereOf(index)
    const isTouched = touched.some(({block}) => block === one.block)
    if (formatsOf(one).join() !== formatsOf(there).join()) return "a format of the old text changes"
    const isBehind = isTouched && index >= from
    const joins = isBehind && to > from && areOneBlock(after.seen[to - 1]!, there)
    // What is behind the caret may become a paragraph: the block that it was in goes on above.
    const isRest = isBehind && (isInside || !isWhole) && kindOf(there) === "Paragraph"
    const isTask = isTouched && kindOf(one) === "Task"
    if (kindOf(one) !== kindOf(there) && !joins && !isTask && !isRest)
      return `${kindOf(one)} that was there becomes ${kindOf(there)}`
    // What belongs to an item goes with its text behind the caret.
    const moves = right !== undefined && right.around !== thereOf(from).around
    const rest = isInside ? left : right
    const isCarried = moves && rest !== undefined && ownerOf(before, one, letters)?.block === rest.block
    if (one.around !== there.around && !joins && !isCarried)
      return `old text in ${one.around || "nothing"} comes to stand in ${there.around || "nothing"}`
    if (
      !isTouched &&
      !isInside &&
      ownerOf(before, one, letters)?.letter !== ownerOf(after, there, letters)?.letter
    )
      return "an old block belongs to another item"
    const previous = old[index - 1]
    if (!previous || index === from) continue
    const previousThere = thereOf(index - 1)
    if (areOneBlock(previous, one) !== areOneBlock(previousThere, there))
      return "old blocks become one or two"
    const isOne = areOneBlock(previous, one)
    if (isOne && isParted(before.state, previous, one) !== isParted(after.state, previousThere, there))
      return "a blank of the old text comes or goes"
  }
}

/** What is pasted keeps its look, but for what it takes on from the text that it joins. */
function newTextComplaint({before, place, clip, isWhole, after}: Pasted): string | undefined {
  const {left, right, touched} = besidePlace(before, place)
  const from = before.seen.filter(({position}) => position < place).length
  const [leftFormats, rightFormats] = [left, right].map(one => (one ? formatsOf(one) : []))
  const common = leftFormats!.filter(format => rightFormats!.includes(format))
  // The text of a single block takes on the mark of an empty item.
  const isMarked = /[^\s>]/.test(before.state.doc.lineAt(place).text)
  const [first] = clip.seen
  const isOne = clip.seen.every(({block}) => block === first?.block)
  const isText = isMarked && isOne && (!isWhole || (first && isRaw(first)))
  const joinsAt = (index: number) => {
    if (isText) return true
    const neighbours = [after.seen[from - 1], after.seen[from + clip.seen.length]]
    return neighbours.some(
      (neighbour, side) =>
        neighbour &&
        touched.includes([left, right][side]!) &&
        areOneBlock(neighbour, after.seen[from + index]!),
    )
  }
  // What the first block stood in is gone when it joins the text there.
  const outer = clip.seen[0] && joinsAt(0) ? clip.seen[0].around : ""
  for (const [index, one] of clip.seen.entries()) {
    const there = after.seen[from + index]!
    // A line of code is code within text, too.
    if (isText && formatsOf(there).includes("InlineCode")) continue
    if (isRaw(one) !== isRaw(there)) return `pasted ${kindOf(one)} becomes ${kindOf(there)}`
    if (isRaw(there)) continue
    const possible = [leftFormats!, rightFormats!, common, []].map(formats =>
      [...new Set([...formatsOf(one), ...formats])].sort().join(),
    )
    const formats = formatsOf(there).join()
    if (!possible.includes(formats) && formats !== "InlineCode") return "a format of the pasted text changes"
    const joins = joinsAt(index)
    if (!joins && kindOf(one) !== kindOf(there) && kindOf(one) !== "Paragraph")
      return `pasted ${kindOf(one)} becomes ${kindOf(there)}`
    const around = one.around.startsWith(outer)
      ? one.around.slice(outer.length).replace(/^>/, "")
      : one.around
    // A copied line becomes an item of the kind that is there.
    const kinds = isWhole ? /(?:Bullet|Ordered)(?=List)/g : ""
    if (!joins && !there.around.replace(kinds, "").endsWith(around.replace(kinds, "")))
      return `pasted text in ${one.around} comes to stand in ${there.around || "nothing"}`
    const previous = clip.seen[index - 1]
    if (!previous) continue
    const previousThere = after.seen[from + index - 1]!
    const isOne = areOneBlock(previous, one)
    if (isOne !== areOneBlock(previousThere, there) && !/TableCell|Heading/.test(there.look))
      return "pasted blocks become one or two"
    if (isOne && isParted(clip.state, previous, one) !== isParted(after.state, previousThere, there))
      return "a blank of the pasted text comes or goes"
  }
}

export function pasteComplaint(pasted: Pasted): string | undefined {
  const {before, place, clip, after} = pasted
  const disorder = orderComplaint(pasted)
  if (disorder) return disorder
  const {left, right, touched} = besidePlace(before, place)
  const isInside = left !== undefined && right !== undefined && areOneBlock(left, right)
  const isInCode =
    (touched.some(isRaw) && (isInside || touched.every(isRaw))) ||
    (isInside && [left, right].every(one => formatsOf(one).includes("InlineCode")))
  // A table can't stand in another one's cell: its bars are text there.
  const isTableInCell = [touched, clip.seen].every(seen => seen.some(one => kindOf(one) === "TableCell"))
  if (surplus(after.stray, before.stray + clip.stray) && !isInCode && !isTableInCell) return "signs show"
  return oldTextComplaint(pasted) ?? (isInCode ? undefined : newTextComplaint(pasted))
}

/**
 * A letter that is typed changes nothing else, and stands where it is expected.
 * @param index how many letters are in front of it
 */
export function typeComplaint(
  before: Content,
  letter: string,
  index: number,
  after: Content,
): string | undefined {
  const found = after.seen.findIndex(one => one.letter === letter)
  if (found < 0) return "a letter that is typed then is lost"
  const rest = after.seen.toSpliced(found, 1)
  if (lettersOf(rest) !== lettersOf(before.seen)) return "other letters are lost by typing then"
  if (surplus(after.stray, before.stray)) return "signs show by typing then"
  for (const [at, one] of before.seen.entries()) {
    const there = rest[at]!
    if (one.look !== there.look) return `${one.look} becomes ${there.look} by typing then`
    if (one.around !== there.around)
      return `text in ${one.around || "nothing"} comes to stand in ${there.around || "nothing"} by typing then`
    const previous = before.seen[at - 1]
    if (previous && areOneBlock(previous, one) !== areOneBlock(rest[at - 1]!, there))
      return "blocks become one or two by typing then"
  }
  if (found !== index) return "what is typed then isn't behind the pasted text"
}
