import {isAscii} from "node:buffer"
import type {TextMatch, TextPosition} from "../../../packages/core/channels/search"
import {previewOf} from "../../../packages/search"

/** In base 64 when it is not UTF-8. */
interface SearchedText {
  text?: string
  bytes?: string
}

/** What the search program tells of a line with matches. Offsets count bytes. */
export interface MatchedLine {
  path: SearchedText
  lines: SearchedText
  line_number: number
  absolute_offset: number
  submatches: {match: SearchedText; start: number; end: number}[]
}

type MatchLocation = Pick<TextMatch, "preview" | "previewStart" | "previewEnd" | "range" | "offsets">

const byteOrderMark = Buffer.from("\uFEFF")
const hasMark = (content: Buffer) => content.subarray(0, 3).equals(byteOrderMark)

function countPairs(text: string) {
  let count = 0
  for (let at = text.indexOf("\r\n"); at >= 0; at = text.indexOf("\r\n", at + 2)) count++
  return count
}

/** Turns ascending byte offsets into offsets of the text, walking over it once. */
class TextOffsets {
  /** In UTF-16 units, in the text as it is. */
  raw = 0
  /** Line breaks of two characters before that offset, and the mark of the encoding: no editor counts these. */
  uncounted: number
  private bytes = 0
  private readonly isPlain: boolean

  constructor(private readonly content: Buffer) {
    this.isPlain = isAscii(content) && !content.includes(13)
    this.uncounted = hasMark(content) ? 1 : 0
  }

  moveTo(offset: number) {
    if (this.isPlain) {
      this.raw = offset
      return
    }
    const text = this.content.toString("utf8", this.bytes, offset)
    this.bytes = offset
    this.raw += text.length
    this.uncounted += countPairs(text)
  }
}

/** The first line, without its break. */
function firstLine(text: string) {
  const end = text.indexOf("\n")
  if (end < 0) return text
  return text.slice(0, text[end - 1] === "\r" ? end - 1 : end)
}

const decode = ({text, bytes = ""}: SearchedText) => text ?? Buffer.from(bytes, "base64").toString()

/** Whether the last match still stands where it was found; the others then do, too. */
function isUnchanged(content: Buffer, shift: number, lines: MatchedLine[]) {
  const {absolute_offset, submatches} = lines.at(-1)!
  const {match, start, end} = submatches.at(-1)!
  const lineStart = absolute_offset + shift
  return content.toString("utf8", lineStart + start, lineStart + end) === decode(match)
}

/**
 * Says where the matches of one text stand, in UTF-16 units. Answers none when the text has changed since it
 * was searched.
 */
export function locateMatches(content: Buffer, lines: MatchedLine[]): MatchLocation[] {
  // The program leaves out the mark at the start of a text and doesn't count it.
  const shift = hasMark(content) ? byteOrderMark.length : 0
  if (!isUnchanged(content, shift, lines)) return []
  const position = new TextOffsets(content)
  const locations: MatchLocation[] = []
  for (const {lines: text, line_number, absolute_offset, submatches} of lines) {
    const line = line_number - 1
    const lineStart = absolute_offset + shift
    const shownLine = firstLine(decode(text))
    position.moveTo(lineStart)
    const lineOffset = position.raw
    for (const {match, start, end} of submatches) {
      position.moveTo(lineStart + start)
      const from = position.raw
      const normalizedStart = from - position.uncounted
      position.moveTo(lineStart + end)
      const to = position.raw
      const character = from - lineOffset
      const {preview, previewStart, previewEnd} = previewOf(shownLine, character, to - lineOffset)
      locations.push({
        preview,
        previewStart,
        previewEnd,
        range: {start: {line, character}, end: endOf(decode(match), line, character)},
        offsets: {start: from, end: to, normalizedStart, normalizedEnd: to - position.uncounted},
      })
    }
  }
  return locations
}

function endOf(found: string, line: number, character: number): TextPosition {
  const lastBreak = found.lastIndexOf("\n")
  if (lastBreak < 0) return {line, character: character + found.length}
  return {line: line + found.split("\n").length - 1, character: found.length - lastBreak - 1}
}
