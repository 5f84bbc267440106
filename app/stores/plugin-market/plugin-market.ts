import {defineStore} from "pinia"
import {computed, onScopeDispose, ref, shallowRef} from "vue"
import {createTurns, failure, hasEnding} from "../../../packages/core"
import type {ServiceRegion} from "../../../packages/core/channels/region"
import {isPluginId, type PluginManifest, pluginCompatibilityMessage} from "../../../packages/plugin-core"
import {failureText} from "../../i18n"
import {documentLifecycle, documentsApi, getPageParameter, pluginMarketApi, updaterApi} from "../../services"
import {isBuiltinTheme} from "../../themes/builtin-themes"
import {settings} from "../settings/settings-table"
import {refOf, storedIn} from "../stored-values"
import {createAvailablePlugins} from "./available-plugins"
import {createFileRouting} from "./file-routing"
import {NO_PLUGINS, scanInstalledPlugins} from "./installed-plugins"
import {createMarketOffers} from "./market-offers"
import {type PluginSelection, reconcileSelection, runningPlugins, stoppedPlugins} from "./selection"
import {inWindowLanguage} from "./shipped-labels"

interface UserLists {
  installedIds: readonly string[]
  enabledIds: readonly string[]
}

/** Which plugins there are, which of them the user has enabled, and what opens a file. */
export const usePluginMarketStore = defineStore("plugin-market", () => {
  const installedPluginIds = refOf(settings["plugins.installed"])
  const enabledPluginIds = refOf(settings["plugins.enabled"])
  const packages = shallowRef(NO_PLUGINS)
  const hostVersion = ref("")
  const shippedPluginIds = ref<string[]>([])
  /** After a failed window the user can have one without their own plugins, to remove the one at fault. */
  const hasOnlyShipped = ref(getPageParameter("only-shipped-plugins") === "true")
  /** Whether the folder of installed plugins was read: until then nobody knows which files they open. */
  const isLoaded = ref(false)

  const manifests = computed(() => packages.value.manifests.map(inWindowLanguage))

  const selection = computed(
    (): PluginSelection => ({
      packages: {...packages.value, manifests: manifests.value},
      hostVersion: hostVersion.value,
      installedIds: installedPluginIds.value,
      enabledIds: enabledPluginIds.value,
    }),
  )

  const {catalog, loadCatalog, download, downloading, ...offers} = createMarketOffers()
  const {findPlugin, compatibleUpdates, ...available} = createAvailablePlugins(
    selection,
    catalog,
    shippedPluginIds,
  )

  const isLeftOut = (id: string) => hasOnlyShipped.value && !shippedPluginIds.value.includes(id)
  const enabledManifests = computed(() =>
    runningPlugins(selection.value).filter(({id, kind}) => kind !== "theme" && !isLeftOut(id)),
  )
  const leftOutPlugins = computed(() => runningPlugins(selection.value).filter(({id}) => isLeftOut(id)))
  /** SVG texts by plugin id. Those of installed plugins are their own. */
  const pluginFileIcons = computed(() => ({
    ...Object.fromEntries(catalog.value.flatMap(({id, iconSvg}) => (iconSvg ? [[id, iconSvg]] : []))),
    ...Object.fromEntries(packages.value.manifests.map(({id}) => [id, packages.value.fileIcons[id] ?? ""])),
  }))

  // ------------------------------------------------------------------------------ changing what runs

  /** Changes follow one another. */
  const inTurn = createTurns()

  /**
   * Brings a new selection into force. The open documents of plugins that stop with it are settled first; when the
   * user keeps unsaved edits, everything stays as it is.
   */
  async function select(change: (selection: PluginSelection) => PluginSelection) {
    const apply = () => {
      const next = change(selection.value)
      packages.value = next.packages
      hostVersion.value = next.hostVersion
      installedPluginIds.value = [...next.installedIds]
      enabledPluginIds.value = [...next.enabledIds]
    }
    const stopped = stoppedPlugins(selection.value, change(selection.value))
    if (!stopped.length || !documentLifecycle.active) return apply()
    const paths = (await documentsApi.list()).map(({path}) => path)
    const shown = paths.filter(path =>
      stopped.some(({supportedExtensions}) => hasEnding(path, supportedExtensions)),
    )
    await documentLifecycle.run("close", apply, shown)
  }

  /** All plugins that this window has seen: one that comes enabled is enabled once. */
  const seenIds = new Set<string>()

  /**
   * Reads what is installed.
   * @param added plugins that the user has just installed
   * @param lists what the user has chosen in another window
   */
  async function load(added: readonly string[] = [], lists?: UserLists) {
    const [found, version, shipped] = await Promise.all([
      scanInstalledPlugins(),
      updaterApi.getVersion().catch(() => ""),
      pluginMarketApi.shipped().catch(() => []),
    ])
    shippedPluginIds.value = shipped
    const isNew = ({id, enabledByDefault}: PluginManifest) =>
      enabledByDefault && !seenIds.has(id) && !installedPluginIds.value.includes(id)
    const defaults = found.manifests.filter(isNew).map(({id}) => id)
    await select(current =>
      reconcileSelection({...current, ...lists, packages: found, hostVersion: version}, [
        ...defaults,
        ...added,
      ]),
    )
    if (version) for (const {id} of found.manifests) seenIds.add(id)
  }

  /** Windows share what is installed and enabled: each tells the others what its user has changed. */
  const otherWindows = new BroadcastChannel("folivant-plugins")
  const tellOthers = () =>
    otherWindows.postMessage({
      installedIds: [...installedPluginIds.value],
      enabledIds: [...enabledPluginIds.value],
    } satisfies UserLists)
  otherWindows.onmessage = ({data}: MessageEvent<UserLists>) => {
    inTurn(() => load([], data)).catch(error => console.error("Plugins changed in another window", error))
  }

  onScopeDispose(() => otherWindows.close())

  // ------------------------------------------------------------------------------ looking again

  const refreshes = ref(0)

  async function refresh(withCatalog: boolean) {
    refreshes.value++
    try {
      // A slow server holds up nothing that is installed.
      const market = withCatalog ? loadCatalog() : undefined
      await inTurn(() => load()).finally(() => {
        isLoaded.value = true
      })
      await market
    } finally {
      refreshes.value--
    }
  }

  const running = new Map<boolean, Promise<void>>()

  /** Looks again at what is installed and what the market has. Equal calls share their work. */
  function refreshAvailablePlugins(withCatalog = true): Promise<void> {
    const shared = running.get(withCatalog) ?? refresh(withCatalog).finally(() => running.delete(withCatalog))
    running.set(withCatalog, shared)
    return shared
  }

  async function setDownloadSource(region: ServiceRegion) {
    if (downloading.value) throw failure("pluginsDownload")
    await Promise.allSettled(running.values())
    offers.downloadSource.value = await pluginMarketApi.setSource(region)
    await refreshAvailablePlugins()
  }

  // ------------------------------------------------------------------------------ what the user does

  function assertCompatible(manifest: PluginManifest) {
    const message = pluginCompatibilityMessage(manifest, hostVersion.value)
    if (message) throw new Error(message)
  }

  /**
   * Takes in a package that the host has installed.
   * @param isWanted enables it; an update leaves a disabled plugin as it is
   */
  async function adopt(id: string, isWanted: boolean) {
    await inTurn(() => load(isWanted ? [id] : []))
    const manifest = packages.value.manifests.find(manifest => manifest.id === id)
    if (!manifest)
      throw new Error(`Plugin installation was not written to ${packages.value.remotePluginDir}: ${id}`)
    tellOthers()
    assertCompatible(manifest)
  }

  /** Downloads a plugin, or its newer version, and enables it when it is new. */
  async function installPlugin(id: string) {
    if (!findPlugin(id)) await refreshAvailablePlugins()
    const plugin = findPlugin(id)
    if (!plugin) throw failure("pluginNotFound", id)
    assertCompatible(plugin.updateManifest)
    if (await download(id)) await adopt(id, !installedPluginIds.value.includes(id))
  }

  /** Answers how many plugins were updated; fails when one of them could not be. */
  async function updateAllPlugins(): Promise<number> {
    const failures: string[] = []
    const updates = compatibleUpdates.value
    for (const {id} of updates)
      await installPlugin(id).catch(error => failures.push(`${id}: ${failureText(error)}`))
    if (failures.length) throw new Error(failures.join("\n"))
    return updates.length
  }

  /** Installs and enables an archive that the user picks; answers the plugin's id, or null when the user cancels. */
  async function importPluginArchive(): Promise<string | null> {
    const id = await pluginMarketApi.importArchive()
    if (id) await adopt(id, true)
    return id
  }

  const without = (ids: readonly string[], id: string) => ids.filter(listed => listed !== id)

  async function enablePlugin(id: string) {
    const plugin = findPlugin(id)
    if (plugin) assertCompatible(plugin.runtimeManifest)
    if (!installedPluginIds.value.includes(id)) await installPlugin(id)
    await inTurn(() =>
      select(current => ({...current, enabledIds: [...without(current.enabledIds, id), id]})),
    )
    tellOthers()
  }

  async function disablePlugin(id: string) {
    await inTurn(() => select(current => ({...current, enabledIds: without(current.enabledIds, id)})))
    // The one at fault is gone. What the user installs from now on is to run.
    if (!leftOutPlugins.value.length) hasOnlyShipped.value = false
    tellOthers()
  }

  /** Removes a plugin from the disk. What comes with the application stays. */
  async function uninstallPlugin(id: string) {
    if (isBuiltinTheme(id) || shippedPluginIds.value.includes(id)) return
    if (!isPluginId(id)) throw new Error("Invalid plugin ID")
    await disablePlugin(id)
    await pluginMarketApi.remove(id)
    delete offers.downloadProgress.value[id]
    await inTurn(() => load())
    tellOthers()
  }

  return {
    installedPluginIds,
    enabledPluginIds,
    isLoaded,
    hasOnlyShipped,
    leftOutPlugins,
    isLeftOut,
    hostVersion,
    remotePluginDir: computed(() => packages.value.remotePluginDir),
    ...available,
    compatibleUpdateCount: computed(() => compatibleUpdates.value.length),
    pluginFileIcons,
    ...offers,
    downloading,
    refreshing: computed(() => refreshes.value > 0),
    getEnabledPluginManifests: () => enabledManifests.value,
    ...createFileRouting(enabledManifests, packages),
    refreshAvailablePlugins,
    setDownloadSource,
    installPlugin,
    updateAllPlugins,
    importPluginArchive,
    enablePlugin,
    disablePlugin,
    uninstallPlugin,
    ...storedIn(settings, {
      "plugins.installed": installedPluginIds,
      "plugins.enabled": enabledPluginIds,
    }),
  }
})
