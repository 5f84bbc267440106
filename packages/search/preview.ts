import {beginningOf} from "../core"

const BEFORE = 60
const LENGTH = 240

export interface Preview {
  preview: string
  previewStart: number
  previewEnd: number
}

/** The line of a match, cut around the match when it is long. */
export function previewOf(line: string, start: number, end: number): Preview {
  if (line.length <= LENGTH)
    return {preview: line, previewStart: start, previewEnd: Math.min(end, line.length)}
  let from = Math.max(0, Math.min(start - BEFORE, line.length - LENGTH))
  // Never between the halves of one character.
  if (/[\uDC00-\uDFFF]/.test(line.charAt(from))) from++
  const preview = beginningOf(line.slice(from), LENGTH)
  const within = (offset: number) => Math.max(0, Math.min(offset - from, preview.length))
  return {preview, previewStart: within(start), previewEnd: within(end)}
}
