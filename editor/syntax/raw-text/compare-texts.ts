import {compareLists, type Stretch} from "./compare-lists"
import {textDifference} from "./difference"

/** Longer changed stretches aren't compared by words, which would take seconds. */
const longestByWords = 1 << 22

/** Where the piece of a text ends that begins at an offset. */
type FindEnd = (text: string, from: number) => number

const lineEnd: FindEnd = (text, from) => text.indexOf("\n", from) + 1 || text.length

/** Scripts without spaces between words are read character by character. */
const isInWord = (code: number) =>
  (code >= 0x61 && code <= 0x7a) || // a to z
  (code >= 0x41 && code <= 0x5a) || // A to Z
  (code >= 0x30 && code <= 0x39) || // 0 to 9
  (code >= 0xc0 && code < 0x2000) || // alphabets, from Latin letters with accents on
  (code >= 0xac00 && code < 0xd7b0) // Korean syllables

const wordEnd: FindEnd = (text, from) => {
  let to = from
  while (isInWord(text.charCodeAt(to))) to++
  return to > from ? to : from + String.fromCodePoint(text.codePointAt(from)!).length
}

/** Where two texts differ in whole pieces. */
function compareBy(findEnd: FindEnd, a: string, b: string): Stretch[] {
  const numbers = new Map<string, number>()
  const read = (text: string) => {
    const pieces: number[] = []
    const starts: number[] = []
    for (let from = 0; from < text.length; from = findEnd(text, from)) {
      const piece = text.slice(from, findEnd(text, from))
      const number = numbers.get(piece) ?? numbers.size
      if (number === numbers.size) numbers.set(piece, number)
      pieces.push(number)
      starts.push(from)
    }
    return {pieces, starts: [...starts, text.length]}
  }
  const [before, after] = [read(a), read(b)]
  return compareLists(before.pieces, after.pieces).map(({fromA, toA, fromB, toB}) => ({
    fromA: before.starts[fromA]!,
    toA: before.starts[toA]!,
    fromB: after.starts[fromB]!,
    toB: after.starts[toB]!,
  }))
}

type Compare = (a: string, b: string) => Stretch[]

const compareLines: Compare = (a, b) => compareBy(lineEnd, a, b)

const compareWords: Compare = (a, b) =>
  Math.max(a.length, b.length) > longestByWords
    ? [{fromA: 0, toA: a.length, fromB: 0, toB: b.length}]
    : compareBy(wordEnd, a, b)

/** All from the first character that differs to the last one. */
const compareEnds: Compare = (a, b) => {
  const difference = textDifference(a, b)
  if (!difference) return []
  const {from, to, insert} = difference
  return [{fromA: from, toA: to, fromB: from, toB: from + insert.length}]
}

const compareEndsByLines: Compare = (a, b) =>
  compareEnds(a, b).map(({fromA, toA}) => {
    const from = fromA && a.lastIndexOf("\n", fromA - 1) + 1
    const to = lineEnd(a, toA)
    return {fromA: from, toA: to, fromB: from, toB: to + b.length - a.length}
  })

/**
 * Finds where two texts differ: each stretch by itself, by lines, and in changed lines by words. Line breaks must be
 * line feeds.
 */
export function compareTexts(a: string, b: string): Stretch[] {
  const within = (stretches: Stretch[], compare: Compare) =>
    stretches.flatMap(({fromA, toA, fromB, toB}) =>
      compare(a.slice(fromA, toA), b.slice(fromB, toB)).map(inner => ({
        fromA: fromA + inner.fromA,
        toA: fromA + inner.toA,
        fromB: fromB + inner.fromB,
        toB: fromB + inner.toB,
      })),
    )
  const lines = [compareEndsByLines, compareLines].reduce(within, [
    {fromA: 0, toA: a.length, fromB: 0, toB: b.length},
  ])
  // One blank line is like the other: they don't tell which changed lines belong together.
  return [compareWords, compareEnds].reduce(within, joinOver(/^\s*$/, a, lines))
}

/** Joins stretches with nothing but such a text between them. */
function joinOver(between: RegExp, text: string, stretches: readonly Stretch[]): Stretch[] {
  const joined: Stretch[] = []
  for (const stretch of stretches) {
    const last = joined.at(-1)
    if (last && between.test(text.slice(last.toA, stretch.fromA)))
      joined[joined.length - 1] = {...last, toA: stretch.toA, toB: stretch.toB}
    else joined.push(stretch)
  }
  return joined
}

const isSpace = (character = "") => character === " " || character === "\t"

/** Whether a word goes on over a place in a text. */
const isInside = (text: string, at: number) =>
  at > 0 && isInWord(text.charCodeAt(at - 1)) && isInWord(text.charCodeAt(at))

/**
 * The same differences, so that whatever somebody has written is changed as a whole or not at all: to undo it takes
 * nothing from others, whose words may have letters and spaces in common with it.
 */
export function wholeDifferences(a: string, b: string, stretches: readonly Stretch[]): Stretch[] {
  let start = 0
  const whole = stretches.map(stretch => {
    let {fromA, toA, fromB, toB} = stretch
    const moveStart = () => {
      fromA--
      fromB--
    }
    while (fromA > start && (isInside(a, fromA) || isInside(b, fromB))) moveStart()
    while (isInside(a, toA) || isInside(b, toB)) {
      toA++
      toB++
    }
    const [removed, added] = [a.slice(fromA, toA), b.slice(fromB, toB)]
    if (removed && !added)
      // Words are written with the space or the lines before them.
      while (fromA > start && a[fromA - 1] === a[toA - 1] && /\s/.test(a[fromA - 1]!)) {
        moveStart()
        toA--
        toB--
      }
    else if (removed && removed.toLowerCase() !== added.toLowerCase())
      while (fromA > start && isSpace(a[fromA - 1])) moveStart()
    start = toA
    return {fromA, toA, fromB, toB}
  })
  // What two words have between them is no place of its own.
  return joinOver(/^[^\n\p{L}\p{N}]*$/u, a, whole)
}
