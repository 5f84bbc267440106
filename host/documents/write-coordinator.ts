import {codedError, failure, isAtOrBelow, pathKey} from "../../packages/core"
import {exists} from "../path-checks"

const overlaps = (one: string, other: string) => isAtOrBelow(one, other) || isAtOrBelow(other, one)

/**
 * Orders the host's file operations: those on overlapping paths run one after the other. Remembers deleted
 * paths, so that a save that was waiting doesn't bring a deleted file back.
 */
export class WriteCoordinator {
  /** The latest operation on each key; it has waited for the earlier ones. */
  private readonly pending = new Map<string, Promise<unknown>>()
  /** Keys of deleted paths; true once the deletion has run. */
  private readonly removed = new Map<string, boolean>()

  /** Runs the operation after all others on overlapping paths, unless the path was deleted. */
  write<Result>(path: string, operation: () => Promise<Result>): Promise<Result> {
    return this.enqueue([path], async () => {
      if (await this.isRemoved(path)) throw codedError("EDELETED", failure("documentDeleted"))
      return operation()
    })
  }

  /** Runs the operation while no other touches any of the paths. A key "identity:…" names a file by its inode. */
  exclusive<Result>(paths: string[], operation: () => Promise<Result>): Promise<Result> {
    return this.enqueue(paths, operation)
  }

  /** Deletes a path: writes that are still waiting are refused from now on. */
  async remove<Result>(path: string, operation: () => Promise<Result>): Promise<Result> {
    const key = pathKey(path)
    const wasRemoved = this.removed.has(key)
    this.removed.set(key, false)
    try {
      const result = await this.enqueue([path], operation)
      this.removed.set(key, true)
      return result
    } catch (error) {
      if (wasRemoved) this.removed.set(key, true)
      else this.removed.delete(key)
      throw error
    }
  }

  async assertAvailable(path: string) {
    if (await this.isRemoved(path)) throw codedError("EDELETED", "Resource was deleted")
  }

  /** Something was made at the path: it and the folders around it exist again. */
  recreated(path: string) {
    const key = pathKey(path)
    for (const removed of this.removed.keys()) if (isAtOrBelow(key, removed)) this.removed.delete(removed)
  }

  /** Another program may have restored what was deleted here; a deletion under way doesn't count as restored. */
  private async isRemoved(path: string) {
    const key = pathKey(path)
    let isRemoved = false
    for (const [removed, hasRun] of this.removed) {
      if (!isAtOrBelow(key, removed)) continue
      if (hasRun && (await exists(removed)) && this.removed.get(removed)) this.removed.delete(removed)
      else isRemoved = true
    }
    return isRemoved
  }

  private enqueue<Result>(paths: string[], operation: () => Promise<Result>): Promise<Result> {
    const keys = paths.map(path => pathKey(path))
    const earlier = [...this.pending].filter(([other]) => keys.some(key => overlaps(key, other)))
    const result = Promise.all(earlier.map(([, settled]) => settled)).then(operation)
    const settled = result
      .catch(() => {})
      .then(() => {
        for (const key of keys) if (this.pending.get(key) === settled) this.pending.delete(key)
      })
    for (const key of keys) this.pending.set(key, settled)
    return result
  }
}
