type Listener = () => void

/** Which requests to models run, for whoever shows that the assistant is at work. */
export class AiActivity {
  private running = 0
  private readonly listeners = new Set<Listener>()

  get isBusy() {
    return this.running > 0
  }

  /** Called whenever a request begins or ends. */
  onChange(listener: Listener) {
    this.listeners.add(listener)
  }

  async track<Result>(request: () => Promise<Result>): Promise<Result> {
    this.count(1)
    try {
      return await request()
    } finally {
      this.count(-1)
    }
  }

  private count(change: number) {
    this.running += change
    for (const listener of this.listeners) listener()
  }
}
