/*
 * Joins three sources of manifests, the builtin themes, the packages on disk and the market's
 * catalog, into one reactive list with one entry per id. An entry keeps apart what is shown, what
 * runs and what an update would bring, since these can be different manifests. The narrower lists,
 * the lookup and the theme signature derive from that list, so a change to the selection, the
 * catalog or the shipped ids reaches them without a call.
 */
import {computed, type Ref} from "vue"
import {
  type PluginCompatibility,
  type PluginManifest,
  pluginCompatibility,
} from "../../../packages/plugin-core"
import {isBuiltinTheme} from "../../themes/builtin-themes"
import {BUILTIN_THEME_MANIFESTS} from "./builtin-plugins"
import {availableUpdate, mergeCatalogManifests} from "./catalog"
import {type PluginSelection, runningPlugins} from "./selection"

export interface AvailablePlugin extends PluginCompatibility {
  id: string
  name: string
  description: string
  manifest: PluginManifest
  /** What runs, where that is another one than the market's. */
  runtimeManifest: PluginManifest
  /** What an installation would bring. */
  updateManifest: PluginManifest
  /**
   * The inherited fields judge runtimeManifest and this one updateManifest, so a plugin that runs
   * now can have an update that doesn't.
   */
  updateCompatibility: PluginCompatibility
  installed: boolean
  enabled: boolean
  /** Comes with the application: it can be disabled, but not uninstalled. */
  shipped: boolean
  /** The newer version, or null. */
  updateAvailable: string | null
}

/** All plugins and themes that the user can have: installed ones, and what the market offers. */
export function createAvailablePlugins(
  selection: Readonly<Ref<PluginSelection>>,
  catalog: Readonly<Ref<readonly PluginManifest[]>>,
  shippedIds: Readonly<Ref<readonly string[]>>,
) {
  const availablePlugins = computed(() => {
    const {packages, hostVersion, installedIds} = selection.value
    const onDisk = new Map(packages.manifests.map(manifest => [manifest.id, manifest]))
    const offered = new Map(catalog.value.map(manifest => [manifest.id, manifest]))
    const builtin = new Map(BUILTIN_THEME_MANIFESTS.map(manifest => [manifest.id, manifest]))
    // For an id in both, the manifest on disk replaces the builtin one but keeps its place:
    // builtin a, b and on disk b, c give a, b from disk, c.
    const known = new Map([...builtin, ...onDisk])
    const running = new Set(runningPlugins(selection.value).map(({id}) => id))
    return mergeCatalogManifests([...known.values()], catalog.value).map((manifest): AvailablePlugin => {
      const {id, name, description = ""} = manifest
      const own = onDisk.get(id)
      const isBuiltin = manifest.kind === "theme" && isBuiltinTheme(id)
      // A builtin theme runs its own manifest even when a copy is on disk. Anything else runs what
      // is on disk, with the kind from the merged list, and what is not on disk is represented by
      // its merged manifest.
      const runtimeManifest =
        (isBuiltin && builtin.get(id)) || (own && {...own, kind: manifest.kind}) || manifest
      const updateManifest = offered.get(id) ?? own ?? manifest
      // The order of the spreads counts: for builtin themes, compatible: true must follow the
      // computed compatibility to override it.
      return {
        id,
        name,
        description,
        manifest,
        runtimeManifest,
        updateManifest,
        updateCompatibility: pluginCompatibility(updateManifest, hostVersion),
        ...pluginCompatibility(runtimeManifest, hostVersion),
        ...(isBuiltin ? {compatible: true} : {}),
        installed: isBuiltin || installedIds.includes(id),
        enabled: isBuiltin || running.has(id),
        shipped: shippedIds.value.includes(id),
        updateAvailable: availableUpdate(offered.get(id), own, hostVersion),
      }
    })
  })
  const findPlugin = (id: string) => availablePlugins.value.find(plugin => plugin.id === id)

  const themePlugins = computed(() =>
    availablePlugins.value.filter(({manifest}) => manifest.kind === "theme"),
  )
  // Themes are left out here and have their own list below.
  const updateAvailablePlugins = computed(() =>
    availablePlugins.value.filter(
      plugin => plugin.installed && plugin.updateAvailable && plugin.manifest.kind !== "theme",
    ),
  )
  const compatibleUpdates = computed(() =>
    updateAvailablePlugins.value.filter(({updateCompatibility}) => updateCompatibility.compatible),
  )
  // Unlike compatibleUpdates, this doesn't ask whether the host can run the update.
  const themeUpdatePlugins = computed(() =>
    themePlugins.value.filter(plugin => plugin.installed && plugin.updateAvailable),
  )
  /** Changes whenever a theme may have become usable or unusable. */
  const themeSignature = computed(() =>
    themePlugins.value
      .map(({id, installed, enabled, compatible, runtimeManifest: {build, theme}}) =>
        [id, installed, enabled, compatible, build, theme?.apiVersion].join(":"),
      )
      .join("|"),
  )

  return {
    availablePlugins,
    findPlugin,
    themePlugins,
    updateAvailablePlugins,
    compatibleUpdates,
    themeUpdatePlugins,
    themeSignature,
  }
}
