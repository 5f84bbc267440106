import {Worker} from "node:worker_threads"
import {toError} from "../../packages/core"
import type {VerifiedPackage} from "./verify-package"

export interface PackageTask {
  /** Where the package is, or shall be. */
  folder: string
  /** An archive, or its path, that is unpacked into the folder first. */
  archive?: Uint8Array | string
}

export type PackageAnswer = {verified: VerifiedPackage} | {message: string; code: unknown}

/** Unpacks and checks packages. */
export type CheckPackage = (task: PackageTask) => Promise<VerifiedPackage>

/** Milliseconds for which a thread waits for more: it takes longer to start than to check a small package. */
const REST_MS = 3000

/** Checks packages in threads: a large one takes seconds. */
export function createPackageCheck(workerPath: string): CheckPackage {
  const resting = new Set<Worker>()

  function rest(worker: Worker) {
    for (const event of ["error", "exit"]) worker.removeAllListeners(event)
    worker.on("error", () => resting.delete(worker))
    resting.add(worker)
    setTimeout(() => resting.delete(worker) && void worker.terminate(), REST_MS).unref()
  }

  return ({folder, archive}) =>
    new Promise((resolve, reject) => {
      const [rested] = resting
      const worker = rested ?? new Worker(workerPath)
      resting.delete(worker)
      worker.once("message", (answer: PackageAnswer) => {
        rest(worker)
        if ("verified" in answer) resolve(answer.verified)
        else reject(Object.assign(new Error(answer.message), {code: answer.code}))
      })
      worker.once("error", error => reject(toError(error)))
      worker.once("exit", code => reject(new Error(`The plugin could not be checked (${code})`)))
      worker.postMessage(
        {folder, archive} satisfies PackageTask,
        archive instanceof Uint8Array ? [archive.buffer as ArrayBuffer] : [],
      )
    })
}
