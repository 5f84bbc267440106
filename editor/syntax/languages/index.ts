// The languages of fenced code: names, grammars, icons and colours.
export {codeTokenHighlightStyle} from "./highlight"
export {hasLanguageIcon, languageIcon, normalizeLanguageId} from "./icons"
export {indentationOf} from "./indentation"
export {
  fenceLanguageAlias,
  fenceLanguageNames,
  fenceLanguages,
  findFenceLanguage,
  normalizeLanguageAlias,
} from "./languages"
