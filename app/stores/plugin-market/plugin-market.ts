import {defineStore} from "pinia"
import {computed, ref} from "vue"
import {codeFileIcon, resolveCodeFileLanguage} from "../../../editor/code"
import {imageTypeForPath, isMarkdownFile} from "../../../packages/core"
import type {ServiceRegion} from "../../../packages/core/channels/region"
import {
  type CreateFileType,
  type PluginCompatibility,
  type PluginManifest,
  pluginCompatibility,
} from "../../../packages/plugin-core"
import {imageIconForPath, pluginMarketApi, updaterApi} from "../../services"
import type {JsonStateFile} from "../../services/state-files"
import {isBuiltinTheme} from "../../themes/builtin-themes"
import {settings} from "../settings/settings-table"
import {refOf, storedIn} from "../stored-values"
import {BUILTIN_MARKDOWN_PLUGIN, BUILTIN_THEME_MANIFESTS} from "./builtin-plugins"

/** What opens a file: one of the application's own views, or a plugin's. */
interface DocumentRuntime {
  pluginId: string
  /** Null for the application's own views. */
  runtimeEntry: string | null
  version: string
}

export interface AvailablePlugin extends PluginCompatibility {
  id: string
  name: string
  description: string
  manifest: PluginManifest
  runtimeManifest: PluginManifest
  installed: boolean
  enabled: boolean
  /** The newer version, or null. */
  updateAvailable: string | null
}

/** Which plugins there are, which of them the user has enabled, and what opens a file. */
export const usePluginMarketStore = defineStore("plugin-market", () => {
  const installedPluginIds = refOf(settings["plugins.installed"])
  const enabledPluginIds = refOf(settings["plugins.enabled"])
  const manifests = ref<PluginManifest[]>([...BUILTIN_THEME_MANIFESTS])
  const hostVersion = ref("")
  const downloadSource = ref<ServiceRegion>("github")
  const pluginFileIcons = ref<Record<string, string>>({})
  /** Initial texts of new files, by plugin id, ":" and file type id. */
  const createFileTemplates = ref<Record<string, string>>({})
  const refreshing = ref(false)
  const downloading = ref(false)

  const availablePlugins = computed(() =>
    manifests.value.map((manifest): AvailablePlugin => {
      const isBuiltin = manifest.kind === "theme" && isBuiltinTheme(manifest.id)
      return {
        id: manifest.id,
        name: manifest.name,
        description: manifest.description ?? "",
        manifest,
        runtimeManifest: manifest,
        ...pluginCompatibility(manifest, hostVersion.value),
        ...(isBuiltin ? {compatible: true} : {}),
        installed: isBuiltin || installedPluginIds.value.includes(manifest.id),
        enabled: isBuiltin || enabledPluginIds.value.includes(manifest.id),
        updateAvailable: null,
      }
    }),
  )
  const themePlugins = computed(() =>
    availablePlugins.value.filter(({manifest}) => manifest.kind === "theme"),
  )
  const updateAvailablePlugins = computed(() =>
    availablePlugins.value.filter(
      plugin => plugin.installed && plugin.updateAvailable && plugin.manifest.kind !== "theme",
    ),
  )
  const themeUpdatePlugins = computed(() =>
    themePlugins.value.filter(plugin => plugin.installed && plugin.updateAvailable),
  )
  /** Changes whenever a theme may have become usable or unusable. */
  const themeSignature = computed(() =>
    themePlugins.value
      .map(({id, installed, enabled, compatible, runtimeManifest: {version, theme}}) =>
        [id, installed, enabled, compatible, version, theme?.apiVersion].join(":"),
      )
      .join("|"),
  )

  // ------------------------------------------------------------------------------ what opens a file

  const enabledManifests = computed(() =>
    enabledPluginIds.value.flatMap(id => {
      const plugin = availablePlugins.value.find(available => available.id === id)
      return plugin?.compatible && plugin.manifest.kind !== "theme" ? [plugin.runtimeManifest] : []
    }),
  )
  const documentPlugins = computed(() => [BUILTIN_MARKDOWN_PLUGIN, ...enabledManifests.value])
  const getEnabledPluginManifests = () => enabledManifests.value
  /** The endings of all files that plugins open, in order. */
  const supportedExtensions = computed(() =>
    [...new Set(documentPlugins.value.flatMap(plugin => plugin.supportedExtensions))].sort(),
  )

  function pluginFor(path: string): PluginManifest | undefined {
    const lowerCased = path.toLowerCase()
    const claiming = documentPlugins.value.find(({supportedExtensions}) =>
      supportedExtensions.some(ending => lowerCased.endsWith(ending)),
    )
    return claiming ?? (isMarkdownFile(path) ? BUILTIN_MARKDOWN_PLUGIN : undefined)
  }

  const isSupportedFile = (path: string) =>
    pluginFor(path) !== undefined ||
    imageTypeForPath(path) !== undefined ||
    resolveCodeFileLanguage(path) !== undefined

  function resolveDocumentRuntime(path: string): DocumentRuntime | null {
    const plugin = pluginFor(path)
    const isOurs = (id: string) => !plugin || plugin.id === id || plugin.id === "text"
    if (imageTypeForPath(path) && isOurs("image"))
      return {pluginId: "image", runtimeEntry: null, version: "builtin"}
    if (resolveCodeFileLanguage(path) && isOurs("text"))
      return {pluginId: "code", runtimeEntry: null, version: "builtin"}
    return plugin
      ? {pluginId: plugin.id, runtimeEntry: plugin.runtimeEntry ?? null, version: plugin.version}
      : null
  }

  /** The side view that accompanies a file. */
  function resolveSidebarRuntime(path: string) {
    const plugin = pluginFor(path)
    return plugin?.sidebarEntry
      ? {pluginId: plugin.id, sidebarEntry: plugin.sidebarEntry, version: plugin.version}
      : null
  }

  function useFullEditorArea(path: string): boolean {
    const runtime = resolveDocumentRuntime(path)
    if (runtime?.pluginId === "code" || runtime?.pluginId === "image") return true
    return pluginFor(path)?.useFullEditorArea ?? false
  }

  /** SVG markup, or null for the default icon. */
  function resolveFileIcon(path: string): string | null {
    const plugin = pluginFor(path)
    const codeIcon = () =>
      !plugin || plugin.id === "text"
        ? (resolveCodeFileLanguage(path)?.icon ?? codeFileIcon(path))
        : undefined
    return imageIconForPath(path) ?? (codeIcon() || (plugin && pluginFileIcons.value[plugin.id]) || null)
  }

  const getCreateFileTypes = (): CreateFileType[] =>
    documentPlugins.value.flatMap(plugin => plugin.createFileTypes ?? [])

  function getCreateFileInitialContent(extension: string): string {
    for (const plugin of documentPlugins.value)
      for (const type of plugin.createFileTypes ?? [])
        if (type.extension.toLowerCase() === extension.toLowerCase())
          return createFileTemplates.value[`${plugin.id}:${type.id}`] ?? ""
    return ""
  }

  // ------------------------------------------------------------------------------ region and settings

  async function setDownloadSource(region: ServiceRegion) {
    if (downloading.value) throw new Error("Wait for plugin downloads to finish before switching source")
    downloadSource.value = await pluginMarketApi.setSource(region)
  }

  async function readHost() {
    const [source, version] = await Promise.allSettled([pluginMarketApi.getSource(), updaterApi.getVersion()])
    if (source.status === "fulfilled") downloadSource.value = source.value
    else console.warn("Plugin download source unavailable", source.reason)
    hostVersion.value = version.status === "fulfilled" ? version.value : ""
  }

  const stored = storedIn(settings, {
    "plugins.installed": installedPluginIds,
    "plugins.enabled": enabledPluginIds,
  })

  async function loadState(file: JsonStateFile) {
    // The host may still be finding the region out; nothing here waits for it.
    void readHost()
    return stored.loadState(file)
  }

  return {
    manifests,
    installedPluginIds,
    enabledPluginIds,
    hostVersion,
    downloadSource,
    pluginFileIcons,
    refreshing,
    downloading,
    availablePlugins,
    themePlugins,
    updateAvailablePlugins,
    themeUpdatePlugins,
    themeSignature,
    supportedExtensions,
    getEnabledPluginManifests,
    isSupportedFile,
    resolveDocumentRuntime,
    resolveSidebarRuntime,
    useFullEditorArea,
    resolveFileIcon,
    getCreateFileTypes,
    getCreateFileInitialContent,
    setDownloadSource,
    ...stored,
    loadState,
  }
})
