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

/** Fails when the query isn't a valid regular expression. */
export function findMatches(text: string, {query, ignoreCase, isExpression}: MatchQuery): Match[] {
  if (!query) return []
  const source = isExpression ? query : query.replaceAll(/[.*+?^${}()|[\]\\]/g, "\\$&")
  const pattern = new RegExp(source, `gmu${ignoreCase ? "i" : ""}`)
  return Array.from(text.matchAll(pattern), ({index, 0: {length}}) => ({from: index, to: index + length}))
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
export function nextMatch(matches: readonly Match[], position: number, isBackwards: boolean): number {
  if (!isBackwards)
    return Math.max(
      0,
      matches.findIndex(({from}) => from > position),
    )
  const index = matches.findLastIndex(({from}) => from < position)
  return index < 0 ? matches.length - 1 : index
}
