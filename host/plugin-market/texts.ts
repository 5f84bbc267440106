/*
 * Holds what the market says to people, and turns errors into such words. Code throws by key with
 * `failure`, or with an error code; `inWordsFor` picks the language only when the error is about
 * to reach a window.
 */
import {errorCode, failureWords, toError} from "../../packages/core"
import type {Language} from "../../shell"
import {failuresFrom, messageIn} from "../localized-error"

/**
 * Its type is the pattern for the other languages: a missing key there, or a text in the place of
 * a function, doesn't compile.
 */
const english = {
  installPlugin: "Install a plugin",
  plugin: "Folivant plugin",

  downloading: (id: string) => `Plugin download already running: ${id}`,
  installing: (id: string) => `Plugin installation already running: ${id}`,
  sourceChanges: "Plugin source is being changed",

  // By the codes of errors
  NETWORK_FAILED: "The plugin market can't be reached, or has broken off. Please try again.",
  PACKAGE_INVALID: "This is no plugin package, or a damaged one.",
  PACKAGE_IN_FOLDER: "This archive holds a folder with the plugin in it. Pack the files, not their folder.",
  PACKAGE_TOO_LARGE: "This plugin package is larger than plugins may be.",
  PACKAGE_INCOMPATIBLE: "This plugin needs another version of Folivant.",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    installPlugin: "安装插件",
    plugin: "Folivant 插件",

    downloading: id => `插件正在下载：${id}`,
    installing: id => `插件正在安装：${id}`,
    sourceChanges: "正在切换插件来源",

    NETWORK_FAILED: "无法连接插件市场，或连接已中断。请重试。",
    PACKAGE_INVALID: "这不是插件包，或插件包已损坏。",
    PACKAGE_IN_FOLDER: "此压缩包中的插件位于一个文件夹内。请直接压缩其中的文件，而不是文件夹。",
    PACKAGE_TOO_LARGE: "此插件包超过了允许的大小。",
    PACKAGE_INCOMPATIBLE: "此插件需要其他版本的 Folivant。",
  },
}

export const failure = failuresFrom(texts)

/** The failure in the reader's language, with a sentence for people before the exact words of the technical ones. */
export function inWordsFor(language: Language, error: unknown): Error {
  const message = messageIn(language, toError(error))
  const code = errorCode(error)
  // Serves as input and as mark: when `failureWords` gives it back unchanged, there is no sentence
  // for this code and the message stands alone. With PACKAGE_INVALID the result is "This is no
  // plugin package, or a damaged one. (Package identity mismatch)".
  const systemError = `${code}: `
  const known = (texts[language] as Record<string, unknown>)[String(code)]
  const sentence = known ?? failureWords(systemError, language)
  const words = sentence === systemError ? message : `${sentence} (${message})`
  // The new error keeps the code, by which windows tell failures apart, and the first error as its
  // cause.
  return Object.assign(new Error(words), {code, cause: error})
}
