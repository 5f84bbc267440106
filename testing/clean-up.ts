type CleanUp = () => unknown

const pending: CleanUp[] = []

/**
 * Does this at the end of the test that is running, however it ends, or of the file's tests when called before them.
 * Benchmarks, which nothing ends for, clear up themselves.
 */
export const afterUse = (cleanUp: CleanUp) => void pending.push(cleanUp)

/** How much there is to do. */
export const countCleanUps = () => pending.length

/** Does the latest first, until so many are left. */
export async function cleanUp(left = 0) {
  while (pending.length > left) await pending.pop()!()
}
