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

/** The views of plugins in the right pane: those for all documents, else the one of the plugin that opens the file. */
export function useSideViews() {
  const market = usePluginMarketStore()
  const tree = useFileTreeStore()
  return computed(() => {
    const manifests = market.getEnabledPluginManifests()
    const everywhere = manifests.filter(
      manifest =>
        manifest.globalSidebar &&
        manifest.sidebarEntry &&
        (manifest.secondarySidebar || !standsLeft(manifest)),
    )
    if (everywhere.length) return everywhere.map(toView)
    const own = market.resolveSidebarRuntime(tree.activeFile?.path ?? "")?.pluginId
    return manifests.filter(({id}) => id === own).map(toView)
  })
}
