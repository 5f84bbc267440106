import {promisify} from "node:util"
import {crc32, deflateRaw} from "node:zlib"
import type {ZipInputFile} from "fflate"
import {failure} from "../../packages/core"
import type {ExportAttachment} from "../../packages/core/channels/export"
import {readWhole} from "../read-file"

const compress = promisify<Buffer, {level: number}, Buffer>(deflateRaw)

/** A name that unpacks below the folder that the user chooses, on every system. */
function assertEntryPath(path: string) {
  const isSafe = !/^[a-z]:|[\\\0]/i.test(path) && path.split("/").every(part => !/^\.{0,2}$/.test(part))
  if (!isSafe) throw failure("nameInArchive", path)
}

/**
 * Packs a note with its attachments. Nothing replaces anything else: a name that is given to two files throws.
 * @param noteName the note's own name in the archive
 */
export async function createMarkdownZip(
  noteName: string,
  markdown: string,
  attachments: ExportAttachment[],
): Promise<Uint8Array> {
  const sources = new Map<string, string | undefined>([[noteName, undefined]])
  for (const {entryPath, sourcePath} of attachments) {
    assertEntryPath(entryPath)
    if (sources.has(entryPath) && sources.get(entryPath) !== sourcePath)
      throw failure("twiceInArchive", entryPath)
    sources.set(entryPath, sourcePath)
  }

  const {Zip} = await import("fflate")
  const chunks: Uint8Array[] = []
  const archive = new Zip((error, chunk) => {
    if (error) throw error
    chunks.push(chunk)
  })
  for (const [filename, sourcePath] of sources) {
    const bytes = sourcePath === undefined ? Buffer.from(markdown) : await readWhole(sourcePath)
    const entry: ZipInputFile = {
      filename,
      compression: 8,
      size: bytes.length,
      crc: crc32(bytes),
      // As made on Unix: names of the older kind are taken for another encoding by some tools.
      os: 3,
      attrs: (0o100644 << 16) >>> 0,
    }
    archive.add(entry)
    entry.ondata!(null, new Uint8Array(await compress(bytes, {level: 6})), true)
  }
  archive.end()
  return Buffer.concat(chunks)
}
