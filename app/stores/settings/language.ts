/*
 * Holds the interface language and passes it on to the translations.
 */
import {defineStore} from "pinia"
import {computed} from "vue"
import {type Locale, setCurrentLocale} from "../../i18n"
import {refOf, storedIn} from "../stored-values"
import {settings} from "./settings-table"

/** The interface language that the user chose, or that the system suggests. */
export const useLanguageStore = defineStore("language-setting", () => {
  const locale = refOf(settings["appearance.language"])

  function setLocale(value: unknown) {
    locale.value = settings["appearance.language"].check(value)
    // Comes after the check, so that the translations get a valid locale.
    setCurrentLocale(locale.value)
  }

  // Writing goes through `setLocale`, so a language read from the settings also reaches the
  // translations.
  const stored = computed<Locale>({get: () => locale.value, set: setLocale})
  return {locale, setLocale, ...storedIn(settings, {"appearance.language": stored})}
})
