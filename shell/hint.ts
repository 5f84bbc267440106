import {readFileSync, writeFileSync} from "node:fs"
import type {Rectangle} from "./types"

/** What an earlier run left for this one. Nothing when there is no such file, or a damaged one. */
export function readHint(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, "utf8"))
  } catch {
    return undefined
  }
}

/**
 * Keeps a value for the next start, which also works without it: a full disk stops nothing. It goes into the old file,
 * since Windows lets nobody replace one that another program reads.
 */
export function keepHint(file: string, value: unknown) {
  try {
    writeFileSync(file, JSON.stringify(value))
  } catch (error) {
    console.warn("The next start must do without", file, error instanceof Error ? error.message : error)
  }
}

export function isRectangle(value: unknown): value is Rectangle {
  const {x, y, width, height} = Object(value)
  return [x, y, width, height].every(Number.isFinite)
}
