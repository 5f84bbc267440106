import {constants} from "node:fs"
import {access, lstat, stat} from "node:fs/promises"

/** Whether a file or folder is found at a path. */
export const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

/** Whether the user may change a file, or what is in a folder. */
export const isWritable = (path: string) =>
  access(path, constants.W_OK).then(
    () => true,
    () => false,
  )

/** Whether something has the name, if only a link that leads nowhere. */
export const isTaken = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

export const isFolder = (path: string) =>
  stat(path).then(
    status => status.isDirectory(),
    () => false,
  )
