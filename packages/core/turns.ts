/** Runs a step when all earlier ones have settled, and answers what it answers. */
export type Turns = <Result>(step: () => Result | Promise<Result>) => Promise<Result>

/** A queue for steps that must not overlap. One that fails tells its caller, and the next one runs all the same. */
export function createTurns(): Turns {
  let last: Promise<unknown> = Promise.resolve()
  return step => {
    const done = last.then(() => step())
    last = done.catch(() => {})
    return done
  }
}
