// Reading the markers in front of a line's own text, without a syntax tree.
import type {Line, Text} from "@codemirror/state"

const quoteMarker = /[ \t]*>[ \t]?/y
const containerMarker = /[ \t]*(?:>[ \t]?|(?:[-+*]|\d+[.)])[ \t]+(?:\[[ xX]\][ \t]+)?)/y
const blanks = /[ \t]*/y

const matchLength = (pattern: RegExp, text: string, from: number) => {
  pattern.lastIndex = from
  return pattern.exec(text)?.[0].length ?? 0
}

function markersLength(pattern: RegExp, text: string, limit = Infinity) {
  let length = 0
  for (let count = 0; count < limit; count++) {
    const marker = matchLength(pattern, text, length)
    if (!marker) break
    length += marker
  }
  return length
}

/** The quote markers that a line begins with, at most `depth` of them, each with one blank after it if any. */
export const quotePrefix = (line: string, depth = Infinity) =>
  line.slice(0, markersLength(quoteMarker, line, depth))

/** How many quotes the markers in front of a line stand for. */
export const quoteDepthOf = (prefix: string) => prefix.split(">").length - 1

/** Quote markers can stand near each other or apart. */
export const withoutBlanks = (text: string) => text.replace(/[ \t]+/g, "")

/** Whether a line equals a quote prefix, or holds nothing but quote markers as deep as the prefix. */
export const sameQuotePrefix = (line: string, prefix: string) =>
  line === prefix || (quotePrefix(line) === line && withoutBlanks(line) === withoutBlanks(prefix))

/** Whether nothing but blanks follows a line's quote markers. */
export const isBlankQuoteLine = (line: string) => /^[ \t]*$/.test(line.slice(quotePrefix(line).length))

/** The next line with text above a line (direction -1) or below it; blank lines between may be those of a quote. */
export function textLineBeside(doc: Text, {number}: Line, direction: -1 | 1): Line | undefined {
  let next = number + direction
  while (next > 0 && next <= doc.lines && isBlankQuoteLine(doc.line(next).text)) next += direction
  return next > 0 && next <= doc.lines ? doc.line(next) : undefined
}

/** Length of the quote markers, list markers and task boxes that a line begins with, and the blanks after them. */
export function containerPrefixLength(line: string) {
  const length = markersLength(containerMarker, line)
  return length + matchLength(blanks, line, length)
}

/** Width of the indentation: its first blank or tab and the spaces after it. */
export const leadingIndentWidth = (text: string) => /^(?:[ \t] *)?/.exec(text)![0].length
