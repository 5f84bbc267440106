/** Who types without a pause still gets saved after so many pauses' time. */
const MOST_PAUSES = 3

/** Starts a save when the last change is a while ago. */
export class AutosaveTimer {
  private timer?: ReturnType<typeof setTimeout>
  /** When the first change since the last save has waited long enough. */
  private latest?: number

  constructor(private readonly save: () => void) {}

  /** Something has changed. */
  restart(seconds: number) {
    const pause = seconds * 1000
    const now = performance.now()
    this.latest ??= now + MOST_PAUSES * pause
    clearTimeout(this.timer)
    this.timer = setTimeout(
      () => {
        this.stop()
        this.save()
      },
      Math.min(pause, this.latest - now),
    )
  }

  get isWaiting() {
    return this.latest !== undefined
  }

  stop() {
    clearTimeout(this.timer)
    this.latest = undefined
  }
}
