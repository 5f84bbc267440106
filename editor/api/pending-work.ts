/** Promises that must settle before a document is handed over. */
export class PendingWork {
  private promises = new Set<Promise<unknown>>()
  private generation = 0

  /** @param onFailure not called for work that began under another document */
  constructor(private readonly onFailure: (error: unknown) => void) {}

  get isEmpty() {
    return this.promises.size === 0
  }

  track<T>(work: Promise<T>): Promise<T> {
    const {promises, generation} = this
    promises.add(work)
    work.then(
      () => promises.delete(work),
      error => {
        promises.delete(work)
        if (generation === this.generation) this.onFailure(error)
      },
    )
    return work
  }

  /** Waits for what runs now, not for what is added meanwhile. */
  settled(): Promise<unknown> {
    return Promise.allSettled(this.promises)
  }

  /** From now on failures of the work so far don't matter; it is still waited for. */
  startAnew() {
    this.generation++
  }

  forget() {
    this.startAnew()
    this.promises = new Set()
  }
}
