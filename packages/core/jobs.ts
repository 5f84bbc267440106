/**
 * Runs jobs, and those that they add to the list, a few at a time: the latest first, so that the list stays short.
 * Rejects when one fails; none begins after that.
 */
export function runJobs(jobs: (() => Promise<void>)[], limit: number): Promise<void> {
  return new Promise((resolve, reject) => {
    let running = 0
    const startNext = () => {
      while (running < limit && jobs.length) {
        running++
        jobs.pop()!().then(() => {
          running--
          startNext()
        }, fail)
      }
      if (!running) resolve()
    }
    const fail = (error: unknown) => {
      limit = 0
      reject(error)
    }
    startNext()
  })
}
