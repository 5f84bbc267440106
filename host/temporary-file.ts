import {randomUUID} from "node:crypto"
import {basename, dirname, join} from "node:path"

const namePattern = /^\.([\s\S]+)\.[0-9a-f-]{36}\.tmp$/i

/** Whether the application has written the file for itself, beside one of the user's. */
export const isTemporaryName = (name: string) => namePattern.test(name)

/** Most file systems take names of up to 255 bytes. */
const longestStem = 255 - `..${randomUUID()}.tmp`.length

/** A name beside the document: a dot, the document's name (its beginning, if it is long), a dot, a UUID, ".tmp". */
export function temporaryPathFor(document: string) {
  let stem = basename(document)
  while (Buffer.byteLength(stem) > longestStem) stem = [...stem].slice(0, -1).join("")
  return join(dirname(document), `.${stem}.${randomUUID()}.tmp`)
}

export function isTemporaryNameOf(name: string, document: string) {
  const stem = namePattern.exec(name)?.[1]
  return stem !== undefined && document.startsWith(stem)
}
