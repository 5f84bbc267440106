import type {BigIntStats} from "node:fs"
import {readlink, realpath, stat} from "node:fs/promises"
import {basename, dirname, join, relative, resolve} from "node:path"
import {isAtOrBelow, isMissing, pathKey, unlessMissing} from "../packages/core"
import {isDoneWithin} from "./patience"

// Which file a path leads to, whatever links stand on the way.

export const keyOf = (path: string) => pathKey(resolve(path))

/** The place of a file without links, or the one that a new file at the path would get. */
export async function realPath(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const own = await ownPath(path)
    const target = isMissing(error) && (await readlink(own).catch(() => undefined))
    return target ? realPath(resolve(dirname(own), target)) : own
  }
}

/** The path of the entry itself, be it a link or gone, below its folder's real path. */
export async function ownPath(path: string): Promise<string> {
  const folder = dirname(resolve(path))
  if (folder === resolve(path)) return folder
  return join(await realpath(folder).catch(() => ownPath(folder)), basename(path))
}

/** The path of a place for those who know a file by another path: below the same link, where that leads there. */
export async function pathLike(known: string, place: string): Promise<string> {
  const folder = dirname(known)
  if (folder === known) return place
  const real = await realPath(folder)
  return isAtOrBelow(keyOf(place), keyOf(real))
    ? join(folder, relative(real, place))
    : pathLike(folder, place)
}

/** Device and inode; as whole numbers, since a double would confuse files on large volumes. */
export const identityOf = ({dev, ino}: BigIntStats) => `${dev}:${ino}`

/** Undefined when nothing is at the path. */
export const examineFile = (path: string): Promise<BigIntStats | undefined> =>
  stat(path, {bigint: true}).catch(unlessMissing)

async function identify(path: string): Promise<string> {
  const place = await realPath(path)
  const file = await examineFile(place).catch(() => undefined)
  return file?.nlink === 1n ? identityOf(file) : keyOf(place)
}

/** Milliseconds that a drive may take to say what is at a path. One of another machine may never answer. */
const PATIENCE_MS = 1000
/** Questions without an answer yet, and whether that is late. Each keeps a thread busy, so none is asked twice. */
const asked = new Map<string, {answer: Promise<string>; isLate: boolean}>()

/**
 * The same for all paths that lead to one file. Hard links are files of their own: the first save parts them. Where the
 * drive doesn't answer, the path itself has to do: work on other drives goes on.
 */
export async function identifyFile(path: string): Promise<string> {
  const known = asked.get(path)
  const question = known ?? {answer: identify(path).finally(() => asked.delete(path)), isLate: false}
  asked.set(path, question)
  if (!question.isLate && (await isDoneWithin(PATIENCE_MS, question.answer))) return question.answer
  question.isLate = true
  return keyOf(path)
}
