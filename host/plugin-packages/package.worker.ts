/*
 * Answers each message to the thread with one message: an archive, if given, is unpacked into a
 * new folder, and the folder is then verified.
 */
import {mkdirSync, readFileSync} from "node:fs"
import {parentPort} from "node:worker_threads"
import {errorCode, errorMessage} from "../../packages/core"
import {unpackArchive} from "./archive"
import type {PackageAnswer, PackageTask} from "./package-thread"
import {verifyPluginPackage} from "./verify-package"

function run({folder, archive}: PackageTask): PackageAnswer {
  try {
    const bytes = typeof archive === "string" ? readFileSync(archive) : archive
    if (bytes) {
      // Throws when the folder exists, so an archive is not unpacked over other files.
      mkdirSync(folder)
      unpackArchive(bytes, folder)
    }
    return {verified: verifyPluginPackage(folder)}
  } catch (error) {
    // Errors are sent as data: one that escaped would end the thread, and its `code` is needed by
    // the caller.
    return {message: errorMessage(error), code: errorCode(error)}
  }
}

parentPort!.on("message", (task: PackageTask) => parentPort!.postMessage(run(task)))
