import type {ChangeDesc} from "@codemirror/state"
import type {TextRange} from "../syntax"
import type {RawText} from "../syntax/raw-text"
import {MAX_CHARACTERS, resolveTextRange, type TextRangeRequest} from "./text-range"

const MAX_CAPTURES = 100

export interface TableCell {
  row: number
  column: number
}

/** A stretch of the text that somebody outside remembers by an id. */
export interface Capture extends TextRange {
  /** What it was taken from. A text range can be replaced even when it is empty. */
  kind: "selection" | "range" | "table"
  cells?: readonly TableCell[]
}

/** Captures belong to the text that they were taken from; only carets live on when it changes. */
export class Captures {
  private readonly captures = new Map<string, Capture>()

  /** The same selection keeps its id. */
  add(capture: Capture): string {
    const known = [...this.captures].find(
      ([, {from, to, kind}]) => kind === "selection" && from === capture.from && to === capture.to,
    )
    if (known && capture.kind === "selection") return known[0]
    if (this.captures.size >= MAX_CAPTURES) this.captures.clear()
    const id = crypto.randomUUID()
    this.captures.set(id, capture)
    return id
  }

  /** The text between two places, which keeps them under an id. */
  readTextRange(text: RawText, revision: number, request: TextRangeRequest) {
    const {from, to} = resolveTextRange(text.doc, revision, request)
    const raw = text.slice(from, to)
    if (raw.length > MAX_CHARACTERS) throw new Error("Range exceeds 30000 raw characters")
    return {
      rangeId: this.add({from, to, kind: "range"}),
      start: {...request.start},
      end: {...request.end},
      text: raw,
      empty: from === to,
    }
  }

  get = (id: string) => this.captures.get(id)

  follow(changes: ChangeDesc) {
    for (const [id, {from, to, kind}] of this.captures) {
      if (from !== to || kind !== "selection") {
        this.captures.delete(id)
        continue
      }
      const at = changes.mapPos(from, 1)
      this.captures.set(id, {from: at, to: at, kind})
    }
  }

  clear = () => this.captures.clear()
}
