import git from "lucide-static/icons/git-branch.svg?raw"
import feature from "lucide-static/icons/shapes.svg?raw"
import sun from "lucide-static/icons/sun.svg?raw"
import type {PluginManifest} from "../../../packages/plugin-core"
import {icons} from "../../elements/icons"
import {t} from "../../i18n"
import {usePluginMarketStore} from "../../stores"
import {type ActivityEntry, entryOfPlugin, pluginOfEntry} from "./activity-entry"

/** A button of the activity bar. */
export interface ActivityItem {
  entry: ActivityEntry
  title: string
  icon: string
  /** The icon has colours of its own. */
  isColoured?: boolean
  /** Shown in place of the icon. */
  text?: string
  /** The smallest stands at the top. */
  order?: number
  /** What waits there, marked by a dot. */
  note?: string
}

/** The names by which plugins ask for one of our icons. */
const namedIcons: Readonly<Record<string, string>> = {
  file: icons.file,
  search: icons.search,
  setting: icons.settings,
  bug: icons.bug,
  leftPlugin: icons.plugins,
  leftTheme: icons.themes,
  graphNetwork: icons.graph,
  sun,
  git,
  feature,
}

function iconOf({id, sidebarIcon = ""}: PluginManifest): Pick<ActivityItem, "icon" | "isColoured"> {
  const named = Object.hasOwn(namedIcons, sidebarIcon) ? namedIcons[sidebarIcon] : undefined
  const own = usePluginMarketStore().pluginFileIcons[id]
  return !named && own ? {icon: own, isColoured: true} : {icon: named ?? feature}
}

/** The tools that plugins add to the activity bar. */
export const pluginItems = (): ActivityItem[] =>
  usePluginMarketStore().availablePlugins.flatMap(({id, name, updateAvailable}) => {
    const entry = entryOfPlugin(id)
    const manifest = pluginOfEntry(entry)
    if (!manifest?.globalSidebar) return []
    return {
      entry,
      ...iconOf(manifest),
      text: manifest.activityText,
      title: manifest.sidebarLabel || name,
      order: manifest.activityOrder,
      note: updateAvailable ? t("ui.plugin_updates_pending") : undefined,
    }
  })
