import {readFile} from "node:fs"
import {promisify} from "node:util"
import {withLineFeeds} from "../../../packages/core"

/** For thousands of small files this takes half the time of its namesake among the promises. */
const read = promisify(readFile)

/** The text as an editor holds it, and as positions in it are counted. */
export const normalizeNote = (text: string) => withLineFeeds(text).replace(/^\ufeff/, "")

/**
 * The text of a note; nothing when it can't be read. The next change of the file tries again.
 * @param path that of a regular file
 */
export const readNote = (path: string): Promise<string | undefined> =>
  read(path, "utf8").then(normalizeNote, () => undefined)
