/** Two line breaks, each LF or CR LF, end an event. */
const eventEnd = /\r?\n\r?\n/

/**
 * Cuts a text that arrives in pieces into events. It looks at each piece once, so that a long event in many
 * small pieces costs no more than a short one.
 */
export class EventCutter {
  private pieces: string[] = []
  private length = 0
  /** The last characters so far, in which an event's end may have begun. */
  private seam = ""

  /** @param onTooLong called when an unfinished event has more characters than `longest` */
  constructor(
    private readonly longest: number,
    private readonly onTooLong: () => never,
  ) {}

  /** Answers the events that the piece completes, without the line breaks that end them. */
  push(piece: string): string[] {
    const events: string[] = []
    let rest = piece
    for (;;) {
      const end = eventEnd.exec(this.seam + rest)
      if (!end) break
      const endInRest = end.index + end[0].length - this.seam.length
      this.add(rest.slice(0, endInRest))
      events.push(this.take().slice(0, -end[0].length))
      rest = rest.slice(endInRest)
    }
    this.add(rest)
    if (this.length > this.longest) this.onTooLong()
    return events
  }

  /** What came after the last complete event. */
  take(): string {
    const text = this.pieces.join("")
    this.pieces = []
    this.length = 0
    this.seam = ""
    return text
  }

  private add(piece: string) {
    if (!piece) return
    this.pieces.push(piece)
    this.length += piece.length
    this.seam = (this.seam + piece).slice(-3)
  }
}

/** The data of an event: the texts of its "data:" lines; nothing when it has none. */
export function eventData(event: string): string | undefined {
  const data: string[] = []
  for (const line of event.split(/\r?\n/))
    if (line.startsWith("data:")) data.push(line.slice("data:".length).trimStart())
  return data.join("\n") || undefined
}
