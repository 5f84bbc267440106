import {useExtensionTabsStore} from "../../stores"
import {resolveTheme} from "../../themes"

export const THEME_STORE_TAB = "theme:store"

/** Opens the page of a theme, given its id or its plugin's, in place of any other theme's. */
export function openThemeTab(id: string) {
  const extensions = useExtensionTabsStore()
  for (const open of extensions.openIds.filter(open => open.startsWith("theme:") && open !== THEME_STORE_TAB))
    extensions.closePlugin(open)
  extensions.openPlugin(`theme:${resolveTheme(id).id}`)
}
