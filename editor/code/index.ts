export {normalizeLanguageId} from "../syntax/languages"
export {codeFileIcon} from "./file-icons"
export {
  type CodeFileLanguage,
  codeFileLanguage,
  codeFileLanguages,
  resolveCodeFileLanguage,
} from "./file-languages"
