import {assertChangeBatch, type ChangeBatch} from "../../../packages/core"

/** Characters that a change copies. */
const CHUNK = 64 * 1024

/** A text that changes key by key: only whoever reads it whole pays for its length. */
export class ChunkedText {
  private readonly chunks: string[] = []
  private whole?: string
  length: number

  constructor(text: string) {
    this.whole = text
    this.length = text.length
  }

  toString(): string {
    this.whole ??= this.chunks.join("")
    return this.whole
  }

  /** Answers whether the text is another one. Changes that don't fit throw, and nothing is changed. */
  change(batches: ChangeBatch[]): boolean {
    let {length} = this
    for (const batch of batches) {
      assertChangeBatch(batch, length)
      for (const {from, to, insert} of batch) length += insert.length - (to - from)
    }
    let isChanged = false
    for (const batch of batches)
      for (const {from, to, insert} of batch.toReversed())
        if (this.replace(from, to, insert)) isChanged = true
    if (isChanged) this.whole = undefined
    return isChanged
  }

  private split() {
    const {chunks, whole} = this
    if (chunks.length || !whole) return
    for (let from = 0; from < whole.length; from += CHUNK) chunks.push(whole.slice(from, from + CHUNK))
  }

  private replace(from: number, to: number, insert: string): boolean {
    this.split()
    const {chunks} = this
    let first = 0
    let start = 0
    while (first < chunks.length - 1 && start + chunks[first]!.length < from) start += chunks[first++]!.length
    let end = first
    let text = chunks[first] ?? ""
    while (start + text.length < to) text += chunks[++end]
    if (text.slice(from - start, to - start) === insert) return false
    const changed = text.slice(0, from - start) + insert + text.slice(to - start)
    const parts: string[] = []
    for (let at = 0; at < changed.length; at += CHUNK * 2) parts.push(changed.slice(at, at + CHUNK * 2))
    chunks.splice(first, end - first + 1, ...parts)
    this.length += insert.length - (to - from)
    return true
  }
}
