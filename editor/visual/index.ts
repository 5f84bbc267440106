export {createToolBar} from "./blocks/tool-bar"
export {CODE_TOOL_ICONS} from "./blocks/tool-icons"
export {currentBlockHighlight, currentBlockRange} from "./current-block"
export {followTheme} from "./diagrams/drawing"
export {drawnBlockBeside} from "./drawn-block"
export {keepFocusInView, scrollFocusIntoView, visualModeExtension} from "./extension"
export {foldAt} from "./folding"
export {foundPlace} from "./found-place"
export {blockHandles, isMadeOfMarkdown} from "./handles"
export {isMacPlatform, KEY_NAME_ALIASES, PHYSICAL_KEY_CHARACTERS} from "./keys"
export {headingSpaceScale, listIndentValue, paragraphSpaceBefore} from "./layout"
export {MountedBlockWidget} from "./live-blocks/mounted-block"
export {holdInPlace, holdLine} from "./live-blocks/scroll-anchor"
export {
  enterPictureBeside,
  leaveBlockWidget,
  navigateAcrossBlocks,
  textEndBeforeBlock,
} from "./navigation/across-blocks"
export {goalColumnOf, selectAndFocus} from "./navigation/caret"
export {caretRect} from "./navigation/caret-rect"
export {caretTargetIn} from "./navigation/caret-target"
export {enterBlockWidget} from "./navigation/enter-widget"
export {keptLineStep} from "./navigation/kept-line"
export {isTurnedByCapsLock, runKey} from "./navigation/run-key"
export {topBlockAt} from "./navigation/top-block"
export {bindBlockWidgetKeys, writesText} from "./navigation/widget-keys"
export {quickDrag} from "./pointer/quick-drag"
export {wordPress} from "./pointer/snapped-press"
export {dropPosition} from "./pointer/snapping"
export {searchMatchField, showQzEditorSearchMatch} from "./search-match"
export type {CaretStep} from "./tables/cell-input"
export {caretHolder, HtmlInput} from "./tables/html-input"
export {cellExtension, MarkdownInput, markCellBreak} from "./tables/markdown-input"
export {focusedTable, type TableView, tableExtension} from "./tables/table-view"
export {
  clearDropCursor,
  focusVirtualTail,
  type TailFiles,
  type TailHit,
  tailHitTest,
  virtualTail,
} from "./tail"
export {
  setVisualLineMoveOrigin,
  visualLineMoveOrigin,
  visualLineMoveOriginTracking,
} from "./visual-line-origin"
