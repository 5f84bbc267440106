/** Who types without a pause still gets saved after so many pauses' time: more would be lost with a power cut. */
const MOST_PAUSES = 1.5

const waiting = new Set<AutosaveTimer>()

/** Starts all saves that are still waiting for a pause. */
export function saveWithoutWaiting() {
  for (const timer of [...waiting]) timer.run()
}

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
    this.timer = setTimeout(() => this.run(), Math.min(pause, this.latest - now))
    waiting.add(this)
  }

  run() {
    this.stop()
    this.save()
  }

  get isWaiting() {
    return this.latest !== undefined
  }

  stop() {
    clearTimeout(this.timer)
    this.latest = undefined
    waiting.delete(this)
  }
}
