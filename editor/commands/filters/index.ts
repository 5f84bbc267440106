import type {Extension} from "@codemirror/state"
import {deletionGapField, emptyMarksField} from "../../syntax"
import {editGate} from "../replace/gate"
import {beforeBlockFilter} from "./before-block"
import {besideMarksFilter} from "./beside-marks"
import {caretClampFilter} from "./caret-clamp"
import {emptyFenceTypingFilter} from "./empty-fence"
import {fenceCloseOnLeaveFilter} from "./fence-close"
import {fenceExtensionFilter} from "./fence-extension"
import {frontMatterEndFilter} from "./front-matter-end"
import {leaveMarksFilter} from "./leave-marks"
import {mathCloseFilter} from "./math-close"
import {ownLineFilter} from "./own-line"
import {quoteSpacingFilter} from "./quote-spacing"
import {renumberFilter} from "./renumber"
import {tornItemFilter} from "./torn-item"

/**
 * What follows a change or a move of the caret, in the same transaction and so in the same undo step.
 * The framework asks the last filter first.
 */
export const inputFilters: Extension = [
  emptyMarksField,
  deletionGapField,
  // After all that change what is deleted.
  tornItemFilter,
  renumberFilter,
  quoteSpacingFilter,
  ownLineFilter,
  beforeBlockFilter,
  // After the clamping below: closing a fence makes a change of what was a plain move, and those aren't clamped.
  fenceCloseOnLeaveFilter,
  leaveMarksFilter,
  besideMarksFilter,
  // After the filter below: the line that it adds may be one that would close the block.
  fenceExtensionFilter,
  emptyFenceTypingFilter,
  caretClampFilter,
  mathCloseFilter,
  frontMatterEndFilter,
  editGate,
]
