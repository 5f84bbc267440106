/** Lets the window answer before work goes on. */
export const nextTask = () => new Promise<void>(resolve => setTimeout(resolve))

/** The pace of long work beside which the window goes on answering. */
export class Pace {
  private startedAt = performance.now()

  /** @param step milliseconds of work that nobody notices */
  constructor(private readonly step = 20) {}

  /** Whether others should have their turn now. */
  get isSpent() {
    return performance.now() - this.startedAt > this.step
  }

  async rest() {
    await nextTask()
    this.startedAt = performance.now()
  }
}
