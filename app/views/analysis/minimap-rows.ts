import {sourceLines} from "./source-lines"

/** A line of a document in miniature. */
export interface MinimapRow {
  /** Its beginning. */
  text: string
  kind: "code" | "heading" | "text"
}

const MAX_ROW_LENGTH = 240

/** Evenly spread lines of a text, as many as there is room for. */
export function sampleMinimapRows(text: string, limit: number): MinimapRow[] {
  const lines = [...sourceLines(text)]
  const step = Math.max(1, Math.ceil(lines.length / Math.max(1, limit)))
  return lines
    .filter(({index}) => index % step === 0)
    .map(({text, isCode}) => ({
      text: text.slice(0, MAX_ROW_LENGTH),
      kind: isCode ? "code" : /^\s*#{1,6}\s/.test(text) ? "heading" : "text",
    }))
}
