import type {ChangeSpec, EditorState, Line, StateCommand} from "@codemirror/state"
import {isLocked, nodeAt, outward} from "../../syntax"
import {
  filledLines,
  gapsAroundHeading,
  isFootnoteLine,
  isRawLine,
  linesOf,
  marksAcross,
  nodesAround,
  textStart,
} from "./lines"

/** The line under a heading that underlines it, if the line belongs to such a heading. */
function underlineOf(state: EditorState, position: number): Line | undefined {
  for (const node of outward(nodeAt(state, position, 1)))
    if (node.name.startsWith("SetextHeading")) {
      const line = state.doc.lineAt(node.to)
      return line.from > position ? line : undefined
    }
}

/** Makes headings of the selected lines. The prefix is the heading's mark, or "" for a paragraph. */
export const setHeadingCommand =
  (prefix: string): StateCommand =>
  target => {
    if (isLocked(target.state)) return false
    const {state} = target
    const changes: ChangeSpec[] = []
    const gaps = new Map<number, string>()
    let removed = 0
    const {from: start, to: end} = state.selection.main
    const lines = filledLines(linesOf(state, start, end))
    for (const line of lines) {
      const isTask = nodesAround(state, line).some(node => node.name === "Task")
      const keepsKind = isTask || isFootnoteLine(state, line)
      if (line.number === removed || isRawLine(state, line) || (prefix && keepsKind)) continue
      const from = textStart(line)
      const mark = /^(?:#{1,6}[ \t]+)?/.exec(line.text.slice(from - line.from))![0]
      const {ends, begins} = prefix ? marksAcross(state, line) : {ends: [], begins: ""}
      if (!prefix) for (const [place, gap] of gapsAroundHeading(state, line)) gaps.set(place, gap)
      if (mark !== prefix) changes.push(...ends, {from, to: from + mark.length, insert: prefix + begins})
      const underline = underlineOf(state, from + mark.length)
      if (!underline) continue
      changes.push({from: underline.from - 1, to: underline.to})
      removed = underline.number
    }
    // What follows in the same paragraph is no longer part of it.
    const next = lines.at(-1)!.number + 1
    if (prefix && changes.length && next <= state.doc.lines) {
      const line = state.doc.line(next)
      const {ends, begins} = marksAcross(state, line)
      changes.push(...ends, {from: textStart(line), insert: begins})
    }
    const changeSet = state.changes([...[...gaps].map(([from, insert]) => ({from, insert})), ...changes])
    const {main} = state.selection
    // In front of the blanks before a line's text, the caret would come to stand before the mark.
    const caret = Math.max(main.head, textStart(state.doc.lineAt(main.head)))
    if (!changeSet.empty)
      target.dispatch(
        state.update({
          changes: changeSet,
          selection: main.empty ? {anchor: changeSet.mapPos(caret, 1)} : undefined,
          scrollIntoView: true,
          userEvent: "input.format",
        }),
      )
    return true
  }
