import {createI18n} from "vue-i18n"
import {failureWords} from "../../packages/core"
import {en} from "./en"
import {detectLocale, type Locale} from "./locale"
import {zhCN} from "./zh-CN"

export * from "./locale"

/** The dotted paths of all texts in a table, such as "ui.shortcuts.inline_bold". */
type TextKey<Table> = {
  [Key in keyof Table & string]: Table[Key] extends string ? Key : `${Key}.${TextKey<Table[Key]>}`
}[keyof Table & string]

type MessageKey = TextKey<typeof en>

/** All texts, by language. */
export const catalogues = {en, "zh-CN": zhCN} as const satisfies Record<Locale, unknown>

/** The window's message catalogue. Texts follow a change of its locale at once. */
export const i18n = createI18n({
  legacy: false,
  locale: detectLocale() as string,
  fallbackLocale: "en",
  messages: catalogues as Record<string, typeof en>,
  missingWarn: false,
  fallbackWarn: false,
})

/**
 * The text of a key in the current language, with its placeholders filled. Where it has two forms, parted by "|", the
 * second is for a count other than one.
 */
export const t = (key: MessageKey, values: Record<string, unknown> = {}): string =>
  i18n.global.t(key, values, {plural: Number(values.count ?? 1)})

/** What to show of anything that was thrown, or of its report or message. */
export const failureText = (failure: unknown) => failureWords(failure, i18n.global.locale.value)

/** How the language writes hours and minutes: "9:30 AM", "09:30". */
export const clockTime = (): Intl.DateTimeFormatOptions => ({
  hour: i18n.global.locale.value === "en" ? "numeric" : "2-digit",
  minute: "2-digit",
})

/** Changes the language of the window and of its page. */
export function setCurrentLocale(locale: Locale) {
  i18n.global.locale.value = locale
  if (globalThis.document) document.documentElement.lang = locale
}
