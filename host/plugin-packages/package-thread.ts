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

/** Unpacks and checks packages in threads of their own: a large one takes seconds. */
export type CheckPackage = (task: PackageTask) => Promise<VerifiedPackage>

export const createPackageCheck =
  (workerPath: string): CheckPackage =>
  task =>
    new Promise((resolve, reject) => {
      const transferList = task.archive instanceof Uint8Array ? [task.archive.buffer as ArrayBuffer] : []
      const worker = new Worker(workerPath, {workerData: task, transferList})
      worker.once("message", (answer: PackageAnswer) => {
        if ("verified" in answer) resolve(answer.verified)
        else reject(Object.assign(new Error(answer.message), {code: answer.code}))
      })
      worker.once("error", error => reject(toError(error)))
      worker.once("exit", code => reject(new Error(`The plugin could not be checked (${code})`)))
    })
