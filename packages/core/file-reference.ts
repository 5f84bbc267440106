import {decodeAddress, hasScheme, splitAddress} from "./addresses"
import {failure} from "./failures"
import {type FilePath, toFilePath} from "./file-path"
import {folderOf, toForwardSlashes} from "./paths"
import type {System} from "./system"

const invalid = () => failure("invalidReference")

function pathOfFileAddress(address: string): string {
  const match = /^file:(?:\/\/([^/?#]*))?([^?#]*)/i.exec(address)!
  const [, host = "", path = ""] = match
  const decoded = decodeAddress(path)
  if (host && host !== "localhost") return `//${host}${decoded}`
  return decoded.replace(/^\/(?=[a-z]:\/)/i, "")
}

/**
 * The full path of the file that an address in a document means. An address that is only a fragment means the document.
 * Throws for what can't be the address of a file.
 */
export function resolveFileReference(source: string, href: string, system?: System): FilePath {
  const isFileAddress = /^file:/i.test(href)
  const written = isFileAddress ? pathOfFileAddress(href) : decodeAddress(splitAddress(href).path)
  // In an address, "\" is no letter of a name on any system.
  const path = written.replaceAll("\\", "/")
  if (/[\0-\x1f]/.test(path) || (hasScheme(path) && !/^[a-z]:\//i.test(path))) throw invalid()
  if (!path) {
    if (href.startsWith("#")) return toFilePath(source, system)
    throw invalid()
  }
  const isFull = /^(?:\/|[a-z]:\/)/i.test(path)
  return toFilePath(isFull ? path : `${folderOf(source, system)}/${path}`, system)
}

/** How one file names another one: by the way from its folder. Another drive has none: then it is the full path. */
export function relativePath(source: string, target: string, system?: System): string {
  const from = folderOf(source, system).split("/")
  const to = toForwardSlashes(target, system).split("/")
  if (from[0]?.toLowerCase() !== to[0]?.toLowerCase()) return to.join("/")
  let shared = 0
  while (shared < from.length && shared < to.length - 1 && from[shared] === to[shared]) shared++
  return [...from.slice(shared).map(() => ".."), ...to.slice(shared)].join("/")
}

/** The same as an address: what would have a meaning in it is encoded. */
export const relativeHref = (source: string, target: string, system?: System) =>
  relativePath(source, target, system).replace(/[%#?]/g, encodeURIComponent)
