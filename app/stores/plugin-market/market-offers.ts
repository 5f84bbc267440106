/*
 * Keeps the market's catalog and the state of downloads for as long as the surrounding effect
 * scope lives. loadCatalog asks for the source and then for the catalog, while events from the
 * host may change the same refs in between: a new source empties the catalog, and progress
 * replaces a download's entry. A catalog that can't be read ends up as state for the window to
 * show, whereas a failed download is also thrown to its caller.
 */
import {computed, onScopeDispose, ref, shallowRef} from "vue"
import {hasCode} from "../../../packages/core"
import type {PluginDownloadProgress} from "../../../packages/core/channels/plugin-market"
import type {ServiceRegion} from "../../../packages/core/channels/region"
import type {PluginManifest} from "../../../packages/plugin-core"
import {failureText} from "../../i18n"
import {pluginMarketApi} from "../../services"

/**
 * A paused download counts too, so it can't be started a second time.
 */
const isUnderWay = (progress?: PluginDownloadProgress) =>
  progress !== undefined && ["downloading", "verifying", "paused"].includes(progress.phase)

/** What the market offers, from which of its servers, and the downloads from there. */
export function createMarketOffers() {
  // Shallow: assign a new list, as changes inside it go unnoticed.
  const catalog = shallowRef<PluginManifest[]>([])
  const catalogError = ref("")
  const lastRefreshed = ref<number | null>(null)
  /** Whether the application knows an address of a market. */
  const hasMarket = ref(false)
  const downloadSource = ref<ServiceRegion>("github")

  // On failure the last known source stays, and loadCatalog carries on with it.
  async function readSource() {
    try {
      downloadSource.value = await pluginMarketApi.getSource()
    } catch (error) {
      console.warn("Plugin download source unavailable", error)
    }
  }

  async function loadCatalog() {
    catalogError.value = ""
    await readSource()
    const source = downloadSource.value
    try {
      const manifests = await pluginMarketApi.catalog()
      // The source may have changed during the request. This answer then comes from the former
      // server and would refill the list that onSourceChanged has just emptied.
      if (source !== downloadSource.value) return
      catalog.value = manifests as unknown as PluginManifest[]
      lastRefreshed.value = Date.now()
      hasMarket.value = true
    } catch (error) {
      catalog.value = []
      lastRefreshed.value = null
      // Having no address configured is a normal state: catalogError stays empty, and nothing is
      // logged. Any other failure means that there is a market, but it can't be read.
      hasMarket.value = !hasCode(error, "NOT_CONFIGURED")
      if (!hasMarket.value) return
      catalogError.value = failureText(error)
      console.error("Plugin catalog unavailable; keeping installed plugins only", error)
    }
  }

  /** Clients of the market learn of every download, whichever window has asked for it. */
  const downloadProgress = ref<Record<string, PluginDownloadProgress>>({})
  const downloading = computed(() => Object.values(downloadProgress.value).some(isUnderWay))
  /** Also when another window has asked for it. */
  const isDownloading = (id: string) => isUnderWay(downloadProgress.value[id])
  const stops = [
    pluginMarketApi.onProgress(progress => {
      downloadProgress.value[progress.id] = progress
    }),
    pluginMarketApi.onSourceChanged(region => {
      downloadSource.value = region
      catalog.value = []
      lastRefreshed.value = null
    }),
  ]
  // Without this the listeners would go on writing to refs of a scope that has ended.
  onScopeDispose(() => {
    for (const stop of stops) stop()
  })

  /** Downloads and installs a package; answers false when that is under way already. */
  async function download(id: string): Promise<boolean> {
    if (isDownloading(id)) return false
    // Set before the first await, so a second call right after this one already answers false.
    downloadProgress.value[id] = {id, received: 0, total: 0, phase: "downloading"}
    const finish = (phase: "complete" | "error") => {
      // Changes the phase and keeps the byte counts of the last progress event.
      downloadProgress.value[id] = {...downloadProgress.value[id]!, phase}
    }
    try {
      await pluginMarketApi.download(id)
    } catch (error) {
      finish("error")
      // The phase "error" no longer counts as under way, so the download can be tried again.
      throw error
    }
    finish("complete")
    return true
  }

  return {
    catalog,
    catalogError,
    lastRefreshed,
    hasMarket,
    downloadSource,
    downloadProgress,
    downloading,
    isDownloading,
    loadCatalog,
    download,
  }
}
