export {type CodeBodyDocument, type CodeContext, codeBodyDocument, codeContextAt} from "./code-context"
export {markdownHighlighting} from "./highlighting"
export {findInlineMath, type InlineMath, inlineContentRanges, type TextRange} from "./inline-content"
export {markdownLanguage} from "./language"
export {sourceHighlightStyle} from "./source-highlight"
export {
  blockWithHardBreakTail,
  isHardBreakTailLine,
  isHeading,
  listContinuationLine,
  listParagraphEnd,
  quotedListContinuationLine,
  type TextBlock,
  textBlockAt,
} from "./text-blocks"
