import {toError} from "../../packages/core"

/** Runs a hook, then tells its outcome: nothing, or the failure. */
export async function reportOutcome(hook: () => unknown, tell: (failure?: Error) => Promise<unknown>) {
  let failure: Error | undefined
  try {
    await hook()
  } catch (error) {
    failure = toError(error)
  }
  await tell(failure)
}
