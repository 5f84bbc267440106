/*
 * Checks that codes are replaced in both languages, own sentences in Chinese only, and that a name
 * keeps any colon after the first.
 */
import {expect, it} from "vitest"
import {inPlainWords} from "./plain-words"

it.each([
  ["ENOSPC: no space left on device, write", "zh-CN", "磁盘已满。请腾出空间后重试。"],
  ["ENOSPC: no space left on device, write", "en", "The disk is full. Make room and try again."],
  ["Invalid file reference", "zh-CN", "文件引用无效"],
  ["Plugin not found: a: b", "zh-CN", "找不到插件：a: b"],
  ["Plugin not found: a: b", "en", "Plugin not found: a: b"],
  ["constructor: a", "zh-CN", "constructor: a"],
])("says %j in %s", (message, language, words) => expect(inPlainWords(message, language)).toBe(words))
