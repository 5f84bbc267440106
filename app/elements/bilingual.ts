import {i18n} from "../i18n"

/** For the few texts that a screen carries itself: the one of the interface's language. Follows its changes. */
export function bilingual(english: string, chinese: string): string {
  return i18n.global.locale.value === "en" ? english : chinese
}
