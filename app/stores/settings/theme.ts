import {defineStore} from "pinia"
import {computed, ref} from "vue"
import type {JsonStateFile} from "../../services/state-files"
import {applyThemeVariables} from "../../themes/apply-theme"
import {
  BUILTIN_THEMES,
  DEFAULT_THEME,
  findBuiltinTheme,
  stripThemePrefix,
  type ThemeDescriptor,
} from "../../themes/builtin-themes"
import {lastLook} from "../../themes/last-look"
import {WorkspaceResult} from "../workspace-result"
import {settings} from "./settings-table"

/** Why the chosen theme is not in effect. */
interface ThemeIssue {
  themeId: string
  name: string
  kind: "incompatible" | "unavailable" | "load-error"
  detail?: string
}

export const resolveTheme = (id: string): ThemeDescriptor => findBuiltinTheme(id) ?? DEFAULT_THEME

/** The user's theme. A choice that cannot be shown is kept, and the default theme is shown meanwhile. */
export const useThemeStore = defineStore("theme-setting", () => {
  const preferredTheme = ref(lastLook().theme ?? DEFAULT_THEME.id)
  const curTheme = ref(preferredTheme.value)
  const compatibilityIssue = ref<ThemeIssue | null>(null)
  const previewedId = ref<string | null>(null)

  const currentTheme = computed(() => resolveTheme(curTheme.value))
  const displayTheme = computed(() =>
    previewedId.value === null ? currentTheme.value : resolveTheme(previewedId.value),
  )
  const editorTheme = computed(() => currentTheme.value.editorTheme)
  const isDark = computed(() => displayTheme.value.mode === "dark")

  /** Brings the displayed theme in line with the choice. */
  async function reconcileTheme() {
    const id = preferredTheme.value
    const theme = findBuiltinTheme(id)
    curTheme.value = (theme ?? DEFAULT_THEME).id
    compatibilityIssue.value = theme ? null : {themeId: id, name: id, kind: "unavailable"}
    applyThemeVariables(displayTheme.value)
  }

  async function setTheme(id: string) {
    const stripped = stripThemePrefix(id)
    preferredTheme.value = BUILTIN_THEMES.find(theme => theme.id === stripped)?.id ?? stripped
    await reconcileTheme()
  }

  /** Shows a built-in theme without choosing it; null ends that. */
  function setPreviewTheme(id: string | null) {
    previewedId.value = id
    applyThemeVariables(displayTheme.value)
  }

  async function saveState(file: JsonStateFile) {
    file.set("appearance.theme", preferredTheme.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    await setTheme(settings["appearance.theme"].check(file.get("appearance.theme")))
    return WorkspaceResult.SUCCESS
  }

  return {
    preferredTheme,
    curTheme,
    compatibilityIssue,
    currentTheme,
    displayTheme,
    editorTheme,
    isDark,
    setTheme,
    setPreviewTheme,
    reconcileTheme,
    saveState,
    loadState,
    dump() {},
  }
})
