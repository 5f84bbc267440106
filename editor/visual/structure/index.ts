export {type BlankRun, blankRunAt} from "./blank-runs"
export {bareListMarkerLine, listGapBetween, listSegmentAt, type TextRange} from "./lists"
export {contentEnd, headingLevel, isHeading, isList, isRawBlock, lineNumberAt} from "./nodes"
export {containerContentEnd, quoteGapAt} from "./quote-gaps"
