/** One read for everybody who asks meanwhile. It is cancelled when the last of them has left. */
export class SharedRead<Result> {
  private readonly controller = new AbortController()
  private readonly result: Promise<Result>
  private users = 0

  /** @param onLeft called when nobody waits any more */
  constructor(
    read: (signal: AbortSignal) => Promise<Result>,
    private readonly onLeft: () => void,
  ) {
    this.result = read(this.controller.signal)
    this.result.catch(() => {})
  }

  cancel() {
    this.controller.abort()
  }

  async join(signal: AbortSignal): Promise<Result> {
    this.users++
    const joined = new AbortController()
    const left = new Promise<never>((_, reject) => {
      const leave = () => reject(signal.reason)
      if (signal.aborted) leave()
      else signal.addEventListener("abort", leave, {signal: joined.signal})
    })
    try {
      return await Promise.race([this.result, left])
    } finally {
      joined.abort()
      if (--this.users === 0) {
        this.onLeft()
        this.cancel()
      }
    }
  }
}
