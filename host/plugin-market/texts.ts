import {errorCode, errorMessage, inPlainWords} from "../../packages/core"
import type {Language} from "../../shell"

const english = {
  installPlugin: "Install a plugin",
  plugin: "Folivant plugin",
  failures: {
    NETWORK_FAILED: "The plugin market can't be reached, or has broken off. Please try again.",
    PACKAGE_INVALID: "This is no plugin package, or a damaged one.",
    PACKAGE_TOO_LARGE: "This plugin package is larger than plugins may be.",
    PACKAGE_INCOMPATIBLE: "This plugin needs another version of Folivant.",
  },
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    installPlugin: "安装插件",
    plugin: "Folivant 插件",
    failures: {
      NETWORK_FAILED: "无法连接插件市场，或连接已中断。请重试。",
      PACKAGE_INVALID: "这不是插件包，或插件包已损坏。",
      PACKAGE_TOO_LARGE: "此插件包超过了允许的大小。",
      PACKAGE_INCOMPATIBLE: "此插件需要其他版本的 Folivant。",
    },
  },
}

/** The failure with a sentence for people before its exact words. */
export function inWordsFor(language: Language, error: unknown): unknown {
  const code = errorCode(error)
  const systemError = `${code}: `
  const known: Record<string, string> = texts[language].failures
  const sentence = known[String(code)] ?? inPlainWords(systemError, language)
  return sentence === systemError
    ? error
    : Object.assign(new Error(`${sentence} (${errorMessage(error)})`), {code, cause: error})
}
