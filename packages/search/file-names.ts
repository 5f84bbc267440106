import type {SearchRequest} from "../core/channels/search"
import {escapeRegex} from "./escape-regex"

function expressionFor({pattern, regex, wholeWord}: SearchRequest): string {
  if (regex) return pattern
  const wildcards: Record<string, string> = {"*": "[^/]*", "?": "[^/]"}
  const hasWildcards = /[*?]/.test(pattern)
  const text = [...pattern].map(character => wildcards[character] ?? escapeRegex(character)).join("")
  if (hasWildcards) return `(?:^|/)${text}$`
  return wholeWord ? `(?<![\\p{L}\\p{N}_])${text}(?![\\p{L}\\p{N}_])` : text
}

/**
 * Tests paths relative to the searched folder. A pattern is a part of the file's name, or of the path when it
 * has a "/"; "*" and "?" stand for any characters of a whole name. Throws for an invalid regular expression.
 */
export function createNameFilter(query: SearchRequest): (relativePath: string) => boolean {
  const expression = new RegExp(
    expressionFor(query).normalize(),
    (query.caseSensitive ? "" : "i") + (query.regex ? "" : "u"),
  )
  const looksAtPath = query.pattern.includes("/")
  // Some systems store an accent, or a part of a Korean letter, as a character of its own.
  return path => expression.test((looksAtPath ? path : path.slice(path.lastIndexOf("/") + 1)).normalize())
}

/** Names that begin with the pattern come first, then shorter paths, then the order of the alphabet. */
export function compareByName(pattern: string) {
  const start = pattern.toLowerCase()
  const rank = (path: string) =>
    path
      .slice(path.lastIndexOf("/") + 1)
      .toLowerCase()
      .startsWith(start)
      ? 0
      : 1
  const depth = (path: string) => path.split("/").length
  return (one: string, other: string) =>
    rank(one) - rank(other) || depth(one) - depth(other) || (one < other ? -1 : 1)
}
