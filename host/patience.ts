import {setTimeout as sleep} from "node:timers/promises"

/**
 * Waits for a drive, but not for ever: one of another machine may never answer. What it was asked goes on all the same.
 * Answers whether it is done.
 */
export const isDoneWithin = (milliseconds: number, work: Promise<unknown>): Promise<boolean> =>
  Promise.race([work.then(() => true), sleep(milliseconds, false, {ref: false})])
