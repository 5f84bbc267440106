import {defineStore} from "pinia"
import {ref} from "vue"
import {detectLocale, isLocale, type Locale, setCurrentLocale} from "../../i18n"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

/** The interface language that the user chose, or that the system suggests. */
export const useLanguageStore = defineStore("language-setting", () => {
  const locale = ref<Locale>(detectLocale())

  function setLocale(value: unknown) {
    locale.value = isLocale(value) ? value : detectLocale()
    setCurrentLocale(locale.value)
  }

  async function saveState(file: JsonStateFile) {
    file.set("appearance.language", locale.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    setLocale(file.get<unknown>("appearance.language", undefined))
    return WorkspaceResult.SUCCESS
  }

  return {locale, setLocale, saveState, loadState, dump() {}}
})
