import type {InterfaceLanguage} from "../../packages/core/channels/application"

/** A language that the interface speaks. */
export type Locale = InterfaceLanguage

export const isLocale = (value: unknown): value is Locale => value === "en" || value === "zh-CN"

/** The interface language for a language tag, such as "zh_TW" or "fr-FR". */
export const localeForLanguage = (tag?: string | null): Locale =>
  /^zh(?:$|[-_])/i.test(tag?.trim() ?? "") ? "zh-CN" : "en"

let systemLanguage: string | undefined

/** Takes the desktop's own language tag, which the page engine may not know. */
export function setSystemLanguage(tag: string) {
  systemLanguage = tag
}

/** The interface language that the system suggests. */
export const detectLocale = (): Locale => localeForLanguage(systemLanguage ?? globalThis.navigator?.language)
