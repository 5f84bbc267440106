import {performance} from "node:perf_hooks"

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** Prints one figure: how many times the bare work ours takes, beside the most that is allowed. */
export function report(name: string, ratio: number, limit: number, note = "") {
  const mark = ratio <= limit ? "✓" : "✗"
  console.log(`${mark} ${name}: ${ratio.toFixed(2)} × (at most ${limit})${note && `  ${note}`}`)
}

/** What work answers that knows its own time, in milliseconds, better than whoever waits for it. */
export class Took {
  constructor(readonly time: number) {}
}

export interface Comparison {
  name: string
  /** The product's work. */
  ours(): unknown
  /** The same work, done with the library or system call alone. */
  bare(): unknown
  /** Clears up after either, outside the measured time. */
  after?(): unknown
  limit: number
  rounds?: number
}

/** Runs both in turn, so that a busy machine slows both alike, and reports the ratio of their medians. */
export async function compare({name, ours, bare, after, limit, rounds = 15}: Comparison) {
  const times = {ours: [] as number[], bare: [] as number[]}
  for (let round = -2; round < rounds; round++) {
    for (const [side, work] of [
      ["bare", bare],
      ["ours", ours],
    ] as const) {
      globalThis.gc?.()
      const start = performance.now()
      const answer = await work()
      const time = answer instanceof Took ? answer.time : performance.now() - start
      if (round >= 0) times[side].push(time)
      await after?.()
    }
  }
  const [our, their] = [median(times.ours), median(times.bare)]
  report(name, our / their, limit, `${our.toFixed(1)} ms, bare ${their.toFixed(1)} ms`)
}

/**
 * Reports how much longer a piece of text takes where four times as many stand behind one another: 1 is proportional,
 * 4 would be quadratic.
 */
export function reportGrowth(name: string, piece: string, count: number, read: (text: string) => unknown) {
  const time = (pieces: number) => {
    const text = piece.repeat(pieces)
    const times = Array.from({length: 3}, () => {
      globalThis.gc?.()
      const start = performance.now()
      read(text)
      return performance.now() - start
    })
    return Math.min(...times)
  }
  const [short, long] = [time(count), time(4 * count)]
  const [few, many] = [count, 4 * count].map(number => number.toLocaleString("en"))
  report(`${many} ${name}, each against ${few}`, long / short / 4, 2.5, `${few} take ${short.toFixed(0)} ms`)
}
