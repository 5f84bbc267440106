/*
 * Checks which language a system tag leads to, how placeholders are filled, and that both tables
 * agree. The tests share one i18n instance, so its locale is reset after each.
 */
import {afterEach, expect, it} from "vitest"
import {i18n, localeForLanguage, setCurrentLocale, t} from "."
import {en} from "./en"
import {zhCN} from "./zh-CN"

afterEach(() => setCurrentLocale("en"))

it.each([
  ["zh", "zh-CN"],
  ["ZH", "zh-CN"],
  [" zh_TW ", "zh-CN"],
  ["zh-Hant-TW", "zh-CN"],
  ["zhx", "en"],
  ["en-GB", "en"],
  [undefined, "en"],
])("speaks to a system in %s in %s", (tag, locale) => expect(localeForLanguage(tag)).toBe(locale))

it("fills placeholders in both languages, and falls back to the key", () => {
  expect(t("ui.search_searching", {count: 3})).toBe("Searching · 3 results")
  setCurrentLocale("zh-CN")
  expect(t("ui.search_searching", {count: 3})).toBe("正在搜索 · 3 个结果")
  // Asked of vue-i18n directly, since the type of t refuses a key that isn't in the English table.
  expect(i18n.global.t("ui.nothing_of_the_kind")).toBe("ui.nothing_of_the_kind")
})

it("fills the same placeholders in both languages", () => {
  const placeholders = (table: object): unknown =>
    Object.fromEntries(
      Object.entries(table).map(([key, text]) => [
        key,
        // A text may have one form for one thing and one for several.
        typeof text === "string" ? new Set(text.match(/\{\w+\}/g)?.toSorted()) : placeholders(text),
      ]),
    )
  // Sets ignore order and repeats, so a translation may move {name} within its sentence.
  expect(placeholders(zhCN)).toEqual(placeholders(en))
})
