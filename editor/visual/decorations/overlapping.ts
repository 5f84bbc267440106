import type {TextRange} from "../../syntax"

/** The ranges of a sorted list, none of them within another, that have text in common with a range. */
export function overlapping<Range extends TextRange>(sorted: readonly Range[], from: number, to: number) {
  let low = 0
  let high = sorted.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (sorted[middle]!.to <= from) low = middle + 1
    else high = middle
  }
  const found: Range[] = []
  for (let index = low; index < sorted.length && sorted[index]!.from < to; index++) found.push(sorted[index]!)
  return found
}
