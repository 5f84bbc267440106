// The languages of fenced code: names, grammars, icons and colours.
export {codeHighlightStyles, codeTokenHighlightStyles} from "./highlight"
export {hasLanguageIcon, languageIcon, normalizeLanguageId} from "./icons"
export {
  diagramLanguages,
  fenceLanguageAlias,
  fenceLanguageNames,
  fenceLanguages,
  normalizeLanguageAlias,
} from "./languages"
