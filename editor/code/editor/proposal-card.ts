import type {EditorState} from "@codemirror/state"
import type {ReviewOperation} from "../../agent/proposals"
import type {CardContent} from "../../visual/proposals"

const lastBreak = /(?:\r\n?|\n)$/
const isWholeLines = (text: string) => !text || (lastBreak.test(text) && Boolean(text.trim()))

/**
 * An edit between the lines of a source file. Its card stands below the last line that it changes, and shows whole
 * lines without the break behind them.
 */
export function codeCard(_: EditorState, {from, to, before, insert}: ReviewOperation): CardContent {
  const areLines = isWholeLines(before) && isWholeLines(insert)
  const shown = (text: string) => (areLines ? text.replace(lastBreak, "") : text)
  return {before: shown(before), after: shown(insert), at: Math.max(from, to - 1), isBelow: true}
}
