/** Two line breaks, each LF or CR LF. */
const eventEnds = /\r?\n\r?\n/g
const isLineBreak = (code: number) => code === 10 || code === 13

/**
 * Cuts a text that arrives in pieces into events. It looks at each piece once, so that a long event in many
 * small pieces costs no more than a short one.
 */
export class EventCutter {
  /** The unfinished event but for the line breaks at its end, … */
  private pieces: string[] = []
  private length = 0
  /** … with which its end may have begun. */
  private seam = ""

  /** @param onTooLong called when an unfinished event has more characters than `longest` */
  constructor(
    private readonly longest: number,
    private readonly onTooLong: () => never,
  ) {}

  /** Answers the events that the piece completes, without the line breaks that end them. */
  push(piece: string): string[] {
    const events: string[] = []
    const text = this.seam + piece
    let start = 0
    eventEnds.lastIndex = 0
    for (let end = eventEnds.exec(text); end; end = eventEnds.exec(text)) {
      this.seam = text.slice(start, end.index)
      events.push(this.take())
      start = eventEnds.lastIndex
    }
    let seamStart = text.length
    while (seamStart > start && isLineBreak(text.charCodeAt(seamStart - 1))) seamStart--
    if (seamStart > start) this.pieces.push(text.slice(start, seamStart))
    this.length += seamStart - start
    this.seam = text.slice(seamStart)
    if (this.length + this.seam.length > this.longest) this.onTooLong()
    return events
  }

  /** What came after the last complete event. */
  take(): string {
    const {pieces, seam} = this
    this.seam = ""
    if (!pieces.length) return seam
    pieces.push(seam)
    this.pieces = []
    this.length = 0
    return pieces.join("")
  }
}

/** The data of an event: the texts of its "data:" lines; nothing when it has none. */
export function eventData(event: string): string | undefined {
  if (event.startsWith("data:") && !event.includes("\n"))
    return event.slice("data:".length).trim() || undefined
  const data: string[] = []
  for (const line of event.split(/\r?\n/))
    if (line.startsWith("data:")) data.push(line.slice("data:".length).trimStart())
  return data.join("\n") || undefined
}
