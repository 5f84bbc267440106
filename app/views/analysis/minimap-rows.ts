/** A line of a document in miniature. */
export interface MinimapRow {
  /** Its beginning. */
  text: string
  kind: "code" | "heading" | "text"
}

const MAX_ROW_LENGTH = 240

/** Evenly spread lines of a text, as many as there is room for. */
export function sampleMinimapRows(text: string, limit: number): MinimapRow[] {
  const lines = text.split(/\r\n|\r|\n/)
  const step = Math.max(1, Math.ceil(lines.length / Math.max(1, limit)))
  const rows: MinimapRow[] = []
  /** The run of characters that opened the fence around the present line. */
  let fence = ""
  for (const [index, line] of lines.entries()) {
    const marker = /^\s*(`{3,}|~{3,})/.exec(line)?.[1] ?? ""
    const isCode = Boolean(fence || marker)
    if (!fence) fence = marker
    else if (marker.length >= fence.length && marker[0] === fence[0]) fence = ""
    if (index % step) continue
    const kind = isCode ? "code" : /^\s*#{1,6}\s/.test(line) ? "heading" : "text"
    rows.push({text: line.slice(0, MAX_ROW_LENGTH), kind})
  }
  return rows
}
