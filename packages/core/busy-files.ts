import {errorCode} from "./errors"
import {type System, thisSystem} from "./system"

declare function setTimeout(run: () => void, milliseconds: number): unknown

/** Milliseconds between the attempts. */
const pauses = [20, 50, 100, 250, 500, 1000, 2000]

/**
 * Takes a step with files, again for some seconds while another program keeps one of them to itself: on Windows virus
 * scanners and cloud drives do so for a moment, and nobody can replace or move what they read, or delete its folder.
 */
export async function whenReleased<Result>(step: () => Promise<Result>, system: System = thisSystem) {
  for (const pause of pauses) {
    try {
      return await step()
    } catch (error) {
      const isBusy = ["EBUSY", "EPERM", "EACCES", "ENOTEMPTY"].includes(String(errorCode(error)))
      if (!isBusy || system !== "windows") throw error
    }
    await new Promise<void>(resolve => setTimeout(resolve, pause))
  }
  return step()
}
