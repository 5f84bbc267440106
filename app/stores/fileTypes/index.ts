import {resolveCodeFileLanguage} from "../../../editor/code"
import {imageTypeForPath, isCountedMarkdown} from "../../../packages/core"

export {
  type CodeFileLanguage,
  codeFileIcon,
  normalizeLanguageId,
  resolveCodeFileLanguage,
} from "../../../editor/code"
export * from "./image-badges"

/** Whether a file holds text whose words can be counted. */
export const isTextLikeFile = (path: string) =>
  !imageTypeForPath(path) && (isCountedMarkdown(path) || resolveCodeFileLanguage(path) !== undefined)
