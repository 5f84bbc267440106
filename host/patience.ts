import {setTimeout as sleep} from "node:timers/promises"

/**
 * Waits for a drive, but not for ever: one of another machine may never answer. What it was asked goes on all the same.
 * Answers whether it is done.
 */
export async function isDoneWithin(milliseconds: number, work: Promise<unknown>): Promise<boolean> {
  const timer = new AbortController()
  const late = sleep(milliseconds, false, {ref: false, signal: timer.signal}).catch(() => false)
  return Promise.race([work.then(() => true), late]).finally(() => timer.abort())
}
