// What a person expects of each key: which letters it may take, move or dress differently. All others stay as they are.
import type {EditorState} from "@codemirror/state"
import {
  belowFrontMatter,
  codeContextAt,
  enclosing,
  isBlankQuoteLine,
  nodeAt,
  outward,
} from "../../editor/syntax"
import {complaint} from "../writing/judge"
import {type Seen, see, strayMarks} from "../writing/seen"
import type {Effect} from "./effects"
import {typed} from "./texts"

const isCode = ({look}: Seen) => /^(?:FencedCode|CodeBlock)/.test(look)
export const isDeletion = (effect: Effect) => /^(?:letter|word|to start|to end|cuts|lines)$/.test(effect)
const replaces = (effect: Effect) => isDeletion(effect) || effect === "breaks" || effect === "inserts"
const reorders = (effect: Effect) => /^(?:moves lines|copies lines|swaps)$/.test(effect)

/** Between a letter and code no mark of emphasis is read as such. */
const lookOf = ({look}: Seen) =>
  look.includes("InlineCode") ? look.replace(/>(?:StrongEmphasis|Emphasis|Strikethrough)/g, "") : look

/** The letters that a key may take. */
function mayTake(effect: Effect, {doc, selection}: EditorState, lost: readonly Seen[]) {
  const {from, to, empty} = selection.main
  const [line, last] = [doc.lineAt(from), doc.lineAt(to)]
  const between = (start: number, end: number) => (one: Seen) => one.position >= start && one.position < end
  if (effect === "lines" || (effect === "cuts" && empty)) return between(line.from, last.to)
  if (!empty) return replaces(effect) ? between(from, to) : () => false
  if (effect === "to start") return between(line.from, from)
  if (effect === "to end") return between(from, line.to)
  if (effect === "letter") return () => lost.length === 1
  if (effect !== "word") return () => false
  const [start, end] = [Math.min(from, lost[0]!.position), Math.max(from, lost.at(-1)!.position + 1)]
  const text = doc.sliceString(start, end).replace(/[^\s\u4e00-\ud7a3]/g, "")
  return /\S\s+\S/.test(text.trim()) ? () => false : between(line.from, line.to)
}

/** What a key does wrong that only arranges letters. */
function arrangementComplaint(effect: Effect, before: EditorState, after: EditorState): string | undefined {
  const [old, now] = [see(before), see(after)]
  const {from, to, empty} = before.selection.main
  const [first, last] = [before.doc.lineAt(from), before.doc.lineAt(to)]
  const blocks = new Set(
    old.filter(({position}) => position >= first.from && position <= last.to).map(({block}) => block),
  )
  const places = new Map(now.map((one, index) => [one.letter, index]))
  let previous: {letter: string; index: number} | undefined
  for (const one of old) {
    const index = places.get(one.letter)
    if (index === undefined) continue
    const there = now[index]!
    if (previous && index < previous.index && !reorders(effect))
      return `${one.letter} stands before ${previous.letter}`
    previous = {letter: one.letter, index}
    const isTouched = blocks.has(one.block)
    // A formula is formatted as a whole, and so is a link to a note.
    const isSelected =
      (one.position >= from && one.position < to) || (isTouched && /InlineMath|Link>Link/.test(one.look))
    // Without a selection, a format's key ends or begins it around the caret.
    if (effect === "blocks" ? isTouched : effect === "formats" && (empty ? isTouched : isSelected)) continue
    if (isCode(one) !== isCode(there))
      return `${one.letter} ${isCode(there) ? "has become code" : "is code no more"}`
    // Text that is joined with another, or indented, becomes part of a block of another kind.
    if (isTouched && /^(?:arranges|lines|inserts)$/.test(effect)) continue
    // So does the first text of an item that goes into another list with all that it holds.
    if (effect === "arranges" && one.around.includes("ListItem")) continue
    if (lookOf(one) !== lookOf(there)) return `${one.letter} was ${one.look}, is ${there.look}`
    if (!isTouched && /^(?:formats|moves lines)$/.test(effect) && one.around !== there.around)
      return `${one.letter} was in ${one.around || "no list"}, is in ${there.around || "no list"}`
  }
}

const countCode = ({doc}: EditorState) => doc.toString().split(/```|\$\$/).length

/** Signs that a key may bring. */
const ownSigns: Partial<Record<Effect, RegExp>> = {
  // The marks of formats show beside what isn't text, and pictures that are made code show their source.
  formats: /!\[\]\(u\)|[*~=`^$<>/_#.:]/g,
  inserts: /[[\]a-z]/g,
  // Those of comments in formulas.
  arranges: /%/g,
}

/** Signs that show since a key was pressed. What is code now shows its own. */
function strayComplaint(effect: Effect, before: EditorState, after: EditorState) {
  const becomesCode = effect === "blocks" && countCode(after) > countCode(before)
  if (becomesCode || effect === "copies lines") return
  const own = ownSigns[effect] ?? /(?!)/g
  const [stray, earlier] = [after, before].map(state => strayMarks(state).replace(own, ""))
  if (stray!.length > earlier!.length) return `signs show: ${stray}`
}

function judge(effect: Effect, before: EditorState, after: EditorState): string | undefined {
  const [old, now] = [see(before), see(after)]
  const left = new Set(now.map(({letter}) => letter))
  if (left.size < now.length && effect !== "copies lines") return "a letter stands there twice"
  const lost = old.filter(({letter}) => !left.has(letter))
  const isAllowed = lost.length ? mayTake(effect, before, lost) : () => true
  const wrong = lost.filter(one => !isAllowed(one))
  if (wrong.length) return `${wrong.map(({letter}) => letter).join("")} went too`
  const {from, to, empty} = before.selection.main
  const still = old.find(({letter, position}) => position >= from && position < to && left.has(letter))
  if (still && replaces(effect)) return `${still.letter} was selected and is still there`
  // HTML shows as it is written: its signs are text like any other.
  if (enclosing(before, from, -1, "HTMLBlock") && effect !== "breaks") return
  if (!replaces(effect) || /^(?:lines|inserts)$/.test(effect))
    return arrangementComplaint(effect, before, after) ?? strayComplaint(effect, before, after)
  const takes =
    effect === "letter" ? "letter" : effect === "cuts" ? "line" : effect === "breaks" ? undefined : "word"
  const breaks = effect === "breaks"
  return complaint({
    before: breaks && empty ? besideWhole(before) : before,
    after,
    typed: "",
    takes,
    breaks,
  })
}

/** A caret in a formula, or in a link to a note, breaks the text beside that. */
function besideWhole(state: EditorState) {
  const {head} = state.selection.main
  const link = [...outward(nodeAt(state, head, -1))].findLast(({name}) => name === "Link")
  const isToNote = link && state.sliceDoc(link.from, link.from + 2) === "[["
  const whole = isToNote ? link : enclosing(state, head, -1, "InlineMath")
  const marks = isToNote ? 2 : 1
  const anchor = whole && head > whole.from + marks ? whole.to : whole?.from
  return anchor === undefined ? state : state.update({selection: {anchor}, filter: false}).state
}

/** Empty lines that come to those that were there, apart from the caret's. */
function gapComplaint(effect: Effect, before: EditorState, after: EditorState) {
  const {main} = before.selection
  if (!main.empty || effect === "breaks" || countCode(before) > 1) return
  // A table comes below the caret's line.
  if (effect === "blocks" && isBlankQuoteLine(before.doc.lineAt(main.head).text)) return
  const count = (text: string) => text.split(/\n[> ]*(?=\n[> ]*\n)/).length
  const {head} = after.selection.main
  const withCaret = `${after.sliceDoc(0, head)}|${after.sliceDoc(head)}`
  if (count(withCaret) > count(before.doc.toString())) return "an empty line more"
}

/** The first thing that a person would complain of after a key. */
export function keyComplaint(key: Effect, before: EditorState, after: EditorState): string | undefined {
  if (before.doc.eq(after.doc)) {
    const isStill = key !== "arranges" || before.selection.eq(after.selection)
    return isStill ? undefined : "nothing but the caret moves"
  }
  const isInCode = codeContextAt(before)?.inline === false
  const effect = key === "leaves" ? (isInCode ? "arranges" : "breaks") : key
  if (effect === "moves") return "a key that only moves changes the text"
  const complain = (state: EditorState) => judge(effect, before, state) ?? gapComplaint(effect, before, state)
  const found = complain(after)
  // What waits for text at the caret is tidied up once that leaves. Meanwhile nothing may read as code either.
  const isTidied = () => {
    const isAbove = after.selection.main.head < after.doc.length / 2
    const anchor = isAbove ? after.doc.length : 0
    return !complain(after.update({selection: {anchor}, userEvent: "select"}).state)
  }
  return found && (found.endsWith("has become code") || !isTidied()) ? found : undefined
}

/** Whether all letters that are left look as they did. */
function isAsBefore(before: EditorState, after: EditorState): boolean {
  const old = new Map(see(before).map(one => [one.letter, one]))
  return see(after).every(({letter, look, around}) => {
    const earlier = old.get(letter)
    return !earlier || (earlier.look === look && earlier.around === around)
  })
}

/**
 * The same of the letter that is typed next.
 * @param start what was there before the key: text that has lost its form with a letter gets it back
 */
export function typingComplaint(
  start: EditorState,
  before: EditorState,
  after: EditorState,
): string | undefined {
  const count = see(after).filter(({letter}) => letter === typed).length
  if (count !== 1) return count ? "what was typed stands there twice" : "what was typed is lost"
  if (belowFrontMatter(before, before.selection.main.head) !== undefined) return
  const old = see(before).map(({letter}) => letter)
  // Of copied lines, letters can't be followed.
  if (new Set(old).size < old.length) return
  const found = complaint({before, after, typed})
  return found && !isAsBefore(start, after) ? found : undefined
}
