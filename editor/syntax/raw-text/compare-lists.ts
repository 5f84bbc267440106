import {diff} from "@codemirror/merge"
import {countLeading} from "../../../packages/core"

/** Where two lists differ: `fromA` to `toA` in one of them, `fromB` to `toB` in the other. */
export interface Stretch {
  fromA: number
  toA: number
  fromB: number
  toB: number
}

/** Stretches without a landmark are compared closely up to this length; longer ones differ as a whole. */
const longestWithoutLandmark = 8_000
/** Landmarks leave much smaller stretches each time, except in lists that were made to prevent it. */
const mostPartings = 40

type Pair = readonly [inA: number, inB: number]

/** The longest row of pairs that ascends in both lists. The pairs ascend in the first. */
function longestRow(pairs: readonly Pair[]): Pair[] {
  interface Link {
    pair: Pair
    before?: Link
  }
  /** For each length the row that ends lowest. */
  const rows: Link[] = []
  for (const pair of pairs) {
    const length = countLeading(rows, row => row.pair[1] < pair[1])
    rows[length] = {pair, before: rows[length - 1]}
  }
  const row: Pair[] = []
  for (let link = rows.at(-1); link; link = link.before) row.push(link.pair)
  return row.reverse()
}

/** Where each item stands that occurs only once between two places. */
function findSingles(list: readonly number[], from: number, to: number) {
  const places = new Map<number, number | undefined>()
  for (let at = from; at < to; at++) places.set(list[at]!, places.has(list[at]!) ? undefined : at)
  return places
}

/** What occurs exactly once on either side, and in the same order. */
function findLandmarks(a: readonly number[], b: readonly number[], {fromA, toA, fromB, toB}: Stretch) {
  const singles = findSingles(b, fromB, toB)
  const pairs: Pair[] = []
  for (const [item, inA] of findSingles(a, fromA, toA)) {
    const inB = singles.get(item)
    if (inA !== undefined && inB !== undefined) pairs.push([inA, inB])
  }
  return longestRow(pairs)
}

function compareClosely(a: readonly number[], b: readonly number[], stretch: Stretch): Stretch[] {
  const {fromA, toA, fromB, toB} = stretch
  if (Math.max(toA - fromA, toB - fromB) > longestWithoutLandmark) return [stretch]
  const characters = new Map<number, string>()
  const characterOf = (item: number) => {
    const character = characters.get(item) ?? String.fromCharCode(characters.size)
    characters.set(item, character)
    return character
  }
  const write = (items: readonly number[]) => items.map(characterOf).join("")
  return diff(write(a.slice(fromA, toA)), write(b.slice(fromB, toB)), {scanLimit: 500}).map(change => ({
    fromA: fromA + change.fromA,
    toA: fromA + change.toA,
    fromB: fromB + change.fromB,
    toB: fromB + change.toB,
  }))
}

/**
 * Finds where two lists differ, in a time that hardly grows faster than they do: what both hold once parts them into
 * stretches, which are compared by themselves.
 */
export function compareLists(a: readonly number[], b: readonly number[]): Stretch[] {
  const found: Stretch[] = []
  const compare = ({fromA, toA, fromB, toB}: Stretch, partings: number) => {
    while (fromA < toA && fromB < toB && a[fromA] === b[fromB]) {
      fromA++
      fromB++
    }
    while (fromA < toA && fromB < toB && a[toA - 1] === b[toB - 1]) {
      toA--
      toB--
    }
    if (fromA === toA && fromB === toB) return
    const rest = {fromA, toA, fromB, toB}
    if (fromA === toA || fromB === toB) return found.push(rest)
    const landmarks = partings < mostPartings ? findLandmarks(a, b, rest) : []
    if (!landmarks.length) return found.push(...compareClosely(a, b, rest))
    for (const [inA, inB] of landmarks) {
      compare({...rest, toA: inA, toB: inB}, partings + 1)
      rest.fromA = inA + 1
      rest.fromB = inB + 1
    }
    compare(rest, partings + 1)
  }
  compare({fromA: 0, toA: a.length, fromB: 0, toB: b.length}, 0)
  return found
}
