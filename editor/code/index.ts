export {type ImageType, imageTypeForPath} from "../../packages/core"
export {normalizeLanguageId} from "../syntax/languages"
export {codeFileIcon} from "./file-icons"
export {
  type CodeFileLanguage,
  codeFileDescriptions,
  codeFileLanguage,
  codeFileLanguages,
  resolveCodeFileLanguage,
} from "./file-languages"
