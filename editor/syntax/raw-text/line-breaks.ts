export type LineEnding = "\r\n" | "\r" | "\n"

/** One character for each kind of line break. */
export type BreakCode = "c" | "r" | "n"

export const codeOf: Record<LineEnding, BreakCode> = {"\r\n": "c", "\r": "r", "\n": "n"}
const endingOf: Record<BreakCode, LineEnding> = {c: "\r\n", r: "\r", n: "\n"}

export interface LineBreaks {
  /** The kind that occurs most often; the earlier one of two that are equally frequent. */
  eol: LineEnding
  /** One code for each line break; missing when all are of one kind. */
  record?: string
}

const anyBreak = /\r\n?|\n/g

/** Which line breaks a text holds. */
export function readLineBreaks(raw: string): LineBreaks {
  if (!raw.includes("\r")) return {eol: "\n"}
  const counts = new Map<LineEnding, number>()
  const codes: BreakCode[] = []
  for (const [found] of raw.matchAll(anyBreak)) {
    const ending = found as LineEnding
    counts.set(ending, (counts.get(ending) ?? 0) + 1)
    codes.push(codeOf[ending])
  }
  let eol: LineEnding = "\n"
  let most = 0
  for (const [ending, count] of counts) if (count > most) [eol, most] = [ending, count]
  return counts.size > 1 ? {eol, record: codes.join("")} : {eol}
}

/** Characters split at a time: in one go, the lines of a text of megabytes take three times as long. */
const STRETCH = 64 * 1024

export function splitLines(raw: string): string[] {
  const lineBreak = raw.includes("\r") ? /\r\n?|\n/ : "\n"
  const stretches: string[][] = []
  let from = 0
  for (let at = raw.indexOf("\n", STRETCH); at >= 0; at = raw.indexOf("\n", from + STRETCH)) {
    stretches.push(raw.slice(from, raw[at - 1] === "\r" ? at - 1 : at).split(lineBreak))
    from = at + 1
  }
  stretches.push(raw.slice(from).split(lineBreak))
  return stretches.flat()
}

/** Writes the line feeds of a text as the kinds of a record say. */
export function writeLineBreaks(text: string, record: string): string {
  if (!/[cr]/.test(record)) return text
  if (!/[^c]/.test(record)) return text.replaceAll("\n", "\r\n")
  let index = 0
  return text.replaceAll("\n", () => endingOf[record[index++] as BreakCode])
}
