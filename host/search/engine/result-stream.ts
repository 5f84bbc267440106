import type {SearchEvent, SearchMatch} from "../../../packages/core/channels/search"

const DEFAULT_MAX_RESULTS = 20_000
/** Matches in one event. */
const BATCH = 1000
/** More matches than this wait only while the search program waits, too. */
const ENOUGH = 5000

/**
 * Sends results one event at a time: the next one, with all that has come up meanwhile, when the last one was
 * acknowledged.
 */
export class ResultStream {
  /** Matches that were sent. */
  sent = 0
  limitHit = false
  private found = 0
  private readonly warnings: string[] = []
  private waiting: SearchMatch[] = []
  private sequence = 0
  private isAwaiting = false
  private readonly listeners = new Set<() => void>()

  constructor(
    private readonly send: (sequence: number, event: SearchEvent) => void,
    /** Runs when there are as many results as were asked for, and one more. */
    private readonly onLimit: () => void,
    readonly maxResults = DEFAULT_MAX_RESULTS,
  ) {}

  get isBehind() {
    return this.waiting.length > ENOUGH
  }

  add(matches: SearchMatch[]) {
    if (this.limitHit) return
    const room = this.maxResults - this.found
    const taken = matches.length > room ? matches.slice(0, room) : matches
    this.found += taken.length
    for (const match of taken) this.waiting.push(match)
    if (matches.length > room) {
      this.limitHit = true
      this.onLimit()
    }
    this.flush()
  }

  warn(message: string) {
    this.warnings.push(message)
    this.flush()
  }

  acknowledge(sequence: number) {
    if (sequence !== this.sequence) return
    this.isAwaiting = false
    this.flush()
  }

  /** Settles when there is room for more results. */
  async caughtUp() {
    while (this.isBehind) await this.nextStep()
  }

  /** Settles when everything was sent and acknowledged. */
  async drained() {
    while (this.isAwaiting) await this.nextStep()
  }

  private nextStep() {
    return new Promise<void>(resolve => this.listeners.add(resolve))
  }

  private nextEvent(): SearchEvent {
    const message = this.warnings.shift()
    if (message !== undefined) return {type: "warning", message}
    const matches = this.waiting.splice(0, BATCH)
    this.sent += matches.length
    return {type: "results", matches}
  }

  private flush() {
    if (!this.isAwaiting && (this.warnings.length || this.waiting.length)) {
      this.isAwaiting = true
      this.send(++this.sequence, this.nextEvent())
    }
    for (const listener of this.listeners) listener()
    this.listeners.clear()
  }
}
