import {useExtensionTabsStore} from "../../stores"
import {THEME_STORE_TAB} from "../library/theme-tabs"
import {type ActivityEntry, entryOfPlugin} from "./activity-entry"

/** The library to which a tab belongs. */
export const libraryOf = (tabId: string): ActivityEntry => (tabId.startsWith("theme:") ? "Theme" : "Feature")

/** Brings the tabs of the libraries back with them, and the page of a plugin with its tool. */
export function useLibraryTabs() {
  const extensions = useExtensionTabsStore()
  const last = new Map<ActivityEntry, string>()

  /** To be called when the user goes from one tool to another. */
  function remember() {
    if (extensions.activeId && !extensions.workspacePluginId)
      last.set(libraryOf(extensions.activeId), extensions.activeId)
  }

  /** Shows the tab that the user left in a tool, or the document where it has none. */
  function restore(entry: ActivityEntry) {
    const open = extensions.openIds.filter(
      id => !id.startsWith("workspace:") && [libraryOf(id), entryOfPlugin(id)].includes(entry),
    )
    const tab = open.find(id => id === last.get(entry)) ?? open.at(-1)
    if (tab) extensions.openPlugin(tab)
    else if (entry === "Theme") extensions.openPlugin(THEME_STORE_TAB)
    else extensions.showDocument()
  }

  return {remember, restore}
}
