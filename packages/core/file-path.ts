import {toForwardSlashes} from "./paths"
import {type System, thisSystem} from "./system"

declare const hasForm: unique symbol

/**
 * A full path in the one form in which the application keeps and compares paths: "/" between the names and none at the
 * end, no "." and "..", a large drive letter. What comes from outside, whether by command line, dialog, drop, search or
 * watcher, gets it where it comes in. The host also takes over the letters that the disk has: see `filePathOf` there.
 */
export type FilePath = string & {readonly [hasForm]: true}

/** What no ".." leads out of: a drive, or what another machine shares. */
const ROOT = /^(?:\/\/[^/]+\/[^/]+|[a-z]:|)(?=\/|$)/i

/** Gives a full path its form. An empty text stays one: it names nothing. */
export function toFilePath(path: string, system: System = thisSystem): FilePath {
  if (!path) return path as FilePath
  const written = toForwardSlashes(path, system)
  const root = ROOT.exec(written)?.[0] ?? ""
  const names: string[] = []
  for (const name of written.slice(root.length).split("/")) {
    if (name === "..") names.pop()
    else if (name && name !== ".") names.push(name)
  }
  const isShare = root.startsWith("/")
  if (isShare && !names.length) return root as FilePath
  return `${isShare ? root : root.toUpperCase()}/${names.join("/")}` as FilePath
}
