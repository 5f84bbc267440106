export {captureInsertion} from "./capture-insertion"
export {hasChosenCompletion, isCompleting} from "./choosing"
export {fileDrops, tailFiles} from "./clipboard/drops"
export {middleButtonPaste} from "./clipboard/middle-button"
export {pasteExtension} from "./clipboard/paste"
export {writeCode} from "./clipboard/slice"
export {ComposedText} from "./composed-text"
export {autoCloseFence} from "./fences/closing"
export {changeCodeLanguage} from "./fences/language"
export {codeBlockSource} from "./fences/source"
export {fixUndoSelection} from "./filters/caret"
export {createFormatCommand} from "./format"
export {codeShortcutGuard, formatShortcutKeymap, shiftedSignKeys} from "./format/keymap"
export {frontMatterAutoClose} from "./front-matter-closing"
export {type StyledProperty, setTextStyle} from "./inline-markup/text-style"
export {frameworkKeys, frameworkMoves} from "./keys/framework-keys"
export {indentCodeOrInsertTab} from "./keys/indenting"
export {parseAtCaret} from "./keys/parsed-text"
export {ruleEditing} from "./keys/rules"
export {sourceModeKeys} from "./keys/source-mode-keys"
export {linkClicks} from "./link-clicks"
export {bareQuotedContinuationLine} from "./lists/items"
export {tabStaysInText} from "./tab-key"
export {
  reshapeTable,
  runCellCommand,
  runTableAction,
  type TableAction,
  tableEditing,
  tableScope,
} from "./tables"
export {visualEditingExtension} from "./visual-editing"
