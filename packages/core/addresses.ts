import {toForwardSlashes} from "./paths"
import {type System, thisSystem} from "./system"

/** Addresses as documents write them: of the web, of a mailbox, or of a file. */

/** Whether an address names its kind, as "https:" does. Drive letters look the same. */
export const hasScheme = (address: string) => /^[a-z][a-z\d+.-]*:/i.test(address)

const isDrivePath = (path: string) => /^[a-z]:[\\/]/i.test(path)

/** Whether an address leads to a file. One that is only a fragment leads to the document itself. */
export function isLocalReference(target: string): boolean {
  const address = target.trim()
  if (!address || address.startsWith("#") || address.startsWith("//")) return false
  return !hasScheme(address) || isDrivePath(address) || /^file:/i.test(address)
}

/** Decodes "%20" and the like; what is no such code stays as it is written. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

/** Percent-encodes an address, leaving its separators. Half a surrogate pair becomes U+FFFD instead of an error. */
export const encodeAddress = (address: string) => encodeURI(address.replace(/\p{Surrogate}/gu, "\ufffd"))

/** A path as an address, in which "#" and "?" would have a meaning. */
export const encodePathUri = (path: string, system: System = thisSystem) =>
  encodeAddress(toForwardSlashes(path, system)).replace(/[#?]/g, encodeURIComponent)

/** The address under which a page shows a file. */
export function fileAddress(path: string, system: System = thisSystem): string {
  const encoded = encodePathUri(path, system)
  if (encoded.startsWith("//")) return `file:${encoded}`
  return encoded.startsWith("/") ? `file://${encoded}` : `file:///${encoded}`
}

/** The path and the fragment of an address; the fragment is missing where there is no "#". */
export function splitAddress(address: string): {path: string; fragment?: string} {
  const hash = address.indexOf("#")
  return hash < 0 ? {path: address} : {path: address.slice(0, hash), fragment: address.slice(hash + 1)}
}
