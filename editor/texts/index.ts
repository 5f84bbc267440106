import {failureWords} from "../../packages/core"
import {en} from "./en"
import {zh} from "./zh"

export type EditorTexts = typeof zh

/** What the editor says in a language. Only "en" gives English texts. */
export const editorTexts = (locale: string | undefined): EditorTexts => (locale === "en" ? en : zh)

/** What has failed, in the same language. */
export const failureText = (failure: unknown, locale: string | undefined) =>
  failureWords(failure, locale === "en" ? "en" : "zh-CN")
