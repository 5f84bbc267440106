import {vi} from "vitest"

/** Waits until a check passes. On a machine that others use too, that may take long. */
export const eventually = <Result>(check: () => Result | Promise<Result>): Promise<Result> =>
  vi.waitFor(check, 30_000)
