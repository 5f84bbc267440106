import {computed} from "vue"
import {findPluginWorkspaceView} from "../../../packages/plugin-core"
import {bilingual} from "../../elements/bilingual"
import {t} from "../../i18n"
import {type FileNode, parseWorkspaceTabId, useFileTreeStore, usePluginMarketStore} from "../../stores"

/** What tabs are called. */
export function useTabLabels() {
  const tree = useFileTreeStore()
  const market = usePluginMarketStore()

  const fileLabel = (file: FileNode) => file.tabPresentation?.tabLabel || file.name

  const labelCounts = computed(() => {
    const counts = new Map<string, number>()
    for (const file of tree.opendFiles) counts.set(fileLabel(file), (counts.get(fileLabel(file)) ?? 0) + 1)
    return counts
  })

  /** " - folder" where two tabs would read the same, else nothing. */
  const folderSuffix = (file: FileNode) =>
    !file.tabPresentation?.hideDirectory && labelCounts.value.get(fileLabel(file))! > 1
      ? ` - ${file.getParentDirName()}`
      : ""

  const fileTooltip = (file: FileNode) =>
    (file.tabPresentation?.hideDirectory ? fileLabel(file) : file.path) +
    (tree.isPathDeleted(file.path) ? ` — ${t("ui.document_missing_title")}` : "")

  function extensionLabel(id: string): string {
    const view = parseWorkspaceTabId(id)
    if (view) {
      const plugin = market.availablePlugins.find(({id: pluginId}) => pluginId === view.pluginId)
      const workspaceView = plugin && findPluginWorkspaceView(plugin.manifest, view.viewId)
      return workspaceView?.label || plugin?.manifest?.sidebarLabel || plugin?.name || view.pluginId
    }
    const theme = bilingual("Theme: ", "主题: ")
    if (id === "theme:store") return theme + bilingual("Store", "商店")
    if (id === "theme:custom") return theme + bilingual("Custom", "自定义")
    if (id.startsWith("theme:")) {
      const themeId = id.slice("theme:".length)
      return theme + (market.themePlugins.find(plugin => plugin.id === themeId)?.name ?? themeId)
    }
    const plugin = market.availablePlugins.find(available => available.id === id)
    return `${t("ui.plugin_tab_prefix")}: ${plugin?.name ?? id}`
  }

  return {fileLabel, folderSuffix, fileTooltip, extensionLabel}
}
