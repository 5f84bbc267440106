import {mkdirSync, writeFileSync} from "node:fs"
import {dirname} from "node:path"
import {unzipSync} from "fflate"
import {codedError} from "../../packages/core"
import {invalidPackage, LARGEST_ARCHIVE, resolvePluginPath} from "./package-files"

const LARGEST_PACKAGE = 256 * 2 ** 20
const MOST_ENTRIES = 10_000

/** Unpacks a ZIP archive into a folder that exists. Nothing is written when it is larger than a package may be. */
export function unpackArchive(archive: Uint8Array, folder: string) {
  if (!archive.length) throw invalidPackage("Invalid plugin archive size: the file is empty")
  if (archive.length > LARGEST_ARCHIVE) throw codedError("PACKAGE_TOO_LARGE", "Invalid plugin archive size")
  let bytes = 0
  let count = 0
  const accept = ({size, originalSize}: {size: number; originalSize: number}) => {
    // An entry that isn't compressed takes what the archive holds, whatever it declares.
    bytes += Math.max(size, originalSize)
    if (bytes > LARGEST_PACKAGE || ++count > MOST_ENTRIES)
      throw codedError("PACKAGE_TOO_LARGE", "Archive exceeds limits")
    return true
  }
  const entries = Object.entries(unzip(archive, accept))
  const paths = entries.map(([name]) => resolvePluginPath(folder, name))
  for (const [index, [name, data]] of entries.entries()) {
    const path = paths[index]!
    if (name.endsWith("/")) mkdirSync(path, {recursive: true})
    else {
      mkdirSync(dirname(path), {recursive: true})
      writeFileSync(path, data)
    }
  }
}

/** The library's own errors say that the archive is damaged, or no archive at all. */
function unzip(archive: Uint8Array, filter: (entry: {size: number; originalSize: number}) => boolean) {
  try {
    return unzipSync(archive, {filter})
  } catch (error) {
    throw (error as {code?: unknown}).code === "PACKAGE_TOO_LARGE"
      ? error
      : invalidPackage(`Invalid plugin archive: ${(error as Error).message}`)
  }
}
