// The languages of fenced code: names, grammars, icons and colours.
export {codeTokenHighlightStyle} from "./highlight"
export {hasLanguageIcon, languageIcon, normalizeLanguageId} from "./icons"
export {fenceLanguageAlias, fenceLanguageNames, fenceLanguages, normalizeLanguageAlias} from "./languages"
