import type {WidgetType} from "@codemirror/view"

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

  /** Number of entries that start before a position, or with `through` also those that start at it. */
  private count(position: number, through: boolean) {
    let low = 0
    let high = this.entries.length
    while (low < high) {
      const middle = (low + high) >> 1
      const {from} = this.entries[middle]!
      if (from < position || (through && from === position)) low = middle + 1
      else high = middle
    }
    return low
  }

  add(range: ReplacedRange) {
    this.entries.splice(this.count(range.from, false), 0, range)
  }

  covers(from: number, to: number) {
    const last = this.entries[this.count(from, true) - 1]
    return last !== undefined && last.to >= to
  }
}
