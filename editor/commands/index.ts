export {lineContentStart} from "../syntax"
export {type ClipboardHtmlResult, clipboardHtmlToMarkdown} from "./clipboard/convert"
export {copyMarkdownSource, writeMarkdownClipboard} from "./clipboard/copy"
export {extractHtmlFragment} from "./clipboard/fragment"
export {
  clipboardImageFile,
  prepareClipboardImages,
  requirePersistentImageSource,
  TRANSIENT_IMAGE_SOURCE,
} from "./clipboard/images"
export {pasteMarkdownText} from "./clipboard/insert"
export {pasteExtension} from "./clipboard/paste"
export {autoCloseFence} from "./fences/closing"
export {changeCodeLanguage} from "./fences/language"
export {codeBlockEnter, runInCodeBlock} from "./fences/run-in-code"
export {codeBlockSource} from "./fences/source"
export {fixUndoSelection} from "./filters/undo-selection"
export {createFormatCommand} from "./format"
export {codeShortcutGuard, formatShortcutKeymap} from "./format/keymap"
export {blockTemplates} from "./format/templates"
export {toggleInlineMarkup} from "./inline-markup/toggle"
export {continuationLineBlock} from "./lists/items"
export {listEditingKeymap} from "./lists/keymap"
export {visualEditingExtension} from "./visual-editing"
