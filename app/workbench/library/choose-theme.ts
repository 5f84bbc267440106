import {useAppStore, usePluginMarketStore, useThemeStore} from "../../stores"

/** Makes a theme the user's choice, and enables its plugin where it has to. */
export async function chooseTheme(id: string) {
  const themes = useThemeStore()
  const plugin = themes.pluginOf(id)
  if (plugin && !plugin.enabled) await usePluginMarketStore().enablePlugin(plugin.id)
  await themes.setTheme(id)
  await useAppStore().saveSetting()
}
