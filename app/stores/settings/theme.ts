import {defineStore} from "pinia"
import {computed, ref, watch} from "vue"
import {failureText, t} from "../../i18n"
import type {JsonStateFile} from "../../services/state-files"
import {
  applyThemeStylesheet,
  applyThemeVariables,
  cancelThemeStylesheet,
  DEFAULT_THEME,
  findBuiltinTheme,
  findTheme,
  groundColor,
  isBuiltinTheme,
  lastLook,
  listStoreThemes,
  removeThemeStylesheet,
  resolveTheme,
  stripThemePrefix,
  syncMarketplaceThemes,
  themeStylesheetDescriptor,
  themeStylesheetUrl,
} from "../../themes"
import type {AvailablePlugin} from "../plugin-market/available-plugins"
import {usePluginMarketStore} from "../plugin-market/plugin-market"
import {WorkspaceResult} from "../workspace-result"
import {settings} from "./settings-table"

/** Why the chosen theme is not in effect. */
interface ThemeIssue {
  themeId: string
  name: string
  kind: "incompatible" | "unavailable" | "load-error"
  /** What the theme's plugin asks for, where it is incompatible. */
  plugin?: AvailablePlugin
  /** The message of a load error. */
  detail?: string
}

/** The user's theme. A choice that can't be shown is kept, and the default theme is shown meanwhile. */
export const useThemeStore = defineStore("theme-setting", () => {
  const market = usePluginMarketStore()
  const last = lastLook()
  const preferredTheme = ref(last.theme ?? DEFAULT_THEME.id)
  const curTheme = ref(preferredTheme.value)
  /** The address of its stylesheet, where it is a plugin's. */
  const stylesheet = ref(last.stylesheet)
  const compatibilityIssue = ref<ThemeIssue | null>(null)
  const previewedId = ref<string | null>(null)
  /** Raised by each reconciliation: only the newest one changes anything. */
  let generation = 0
  /** What was applied last: the theme and the version of its stylesheet. */
  let appliedKey = ""

  const currentTheme = computed(() => resolveTheme(curTheme.value))
  const displayTheme = computed(() =>
    previewedId.value === null ? currentTheme.value : resolveTheme(previewedId.value),
  )
  const editorTheme = computed(() => currentTheme.value.editorTheme)
  const isDark = computed(() => displayTheme.value.mode === "dark")

  watch(
    () => market.isLoaded && market.themePlugins.map(({manifest}) => manifest),
    manifests => manifests && syncMarketplaceThemes(manifests),
    {immediate: true, flush: "sync"},
  )

  /** The plugin that provides a theme. */
  const pluginOf = (themeId: string) =>
    market.themePlugins.find(
      ({id, manifest}) => id === themeId || id === `theme-${themeId}` || manifest.theme?.id === themeId,
    )

  /** Why a plugin's theme can't be used. */
  function obstacle(themeId: string, plugin: AvailablePlugin | undefined): ThemeIssue | undefined {
    const issue = {themeId, name: plugin?.name ?? themeId}
    if (plugin && !plugin.compatible) return {...issue, kind: "incompatible", plugin}
    const isOff = !plugin?.installed || !plugin.enabled || market.isLeftOut(plugin.id)
    if (isOff || findTheme(themeId)?.id !== themeId) return {...issue, kind: "unavailable"}
    return undefined
  }

  /** Brings the displayed theme in line with the choice. */
  async function reconcileTheme() {
    const own = ++generation
    const themeId = preferredTheme.value
    const isBuiltin = isBuiltinTheme(themeId)
    // Until the plugins are read, the window looks as the last one did.
    if (!isBuiltin && !market.isLoaded) {
      applyThemeVariables(displayTheme.value)
      return
    }
    const plugin = isBuiltin ? undefined : pluginOf(themeId)
    let issue = isBuiltin ? undefined : obstacle(themeId, plugin)
    const {build, theme} = plugin?.runtimeManifest ?? {}
    const key = [themeId, build, theme?.apiVersion, theme?.stylesheet].join(":")
    if (!issue && !compatibilityIssue.value && key === appliedKey) {
      cancelThemeStylesheet()
      return
    }
    let address: string | undefined
    if (plugin && !issue)
      try {
        const descriptor = themeStylesheetDescriptor(plugin.runtimeManifest, market.remotePluginDir)
        if (!(await applyThemeStylesheet(descriptor))) return
        address = themeStylesheetUrl(descriptor) ?? undefined
      } catch (error) {
        issue = {themeId, name: plugin.name, kind: "load-error", detail: failureText(error)}
      }
    if (own !== generation) return
    if (!address) removeThemeStylesheet()
    appliedKey = issue ? "" : key
    stylesheet.value = address
    compatibilityIssue.value = issue ?? null
    curTheme.value = issue ? DEFAULT_THEME.id : themeId
    applyThemeVariables(displayTheme.value)
  }

  /** Takes a theme's id or that of its plugin. */
  async function setTheme(id: string) {
    const stripped = stripThemePrefix(id)
    const theme = listStoreThemes().find(
      theme => theme.id === id || theme.pluginId === id || theme.id === stripped,
    )
    preferredTheme.value = theme?.id ?? stripped
    await reconcileTheme()
  }

  /** Installs the chosen theme's update and shows it. */
  async function updatePreferredTheme() {
    const themeId = preferredTheme.value
    const plugin = pluginOf(themeId)
    if (!plugin?.updateAvailable || !plugin.updateCompatibility.compatible)
      throw new Error(t("themes.no_update"))
    await market.installPlugin(plugin.id)
    await market.refreshAvailablePlugins(false)
    if (preferredTheme.value !== themeId) return
    await market.enablePlugin(plugin.id)
    await reconcileTheme()
  }

  /** Shows a built-in theme without choosing it; null ends that. */
  function setPreviewTheme(id: string | null) {
    previewedId.value = id
    applyThemeVariables(displayTheme.value)
  }

  async function saveState(file: JsonStateFile) {
    file.set("appearance.theme", preferredTheme.value)
    // The host reads it: so the next window begins in its colour.
    file.set("appearance.background", groundColor())
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    const id = settings["appearance.theme"].check(file.get("appearance.theme"))
    // A plugin's theme is stored by its own id, which may begin like a prefix.
    preferredTheme.value = findBuiltinTheme(id)?.id ?? id
    await reconcileTheme()
    return WorkspaceResult.SUCCESS
  }

  return {
    preferredTheme,
    curTheme,
    stylesheet,
    compatibilityIssue,
    currentTheme,
    displayTheme,
    editorTheme,
    isDark,
    pluginOf,
    setTheme,
    setPreviewTheme,
    reconcileTheme,
    updatePreferredTheme,
    saveState,
    loadState,
  }
})
