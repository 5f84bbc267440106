import {type Ref, watch} from "vue"
import {showMessage} from "../../elements/feedback"
import {t} from "../../i18n"
import {createPreferencesModel, useLanguageStore} from "../../stores"
import {editorRepo} from "../../views"
import {findHotkeyConflicts} from "./hotkeys"

/** Milliseconds without a change after which the preferences are saved. */
const PAUSE = 400

/** The preferences as their dialog edits them: what is changed acts and is stored soon after, also when it closes. */
export function usePreferences(isOpen: Ref<boolean>) {
  const language = useLanguageStore()
  const {model, hasChanges, open, save} = createPreferencesModel({
    hasConflict(keyOf) {
      const hasConflict = findHotkeyConflicts(keyOf).size > 0
      if (hasConflict) showMessage("error", t("ui.duplicate_shortcuts_were_not_applied"))
      return hasConflict
    },
    apply: () => editorRepo.applyEditorPreferences(),
  })
  let timer: ReturnType<typeof setTimeout> | undefined

  watch(isOpen, shown => shown && open(), {immediate: true})
  watch(
    () => model.language,
    locale => locale !== language.locale && language.setLocale(locale),
  )
  watch(model, () => {
    clearTimeout(timer)
    if (!hasChanges()) return
    timer = setTimeout(() => {
      // The user has been told by whatever refused it.
      save().catch(error => console.error("Preferences not applied", error))
    }, PAUSE)
  })

  return model
}
