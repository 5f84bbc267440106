/*
 * Writes a plugin's manifest and script into a folder named by its id, enters that id as installed
 * and enabled in the market store, and only then lets the store refresh its available plugins.
 */
import {appApi, fsApi} from "../app/services"
import {usePluginMarketStore} from "../app/stores"
import type {PluginManifest} from "../packages/plugin-core"

/** Puts a plugin in place, with its script as "plugin.js". */
export async function installPlugin(manifest: PluginManifest, script: string) {
  const market = usePluginMarketStore()
  const folder = await appApi.getRemotePluginDir()
  await fsApi.mkdir(`${folder}/${manifest.id}`)
  await fsApi.writeFile(`${folder}/${manifest.id}/manifest.json`, JSON.stringify(manifest))
  await fsApi.writeFile(`${folder}/${manifest.id}/plugin.js`, script)
  market.installedPluginIds.push(manifest.id)
  market.enabledPluginIds.push(manifest.id)
  await market.refreshAvailablePlugins(false)
}
