import {encode} from "./encoding"

const chunkLength = 1 << 13

/** Whether two texts share a character that takes two units. */
const splitsCharacter = (before: string, after: string) =>
  /[\uD800-\uDBFF]$/.test(before.slice(-1)) && /^[\uDC00-\uDFFF]/.test(after)

function split(text: string): string[] {
  if (text.length < 2 * chunkLength) return [text]
  const chunks: string[] = []
  for (let at = 0; at < text.length; ) {
    const end = at + chunkLength
    const isInCharacter = splitsCharacter(text.slice(end - 1, end), text.slice(end, end + 1))
    chunks.push(text.slice(at, (at = isInCharacter ? end + 1 : end)))
  }
  return chunks
}

/**
 * A text whose edits cost as little in a long document as in a short one: each makes a new text that shares
 * all but the touched chunks.
 */
export class ChunkedText {
  private bytes?: Buffer

  private constructor(
    private readonly chunks: readonly string[],
    readonly length: number,
    private text?: string,
  ) {}

  static of(text: string) {
    return new ChunkedText(split(text), text.length, text)
  }

  replace(from: number, to: number, insert: string): ChunkedText {
    const {chunks} = this
    let first = 0
    let start = 0
    while (start + chunks[first]!.length < from) start += chunks[first++]!.length
    let last = first
    let end = start + chunks[first]!.length
    while (end < to) end += chunks[++last]!.length
    const kept = chunks[first]!.slice(0, from - start)
    const rest = chunks[last]!.slice(chunks[last]!.length - (end - to))
    const changed = split(kept + insert + rest)
    return new ChunkedText(
      [...chunks.slice(0, first), ...changed, ...chunks.slice(last + 1)],
      this.length - (to - from) + insert.length,
    )
  }

  equals(other: ChunkedText): boolean {
    if (this.length !== other.length) return false
    const isAligned =
      this.chunks.length === other.chunks.length &&
      this.chunks.every((chunk, index) => chunk.length === other.chunks[index]!.length)
    return isAligned
      ? this.chunks.every((chunk, index) => chunk === other.chunks[index])
      : this.toString() === other.toString()
  }

  /** The text as UTF-8. */
  toBytes(): Buffer {
    this.bytes ??= this.encode()
    return this.bytes
  }

  private encode() {
    const {chunks} = this
    // Edits of single units may have brought two halves together.
    const isClean = chunks.every((chunk, index) => !splitsCharacter(chunk, chunks[index + 1] ?? ""))
    if (!isClean) return encode(this.toString())
    // Three bytes a unit are always enough; the system only provides those that are written.
    const bytes = Buffer.allocUnsafeSlow(this.length * 3)
    return bytes.subarray(
      0,
      chunks.reduce((end, chunk) => end + bytes.write(chunk, end), 0),
    )
  }

  toString() {
    this.text ??= this.chunks.join("")
    return this.text
  }
}
