/*
 * Checks that a failure can be worded in either language after being wrapped or serialised, and
 * what becomes of plain strings, system errors and undefined.
 */
import {expect, it} from "vitest"
import {errorFrom, failure, failureWords, reportOf} from "./failures"

it("tells failures in the reader's language, wherever they have come through", () => {
  const missing = failure("pluginNotFound", "a: b")
  const passedOn = new Error(missing.message, {cause: missing})
  // The JSON round trip leaves plain data only, so the words must be recoverable without the
  // original error object.
  const answered = errorFrom(JSON.parse(JSON.stringify(reportOf(passedOn))))
  for (const failed of [missing, passedOn, answered]) {
    expect(failureWords(failed, "zh-CN")).toBe("找不到插件：a: b")
    expect(failureWords(failed, "en")).toBe("Plugin not found: a: b")
  }
})

it.each([
  ["ENOSPC: no space left on device, write", "zh-CN", "磁盘已满。请腾出空间后重试。"],
  [new Error("ENOSPC: no space left on device, write"), "en", "The disk is full. Make room and try again."],
  ["ECONSTRUCTOR: a", "zh-CN", "ECONSTRUCTOR: a"],
  [undefined, "en", "undefined"],
])("says %s in %s", (failed, language, words) => expect(failureWords(failed, language)).toBe(words))
