import type {Stats} from "node:fs"
import {readlink, stat} from "node:fs/promises"
import path, {type PlatformPath} from "node:path"
import {isOnForeignMachine, toForwardSlashes} from "../../packages/core"

/** As many as systems follow. */
const MOST_LINKS = 40

/**
 * Follows every link on the way to a path, without looking at what it leads to. Answers nothing where one leads to a
 * machine that the path isn't on.
 */
export async function followLinks(
  start: string,
  readLink: (path: string) => Promise<string>,
  {parse, resolve, sep}: PlatformPath = path,
): Promise<string | undefined> {
  let place = parse(start).root
  let ahead = start.slice(place.length).split(sep)
  for (let links = 0; ahead.length; ) {
    const next = resolve(place, ahead.shift()!)
    const target = await readLink(next).catch(() => undefined)
    if (target === undefined) {
      place = next
      continue
    }
    const leadsTo = resolve(place, target)
    if (++links > MOST_LINKS || isOnForeignMachine(toForwardSlashes(leadsTo), [toForwardSlashes(start)]))
      return
    place = parse(leadsTo).root
    ahead = [...leadsTo.slice(place.length).split(sep), ...ahead]
  }
  return place
}

/**
 * What a link leads to; nothing where that is missing or on another machine. Windows gives the user's login to each
 * machine that it only looks at, and a link may have come with a folder from anywhere.
 */
export async function linkTarget(link: string): Promise<Stats | undefined> {
  const target = process.platform === "win32" ? await followLinks(link, readlink) : link
  return target === undefined ? undefined : stat(target).catch(() => undefined)
}
