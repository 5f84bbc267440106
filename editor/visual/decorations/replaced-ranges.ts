import type {WidgetType} from "@codemirror/view"
import {countLeading} from "../../../packages/core"

export interface ReplacedRange {
  from: number
  to: number
  widget?: WidgetType
  /** The position that the range belongs to, where that isn't its start. */
  anchor?: number
}

/** The ranges that no longer show as text, sorted by their start. */
export class ReplacedRanges {
  private readonly entries: ReplacedRange[] = []

  add(range: ReplacedRange) {
    const index = countLeading(this.entries, ({from}) => from < range.from)
    this.entries.splice(index, 0, range)
  }

  private lastUpTo(position: number): ReplacedRange | undefined {
    return this.entries[countLeading(this.entries, entry => entry.from <= position) - 1]
  }

  covers(from: number, to: number) {
    const last = this.lastUpTo(from)
    return last !== undefined && last.to >= to
  }

  /** The end of the range that begins between two positions and reaches the second one. */
  endBehind(from: number, to: number) {
    const last = this.lastUpTo(to)
    return last && last.from >= from && last.to >= to ? last.to : undefined
  }
}
