import {isUtf8} from "node:buffer"
import {type FileHandle, stat} from "node:fs/promises"
import {setTimeout as sleep} from "node:timers/promises"
import {ChunkedText} from "../../packages/core"
import {openToRead, readWhole} from "../read-file"

/**
 * Texts are written and compared piece by piece in buffers that serve again and again: fresh memory for a long
 * text costs more than reading its file.
 */
const pieceLength = 1 << 20
const spareBuffers: Buffer[] = []

async function withBuffer<Result>(use: (buffer: Buffer) => Promise<Result>) {
  const buffer = spareBuffers.pop() ?? Buffer.allocUnsafeSlow(pieceLength)
  try {
    return await use(buffer)
  } finally {
    spareBuffers.push(buffer)
  }
}

/** The text in UTF-8. Each piece is valid until the next one is asked for. */
function* encode(text: ChunkedText, buffer: Buffer) {
  let end = 0
  for (const chunk of text.wholeCharacters()) {
    if (end + chunk.length * 3 > buffer.length) {
      yield buffer.subarray(0, end)
      end = 0
    }
    end += buffer.write(chunk, end)
  }
  if (end) yield buffer.subarray(0, end)
}

export function writeText(file: FileHandle, text: ChunkedText) {
  return withBuffer(async buffer => {
    for (const piece of encode(text, buffer))
      for (let end = 0; end < piece.length; ) end += (await file.write(piece, end)).bytesWritten
  })
}

/** Whether the file holds exactly this text. */
export async function fileHolds(path: string, text: ChunkedText): Promise<boolean> {
  const file = await openToRead(path)
  const isNext = async (piece: Buffer, found: Buffer) => {
    for (let end = 0; end < piece.length; ) {
      const {bytesRead} = await file.read(found, 0, piece.length - end)
      if (!bytesRead || piece.compare(found, 0, bytesRead, end, end + bytesRead) !== 0) return false
      end += bytesRead
    }
    return true
  }
  try {
    return await withBuffer(buffer =>
      withBuffer(async found => {
        for (const piece of encode(text, buffer)) if (!(await isNext(piece, found))) return false
        return (await file.read(found, 0, 1)).bytesRead === 0
      }),
    )
  } finally {
    await file.close()
  }
}

/** What text hardly has, in a reading that is right. */
const controls = /(?![\s\x1b])\p{Cc}/gu
const countControls = (text: string) => text.match(controls)?.length ?? 0

/** A longer text, in bytes, has blanks or line ends. */
const LONGEST_WORD = 64

/**
 * Whether bytes that are valid UTF-8 are UTF-16 without a byte order mark: Latin and Russian, but also a few words of
 * Chinese. They have more than a stray control character then, which are gone when they are read as UTF-16.
 */
function isUtf16(bytes: Buffer) {
  const endsInOneByte = bytes.at(-1) === 0x0a && bytes.at(-2) !== 0
  if (bytes.length % 2 || endsInOneByte) return false
  const start = Buffer.from(bytes.subarray(0, 4096))
  // Blanks and line ends have a zero in UTF-16.
  if (start.length > LONGEST_WORD && !start.includes(0)) return false
  const found = countControls(start.toString())
  const inUtf16 = [start.toString("utf16le"), start.swap16().toString("utf16le")].map(countControls)
  return found > 4 * Math.min(...inUtf16) + start.length / 32
}

export const textOf = (bytes: Buffer) => ChunkedText.of(bytes.toString(), !isUtf8(bytes) || isUtf16(bytes))

/**
 * Reads a file as UTF-8.
 * @param known the likely text, which is answered itself when the file holds it
 */
export async function readText(path: string, known?: ChunkedText): Promise<ChunkedText> {
  return known && (await fileHolds(path, known)) ? known : textOf(await readWhole(path))
}

/** Milliseconds for which a file must have rested before its text counts. */
const REST = 50
/** Programs empty a file before they fill it, and may take their time. */
const REST_WHEN_EMPTY = 2000
/** Some files, such as logs, never rest. */
const LONGEST_WAIT = 3000

/** Reads a file that another program may be changing, once it has finished. Answers `known` when that is the text. */
export async function readFinishedText(path: string, known: ChunkedText): Promise<ChunkedText> {
  const read = () => readText(path, known)
  // A file that is replaced may be gone for a moment.
  const readAgain = () => sleep(REST).then(read)
  const start = performance.now()
  let version = ""
  let restsSince = start
  for (;;) {
    const text = await read().catch(readAgain)
    if (text === known) return text
    // Times of a drive in the network come from another clock: they only tell one version from the next.
    const {ino, size, mtimeNs} = await stat(path, {bigint: true})
    const now = performance.now()
    const found = `${ino}:${size}:${mtimeNs}`
    if (found !== version) restsSince = now
    version = found
    const missing = (text.length ? REST : REST_WHEN_EMPTY) - (now - restsSince)
    if (missing <= 0 || now - start > LONGEST_WAIT) return text
    await sleep(Math.min(missing, REST))
  }
}
