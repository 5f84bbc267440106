import {assertChangeBatch, type ChangeBatch} from "./documents"

const chunkLength = 1 << 13

function split(text: string): string[] {
  if (text.length < 2 * chunkLength) return [text]
  const chunks: string[] = []
  for (let at = 0; at < text.length; at += chunkLength) chunks.push(text.slice(at, at + chunkLength))
  return chunks
}

/**
 * A text whose edits cost as little in a long document as in a short one: each makes a new text that shares
 * all but the touched chunks. By characters and not by lines, as a document may be one line of many megabytes.
 */
export class ChunkedText {
  private constructor(
    private readonly chunks: readonly string[],
    readonly length: number,
    private text?: string,
    readonly isLossy = false,
  ) {}

  /** @param isLossy the file holds bytes that are no text: writing this one there would lose them */
  static of(text: string, isLossy = false) {
    return new ChunkedText(split(text), text.length, text, isLossy)
  }

  /** The text after all batches. Throws when a change is malformed, out of order or out of range. */
  change(batches: ChangeBatch[]): ChunkedText {
    return batches.reduce<ChunkedText>((text, batch) => {
      assertChangeBatch(batch, text.length)
      // From the end, so that the offsets of earlier changes stay right.
      return batch.reduceRight((result, {from, to, insert}) => result.replace(from, to, insert), text)
    }, this)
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
    if (this === other) return true
    if (this.length !== other.length) return false
    const isAligned =
      this.chunks.length === other.chunks.length &&
      this.chunks.every((chunk, index) => chunk.length === other.chunks[index]!.length)
    return isAligned
      ? this.chunks.every((chunk, index) => chunk === other.chunks[index])
      : this.toString() === other.toString()
  }

  /** The text in parts, none of which ends within a character. */
  *wholeCharacters() {
    let half = ""
    for (const chunk of this.chunks) {
      const part = half + chunk
      half = /[\uD800-\uDBFF]$/.test(part.slice(-1)) ? part.slice(-1) : ""
      yield half ? part.slice(0, -1) : part
    }
    if (half) yield half
  }

  toString() {
    this.text ??= this.chunks.join("")
    return this.text
  }
}
