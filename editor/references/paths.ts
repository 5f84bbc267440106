import {decodeAddress, splitAddress} from "../../packages/core"
import type {ReferenceChange} from "../options"

/**
 * The one form in which paths of references are compared.
 * @param dropFragment false for a path that is no address: nothing in it is decoded
 */
export function normalizeReferencePath(path: string, dropFragment = true): string {
  const file = (dropFragment ? decodeAddress(splitAddress(path).path) : path).replaceAll("\\", "/")
  const prefix = /^\/{0,2}/.exec(file)![0]
  const kept: string[] = []
  for (const segment of file.split("/")) {
    const last = kept.at(-1)
    if (!segment || segment === ".") continue
    if (segment !== "..") kept.push(segment)
    else if (last !== undefined && last !== ".." && !/^[a-z]:$/i.test(last)) kept.pop()
    else if (!prefix) kept.push(segment)
  }
  const normalized = prefix + kept.join("/")
  return /^[a-z]:\//i.test(normalized) ? normalized.toLowerCase() : normalized
}

/**
 * Answers whether a reference may lead elsewhere after a change, or to another heading, given the address that it led to.
 * What led nowhere does so until files come or go.
 */
export function outdatedTargets(change: ReferenceChange): (href: string | undefined) => boolean {
  return change.structureChanged ? () => true : changedFiles(change)
}

/** Answers whether a change concerns a file, given by its address. */
export function changedFiles({paths}: ReferenceChange): (href: string | undefined) => boolean {
  if (!paths) return () => true
  const changed = new Set(paths.map(path => normalizeReferencePath(path, false)))
  return href => href !== undefined && changed.has(normalizeReferencePath(href))
}
