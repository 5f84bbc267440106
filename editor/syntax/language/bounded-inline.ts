import {InlineContext} from "@lezer/markdown"

export type InlineRule = (cx: InlineContext, next: number, start: number) => number

const [space, open, close, bracket, backslash, closingBracket, backtick] = [32, 40, 41, 91, 92, 93, 96]

/** Where the last run of each number of backticks begins. */
const lastRuns = new WeakMap<InlineContext, Map<number, number>>()

function lastRunsOf(cx: InlineContext) {
  let runs = lastRuns.get(cx)
  if (!runs) {
    runs = new Map()
    for (const {0: run, index} of cx.text.matchAll(/`+/g)) runs.set(run.length, cx.offset + index)
    lastRuns.set(cx, runs)
  }
  return runs
}

/** Looks for the end of inline code only where there is one, not once more through the whole text for each start. */
const inlineCode =
  (parse: InlineRule): InlineRule =>
  (cx, next, start) => {
    if (next !== backtick || cx.char(start - 1) === backtick) return -1
    let end = start + 1
    while (cx.char(end) === backtick) end++
    return lastRunsOf(cx).get(end - start) === start ? -1 : parse(cx, next, start)
  }

/** As deep as parentheses may stand in an address; the renderer allows the same. */
const deepest = 32

function isTooDeep(cx: InlineContext, start: number) {
  let depth = 0
  for (let position = start; position < cx.end && depth <= deepest; position++) {
    const character = cx.char(position)
    if (character <= space || (character === close && !depth--)) return false
    if (character === open) depth++
    else if (character === backslash) position++
  }
  return depth > deepest
}

/**
 * Gives up an address with too many parentheses, where each link would be read up to the text's end. Brackets right behind
 * others stand for themselves: nothing but an address makes a link.
 */
const linkEnd =
  (parse: InlineRule): InlineRule =>
  (cx, next, start) => {
    const behind = next === closingBracket ? cx.char(start + 1) : space
    if (behind !== bracket && (behind !== open || !isTooDeep(cx, start + 2))) return parse(cx, next, start)
    const char = (position: number) => (position === start + 1 ? space : cx.char(position))
    return parse(Object.create(cx, {char: {value: char}}), next, start)
  }

/** An opening mark, or what has been read between two. */
interface Part {
  type: unknown
  from: number
  to: number
  /** Marks only: 0 for one that can begin nothing any more. */
  side?: number
}

function lastOpening(cx: InlineContext): {index: number; bracket?: Part} {
  const {parts} = cx as unknown as {parts: (Part | null)[]}
  const {linkStart, imageStart} = InlineContext
  const index = parts.findLastIndex(part => part?.type === linkStart || part?.type === imageStart)
  return {index, bracket: parts[index] ?? undefined}
}

const footnote = /^\[\^[^[\]\n]{1,999}$/

/**
 * Brackets without an address are text, and end no link around them, as others and the marks of footnotes do. The rule
 * would look for those links through the whole paragraph at each bracket.
 */
const bareBrackets =
  (parse: InlineRule): InlineRule =>
  (cx, next, start) => {
    if (next !== closingBracket || cx.char(start + 1) === open) return parse(cx, next, start)
    const {index, bracket} = lastOpening(cx)
    if (!bracket) return -1
    const {type, from, to, side} = bracket
    if (!side || cx.skipSpace(to) === start || footnote.test(cx.slice(from, Math.min(start, from + 1001))))
      return parse(cx, next, start)
    const marks = [cx.elt("LinkMark", from, to), cx.elt("LinkMark", start, start + 1)] as const
    const content = [marks[0], ...cx.takeContent(index), marks[1]]
    return cx.addElement(
      cx.elt(type === InlineContext.linkStart ? "Link" : "Image", from, start + 1, content),
    )
  }

/** Looks for the end of blanks once, where they begin: only in front of a line's end they break it. */
const hardBreak =
  (parse: InlineRule): InlineRule =>
  (cx, next, start) =>
    next === space && cx.char(start - 1) === space ? -1 : parse(cx, next, start)

/**
 * Takes as text what comes in a paragraph after more of its kind than anybody writes.
 * @param sign counts wherever it stands, whatever becomes of it
 */
function atMost(most: number, sign?: number) {
  const counts = new WeakMap<InlineContext, number>()
  return (parse: InlineRule): InlineRule =>
    (cx, next, start) => {
      const count = counts.get(cx) ?? 0
      if (count >= most) return -1
      const end = parse(cx, next, start)
      if (end >= 0 || next === sign) counts.set(cx, count + 1)
      return end
    }
}

/** Each link and each mark is held against all before it in the paragraph. */
const fewMarks = atMost(4000)
const fewBrackets = atMost(4000, closingBracket)
/** Each tag is read once more by a parser of its own. */
const fewTags = atMost(1000)

/** Built-in rules by name that take quadratic time in texts made for that; they read all others as before. */
export const boundedRules: Record<string, ((parse: InlineRule) => InlineRule) | undefined> = {
  InlineCode: inlineCode,
  Emphasis: fewMarks,
  LinkEnd: parse => fewBrackets(bareBrackets(linkEnd(parse))),
  HardBreak: hardBreak,
  HTMLTag: fewTags,
}
