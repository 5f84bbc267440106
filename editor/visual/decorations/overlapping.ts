import {countLeading} from "../../../packages/core"
import type {TextRange} from "../../syntax"

/** The ranges of a sorted list, none of them within another, that have text in common with a range. */
export function overlapping<Range extends TextRange>(sorted: readonly Range[], from: number, to: number) {
  const found: Range[] = []
  const first = countLeading(sorted, range => range.to <= from)
  for (let index = first; index < sorted.length && sorted[index]!.from < to; index++)
    found.push(sorted[index]!)
  return found
}
