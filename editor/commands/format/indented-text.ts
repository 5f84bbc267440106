import type {EditorState, StateCommand} from "@codemirror/state"
import {isLocked, textBlockAt} from "../../syntax"
import {continuationPrefix} from "../lists/items"
import {runAfter} from "../replace/selection"
import {filledLines, isRawLine, linesOf, textStart} from "./lines"

/** With so many blanks before it, a sign begins no block. */
const deepIndent = /^(?: {0,3}\t| {4})/

/** The blanks before the text of a block's lines that all of them have, if those are too many. */
function deepIndentsIn(state: EditorState) {
  const {main} = state.selection
  const line = state.doc.lineAt(main.from)
  const {from, to} = main.empty ? textBlockAt(state, Math.max(main.from, textStart(line))) : main
  const blocks = new Map<number, {from: number; blanks: string}[]>()
  for (const line of filledLines(linesOf(state, from, to))) {
    if (isRawLine(state, line)) continue
    const start = textStart(line)
    const own = Math.min(start, line.from + continuationPrefix(state, start).length)
    const block = textBlockAt(state, start).from
    blocks.set(block, [...(blocks.get(block) ?? []), {from: own, blanks: state.sliceDoc(own, start)}])
  }
  return [...blocks.values()].flatMap(lines => {
    const [shortest] = lines.map(({blanks}) => blanks).sort((a, b) => a.length - b.length)
    const isDeep = deepIndent.test(shortest!) && lines.every(({blanks}) => blanks.startsWith(shortest!))
    return isDeep ? lines.map(({from}) => ({from, to: from + shortest!.length})) : []
  })
}

/** Lets a command that makes blocks act on text without the blanks that would keep its marks from being any. */
export const withoutDeepIndent =
  (command: StateCommand): StateCommand =>
  target => {
    const {state} = target
    const changes = isLocked(state) ? [] : deepIndentsIn(state)
    return changes.length
      ? runAfter(state.update({changes, filter: false}), command)(target)
      : command(target)
  }
