export {compareTexts} from "./compare-texts"
export {textDifference} from "./difference"
export {lineChanges} from "./line-changes"
export {rawChanges} from "./raw-changes"
export {applyRawEdits} from "./raw-edits"
export {RawText} from "./raw-text"
export {
  isSynchronization,
  lineSeparatorHistory,
  rawTextField,
  replaceRawText,
  setLineSeparators,
} from "./raw-text-field"
export {type SynchronizationUndo, synchronization} from "./synchronize"
