import {computed} from "vue"
import type {PluginManifest} from "../../../packages/plugin-core"
import {useFileTreeStore, usePluginMarketStore} from "../../stores"
import {standsLeft} from "../sidebar/activity-entry"

/** What a plugin shows beside a document. */
interface SideView {
  pluginId: string
  label: string
  /** The view is made for a panel of its own, and asks itself which document there is. */
  isPanel: boolean
}

const toView = (manifest: PluginManifest): SideView => {
  const {id, name, secondarySidebar, secondarySidebarLabel, sidebarLabel} = manifest
  return {
    pluginId: id,
    label: secondarySidebarLabel || sidebarLabel || name,
    isPanel: Boolean(secondarySidebar),
  }
}

/** The views of plugins in the right pane: those for all documents, and the one that goes with the active file. */
export function useSideViews() {
  const market = usePluginMarketStore()
  const tree = useFileTreeStore()
  return computed(() => {
    const own = market.resolveSidebarRuntime(tree.activeFile?.path ?? "")?.pluginId
    const standsHere = (manifest: PluginManifest) =>
      manifest.globalSidebar ? manifest.secondarySidebar || !standsLeft(manifest) : manifest.id === own
    return market
      .getEnabledPluginManifests()
      .filter(manifest => manifest.sidebarEntry && standsHere(manifest))
      .map(toView)
  })
}
