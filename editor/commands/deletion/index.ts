import type {StateCommand} from "@codemirror/state"
import type {CommandTarget} from "../target"
import {codeBodyBackspace, codeBodyDelete, keepBlockEnds} from "./code-blocks"
import {joinBlocksCommand} from "./join-blocks"
import {deleteEmptiedLine, joinAnyLines, joinLines} from "./lines"
import {countListBelow} from "./list-below"
import {deleteListIndentSpace, deleteListMarkerBackward, outdentItemBackward} from "./lists"
import {deleteEmptyMarks, deleteTextMark, fromWithinMarks} from "./marks"
import {
  deleteAtQuoteBoundary,
  deleteLineBelowAlertHead,
  exitEmptyQuoteLine,
  isAfterQuoteMarker,
} from "./quotes"

/** A rule, and whether it also holds in a block that the visual mode shows as source. */
type DeletionRule = [rule: StateCommand, inSource?: "inSource"]

/** What Backspace tries in the visual mode; the first rule that handles the key wins. */
const backspaceRules: DeletionRule[] = [
  [deleteEmptyMarks(-1), "inSource"],
  // Before an emptied line goes to the one above.
  [deleteLineBelowAlertHead],
  [deleteEmptiedLine(-1)],
  [keepBlockEnds(-1), "inSource"],
  [deleteTextMark, "inSource"],
  // Before all that take blanks for part of a marker or a line break.
  [deleteListIndentSpace],
  // Before the joining of blocks, which would keep the blanks of the break.
  [joinLines(-1)],
  // Before a quote is left: between blocks of a quote an empty line goes, not its marker.
  [deleteAtQuoteBoundary(-1)],
  [exitEmptyQuoteLine],
  [codeBodyBackspace, "inSource"],
  // Before the joining of blocks: an empty item becomes a line of the one above, and gaps between lists shrink.
  [deleteListMarkerBackward, "inSource"],
  [joinBlocksCommand(-1), "inSource"],
  // What is left when nothing above could take the text.
  [outdentItemBackward, "inSource"],
  [isAfterQuoteMarker, "inSource"],
  [joinAnyLines(-1)],
]

const deleteRules: DeletionRule[] = [
  [deleteEmptyMarks(1), "inSource"],
  [deleteEmptiedLine(1)],
  [keepBlockEnds(1), "inSource"],
  [codeBodyDelete, "inSource"],
  [joinLines(1)],
  [deleteAtQuoteBoundary(1)],
  // After all that take less: it takes everything between two blocks.
  [joinBlocksCommand(1), "inSource"],
  [joinAnyLines(1)],
]

/** Backspace (direction -1) or Delete in the visual mode, `showsSource` while a block shows as source. */
export function deleteStructure(target: CommandTarget, direction: -1 | 1, showsSource: boolean): boolean {
  const rules = direction < 0 ? backspaceRules : deleteRules
  const tryRules = (on: CommandTarget) =>
    rules.some(([rule, inSource]) => (inSource || !showsSource) && rule(on))
  const counting: CommandTarget = {
    get state() {
      return target.state
    },
    dispatch: transaction => target.dispatch(countListBelow(transaction)),
  }
  return tryRules(counting) || (!showsSource && fromWithinMarks(direction, tryRules)(counting))
}
