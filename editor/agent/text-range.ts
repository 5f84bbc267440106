import type {Text} from "@codemirror/state"
import type {TextRange} from "../syntax"

const MAX_LINES = 200
/** Of a text that an agent reads, or has looked at, in one go. */
export const MAX_CHARACTERS = 30_000

/** Lines and columns count from 1, columns in UTF-16 code units. */
export interface TextPosition {
  line: number
  column: number
}

/** A stretch of the text of one revision; the end is exclusive. */
export interface TextRangeRequest {
  baseRevision: number
  start: TextPosition
  end: TextPosition
}

const isBetween = (value: unknown, first: number, last: number) =>
  Number.isSafeInteger(value) && (value as number) >= first && (value as number) <= last

function offsetOf(doc: Text, position: TextPosition): number {
  if (!position || !isBetween(position.line, 1, doc.lines) || !Number.isSafeInteger(position.column))
    throw new Error("Invalid text position")
  const {from, text} = doc.line(position.line)
  if (!isBetween(position.column, 1, text.length + 1)) throw new Error("Invalid text column")
  const at = position.column - 1
  if (/[\ud800-\udbff]/.test(text[at - 1] ?? "") && /[\udc00-\udfff]/.test(text[at] ?? ""))
    throw new Error("Position splits a Unicode character")
  return from + at
}

/** Turns lines and columns into offsets. Fails unless they are those of the present text, and few enough. */
export function resolveTextRange(doc: Text, revision: number, request: TextRangeRequest): TextRange {
  if (request?.baseRevision !== revision) throw new Error("Document changed. Read document metadata again.")
  const from = offsetOf(doc, request.start)
  const to = offsetOf(doc, request.end)
  const lines = request.end.line - request.start.line
  if (to < from || to - from > MAX_CHARACTERS || lines >= MAX_LINES)
    throw new Error("Read an ordered range of at most 200 lines and 30000 characters")
  return {from, to}
}
