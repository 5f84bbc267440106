import type {Text} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {TextRange} from "../../../syntax"

const longLine = 4096
const farthest = 8192
const extraLines = 2

/** What a view draws: the visible ranges, and the lines at which the selection begins and ends, wherever they are. */
export function drawnRanges({visibleRanges, viewport, state}: EditorView): TextRange[] {
  const {anchor, head} = state.selection.main
  const ends = [anchor, head].filter(position => position < viewport.from || position > viewport.to)
  return [...visibleRanges, ...ends.map(position => ({from: position, to: position}))].sort(
    (a, b) => a.from - b.from,
  )
}

/** Visible ranges widened to whole lines and up to two lines more on each side, short of very long ones. */
export function expandVisibleRanges(doc: Text, ranges: readonly TextRange[]): TextRange[] {
  const expanded: TextRange[] = []
  for (const range of ranges) {
    const first = doc.lineAt(range.from)
    const last = doc.lineAt(range.to)
    let from = first.length <= longLine ? first.from : range.from
    let to = last.length <= longLine ? last.to : range.to
    for (let number = first.number - 1; number >= Math.max(1, first.number - extraLines); number--) {
      const line = doc.line(number)
      if (line.length > longLine || line.from < range.from - farthest) break
      from = line.from
    }
    for (let number = last.number + 1; number <= Math.min(doc.lines, last.number + extraLines); number++) {
      const line = doc.line(number)
      if (line.length > longLine || line.to > range.to + farthest) break
      to = line.to
    }
    const previous = expanded.at(-1)
    if (previous && previous.to >= from) previous.to = Math.max(previous.to, to)
    else expanded.push({from, to})
  }
  return expanded
}
