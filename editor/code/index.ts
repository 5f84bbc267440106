export {type ImageType, imageTypeForPath} from "../../packages/core"
export {
  type CodeFileLanguage,
  codeFileDescriptions,
  codeFileLanguage,
  codeFileLanguages,
  resolveCodeFileLanguage,
} from "./file-languages"
export {codeHighlightStyles, codeTokenHighlightStyles} from "./highlight"
export {codeFileIcon, hasLanguageIcon, languageIcon, normalizeLanguageId} from "./icons"
export {fenceLanguageAlias, fenceLanguageNames, fenceLanguages, normalizeLanguageAlias} from "./languages"
