/** What to find in a text with line feeds only. */
export interface MatchQuery {
  query: string
  ignoreCase: boolean
  /** The query is a regular expression, in which "^" and "$" stand for the ends of lines. */
  isExpression: boolean
}

export interface Match {
  from: number
  to: number
}

/** Where each match begins and ends, one after the other: a letter is found many thousand times. */
export type Matches = Uint32Array

export const countMatches = (matches: Matches): number => matches.length / 2

export const matchAt = (matches: Matches, index: number): Match => ({
  from: matches[2 * index]!,
  to: matches[2 * index + 1]!,
})

/** Fails when the query isn't a valid regular expression. */
export function findMatches(text: string, {query, ignoreCase, isExpression}: MatchQuery): Matches {
  const source = isExpression ? query : query.replaceAll(/[.*+?^${}()|[\]\\]/g, "\\$&")
  const offsets: number[] = []
  if (query)
    for (const {index, 0: match} of text.matchAll(new RegExp(source, `gmu${ignoreCase ? "i" : ""}`)))
      offsets.push(index, index + match.length)
  return Uint32Array.from(offsets)
}

const capitalize = (text: string) => {
  const [first = ""] = text
  return first.toLocaleUpperCase() + text.slice(first.length)
}

/** The replacement in the case of what it replaces: all capitals, small letters or a capital in front. */
export function preserveCaseReplacement(replacement: string, matched: string): string {
  const [first = ""] = matched
  if (!matched) return replacement
  if (matched === matched.toLocaleUpperCase()) return replacement.toLocaleUpperCase()
  if (matched === matched.toLocaleLowerCase()) return replacement.toLocaleLowerCase()
  return first === first.toLocaleUpperCase() ? capitalize(replacement) : replacement
}

/**
 * The match to go to from a place, around the ends of the text.
 * @param matches at least one
 */
export function nextMatch(matches: Matches, position: number, isBackwards: boolean): number {
  const isBeyond = (from: number, at: number) =>
    at % 2 === 0 && (isBackwards ? from < position : from > position)
  const at = isBackwards ? matches.findLastIndex(isBeyond) : matches.findIndex(isBeyond)
  if (at >= 0) return at / 2
  return isBackwards ? countMatches(matches) - 1 : 0
}
