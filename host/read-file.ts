import {constants} from "node:fs"
import {open} from "node:fs/promises"
import {codedError, hasCode} from "../packages/core"

export const notAFile = (path: string) => codedError("ENOTFILE", `Not a regular file: ${path}`)

/** Opening a pipe waits until somebody writes to it, on one of the few threads for files, unless told not to. */
const withoutWaiting = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** Opens whatever is at the path for reading, at once. */
export const openToRead = (path: string) =>
  open(path, withoutWaiting).catch(error => {
    throw hasCode(error, "ENXIO") ? notAFile(path) : error // a socket
  })

/** Reads a file as a whole. Throws ENOTFILE for folders, pipes, sockets and devices, which may have no end. */
export async function readWhole(path: string): Promise<Buffer> {
  const file = await openToRead(path)
  try {
    if (!(await file.stat()).isFile()) throw notAFile(path)
    return await file.readFile()
  } finally {
    await file.close()
  }
}
