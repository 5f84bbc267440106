/** How often a page is asked for a sign of life, and how long it may take, in milliseconds. */
const interval = 5000
const patience = 10_000

/** Notices when a page stops to answer, and when it answers again. */
export class Heartbeat {
  #timer?: NodeJS.Timeout
  isResponsive = true

  /** @param ask resolves when the page answers; rejects when there is no page to ask */
  constructor(
    private readonly ask: () => Promise<unknown>,
    private readonly onChange: (isResponsive: boolean) => void,
  ) {}

  start() {
    this.stop()
    this.#timer = setTimeout(() => this.#beat(), interval)
    this.#timer.unref()
  }

  stop() {
    clearTimeout(this.#timer)
  }

  async #beat() {
    const late = setTimeout(() => this.#tell(false), patience)
    late.unref()
    try {
      await this.ask()
      this.#tell(true)
      this.start()
    } catch {
      this.isResponsive = true // nothing to ask any more; whoever starts it again has a new page
    } finally {
      clearTimeout(late)
    }
  }

  #tell(isResponsive: boolean) {
    if (this.isResponsive === isResponsive) return
    this.isResponsive = isResponsive
    this.onChange(isResponsive)
  }
}
