/** Milliseconds that nobody notices. */
const step = 20

/** The pace of long work beside which the window goes on answering. */
export class Pace {
  private startedAt = performance.now()

  /** Whether others should have their turn now. */
  get isSpent() {
    return performance.now() - this.startedAt > step
  }

  async rest() {
    await new Promise(resolve => setTimeout(resolve))
    this.startedAt = performance.now()
  }
}
