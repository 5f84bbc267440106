import type {Extension} from "@codemirror/state"
import {deletionGapField, emptyMarksField} from "../../syntax"
import {lengthenedField} from "../fences/extend"
import {editGate} from "../replace/gate"
import {caretClampFilter, outsideFormatsFilter} from "./caret"
import {
  codeIndentFilter,
  emptyFenceTypingFilter,
  fenceCloseOnLeaveFilter,
  fenceExtensionFilter,
  mathCloseFilter,
  typedFenceFilter,
} from "./fences"
import {frontMatterDashesFilter, frontMatterEndFilter, ruleBelowRuleFilter} from "./front-matter"
import {behindMarkerFilter, renumberFilter, tornItemFilter} from "./lists"
import {besideMarksFilter, leaveMarksFilter} from "./marks"
import {alertHeadFilter, beforeBlockFilter, behindBlockFilter, ownLineFilter} from "./paragraphs"
import {quoteSpacingFilter} from "./quote-spacing"
import {trimmedSpaceFilter} from "./trimmed-space"

/**
 * What follows a change or a move of the caret, in the same transaction and so in the same undo step.
 * The framework asks the last filter first.
 */
export const inputFilters: Extension = [
  lengthenedField,
  emptyMarksField,
  deletionGapField,
  // After all that change what is deleted.
  tornItemFilter,
  renumberFilter,
  quoteSpacingFilter,
  ownLineFilter,
  beforeBlockFilter,
  behindBlockFilter,
  alertHeadFilter,
  // After the clamping below: closing a fence makes a change of what was a plain move, and those aren't clamped.
  fenceCloseOnLeaveFilter,
  leaveMarksFilter,
  besideMarksFilter,
  behindMarkerFilter,
  // After the filter below: the line that it adds may be one that would close the block.
  fenceExtensionFilter,
  emptyFenceTypingFilter,
  // After the clamping to what shows.
  outsideFormatsFilter,
  caretClampFilter,
  mathCloseFilter,
  codeIndentFilter,
  typedFenceFilter,
  frontMatterEndFilter,
  ruleBelowRuleFilter,
  frontMatterDashesFilter,
  trimmedSpaceFilter,
  editGate,
]

/** The same in the cells of tables, which hold no blocks. */
export const cellFilters: Extension = [
  emptyMarksField,
  leaveMarksFilter,
  besideMarksFilter,
  outsideFormatsFilter,
  editGate,
]
