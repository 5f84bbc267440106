/*
 * Works out the texts on tabs, for files as well as for extension tabs, which are known by an id
 * alone. File labels are counted across the open files, so a folder is added just where two read
 * alike. Extension ids are resolved through the workspace views, themes and plugins, with the id
 * or a part of it as the last resort.
 */
import {computed} from "vue"
import {findPluginWorkspaceView} from "../../../packages/plugin-core"
import {t} from "../../i18n"
import {type FileNode, parseWorkspaceTabId, useFileTreeStore, usePluginMarketStore} from "../../stores"
import {findTheme} from "../../themes"

/** What tabs are called. */
export function useTabLabels() {
  const tree = useFileTreeStore()
  const market = usePluginMarketStore()

  const fileLabel = (file: FileNode) => file.tabPresentation?.tabLabel || file.name

  // Counts labels, not paths: notes/a.md and old/a.md both read "a.md", which gives 2 and a suffix
  // to each.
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
      // `||` lets an empty label fall through to the next name as well.
      return workspaceView?.label || plugin?.manifest?.sidebarLabel || plugin?.name || view.pluginId
    }
    // These two ids must be matched before the prefix below, which would look up "store" as a
    // theme.
    if (id === "theme:store") return t("screens.tabs.theme_store")
    if (id === "theme:custom") return t("screens.tabs.theme_custom")
    if (id.startsWith("theme:")) {
      const themeId = id.slice("theme:".length)
      // A name such as "Theme: Nord" becomes "Nord", since the translated text is given the bare
      // name.
      const name = findTheme(themeId)?.name.replace(/^theme:\s*/i, "")
      return t("screens.tabs.theme", {name: name ?? themeId})
    }
    const plugin = market.availablePlugins.find(available => available.id === id)
    return `${t("ui.plugin_tab_prefix")}: ${plugin?.name ?? id}`
  }

  return {fileLabel, folderSuffix, fileTooltip, extensionLabel}
}
