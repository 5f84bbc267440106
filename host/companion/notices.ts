/*
 * Checks notices that come as unknown data and shows them through the desktop, with a memory of
 * keys that keeps repeats away. That memory lives in the instance only.
 */
import {isRecord} from "../../packages/core"
import type {Desktop} from "../../shell"

const REPEAT_AFTER = 24 * 3_600_000
const SHOWN_WITHIN = 8000

const isText = (value: unknown, longest: number): value is string =>
  typeof value === "string" && value.length <= longest

/** Notifications of plugins. Each key is shown once a day, whichever window comes first. */
export class Notices {
  private readonly shownAt = new Map<string, number>()
  private readonly running = new Map<string, Promise<boolean>>()

  constructor(private readonly desktop: Pick<Desktop, "notify" | "canNotify">) {}

  /** Answers whether the notice is shown, or was shown before. */
  async notify(notice: unknown): Promise<boolean> {
    const {key, title, body} = isRecord(notice) ? notice : {}
    // Key and title must not be empty, but the body may be.
    const isValid = isText(key, 120) && key && isText(title, 100) && title.trim() !== "" && isText(body, 500)
    if (!isValid || !(await this.desktop.canNotify())) return false
    // Expired keys go before the lookup, so a key shown 25 hours ago counts as new.
    for (const [old, time] of this.shownAt) if (Date.now() - time > REPEAT_AFTER) this.shownAt.delete(old)
    if (this.shownAt.has(key)) return true
    // Calls with the same key at the same time wait for one notification. A failure isn't
    // remembered, so a later call tries again.
    let showing = this.running.get(key)
    if (!showing) {
      showing = this.show({title, body}).finally(() => this.running.delete(key))
      this.running.set(key, showing)
      if (await showing) this.shownAt.set(key, Date.now())
    }
    return showing
  }

  private show(options: {title: string; body: string}): Promise<boolean> {
    return new Promise(resolve => {
      // Without either event the answer is false after 8 seconds; a later event changes nothing,
      // as a promise settles once.
      const timer = setTimeout(resolve, SHOWN_WITHIN, false)
      const settle = (isShown: boolean) => {
        clearTimeout(timer)
        resolve(isShown)
      }
      try {
        const notification = this.desktop.notify(options)
        notification.onShown(() => settle(true))
        notification.onFailed(() => settle(false))
      } catch {
        settle(false)
      }
    })
  }
}
