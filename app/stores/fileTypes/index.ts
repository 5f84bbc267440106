import {imageTypeForPath, resolveCodeFileLanguage} from "../../../editor/code"

export {
  type CodeFileLanguage,
  codeFileIcon,
  imageTypeForPath,
  normalizeLanguageId,
  resolveCodeFileLanguage,
} from "../../../editor/code"
export * from "./image-badges"

const isMarkdownFile = (path: string) => /\.(?:md|markdown|mdown)$/i.test(path)

/** Whether a file holds text whose words can be counted. */
export const isTextLikeFile = (path: string) =>
  !imageTypeForPath(path) && (isMarkdownFile(path) || resolveCodeFileLanguage(path) !== undefined)
