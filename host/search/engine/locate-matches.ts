import {isAscii} from "node:buffer"
import type {TextMatch} from "../../../packages/core/channels/search"
import {previewOf} from "../../../packages/search"

/** What the search program tells of a line with matches. Offsets count bytes. */
export interface MatchedLine {
  /** No text when the name is not UTF-8. */
  path: {text?: string}
  line_number: number
  absolute_offset: number
  submatches: {match: {text?: string}; start: number; end: number}[]
}

export type MatchLocation = Pick<TextMatch, "preview" | "previewStart" | "previewEnd" | "range" | "offsets">

const byteOrderMark = Buffer.from("\uFEFF")

function countPairs(text: string) {
  let count = 0
  for (let at = text.indexOf("\r\n"); at >= 0; at = text.indexOf("\r\n", at + 2)) count++
  return count
}

/** Turns ascending byte offsets into offsets of the text, walking over it once. */
class TextOffsets {
  private bytes = 0
  private raw = 0
  private pairs = 0
  private readonly isPlain: boolean

  constructor(private readonly content: Buffer) {
    this.isPlain = isAscii(content) && !content.includes("\r")
  }

  at(offset: number): {raw: number; normalized: number} {
    if (this.isPlain) return {raw: offset, normalized: offset}
    const text = this.content.toString("utf8", this.bytes, offset)
    this.bytes = offset
    this.raw += text.length
    this.pairs += countPairs(text)
    return {raw: this.raw, normalized: this.raw - this.pairs}
  }
}

/**
 * Says where the matches of one text stand, in UTF-16 units. Leaves out those that are no longer there: the
 * file has changed since it was searched.
 */
export function locateMatches(content: Buffer, lines: MatchedLine[]): MatchLocation[] {
  const offsets = new TextOffsets(content)
  // The program leaves out the mark at the start of a text and doesn't count it.
  const shift = content.subarray(0, 3).equals(byteOrderMark) ? 3 : 0
  const locations: MatchLocation[] = []
  for (const {line_number, absolute_offset, submatches} of lines) {
    const lineStart = absolute_offset + shift
    const lineEnd = content.indexOf("\n", lineStart)
    const line = content.toString("utf8", lineStart, lineEnd < 0 ? content.length : lineEnd)
    const begin = offsets.at(lineStart).raw
    for (const {match, start, end} of submatches) {
      const found = content.toString("utf8", lineStart + start, lineStart + end)
      if (match.text !== undefined && found !== match.text) continue
      const from = offsets.at(lineStart + start)
      const to = offsets.at(lineStart + end)
      const character = from.raw - begin
      const foundLines = found.split("\n")
      const isOneLine = foundLines.length === 1
      locations.push({
        ...previewOf(line.replace(/\r$/, ""), character, character + found.length),
        range: {
          start: {line: line_number - 1, character},
          end: {
            line: line_number - 2 + foundLines.length,
            character: isOneLine ? character + found.length : foundLines.at(-1)!.length,
          },
        },
        offsets: {
          start: from.raw,
          end: to.raw,
          normalizedStart: from.normalized,
          normalizedEnd: to.normalized,
        },
      })
    }
  }
  return locations
}
