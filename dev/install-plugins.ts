import {appApi, fsApi} from "../app/services"
import {usePluginMarketStore} from "../app/stores"
import type {PluginManifest} from "../packages/plugin-core"

/** Puts plugins in place, but for their scripts. */
export async function installPlugins(manifests: readonly PluginManifest[]) {
  const market = usePluginMarketStore()
  const folder = await appApi.getRemotePluginDir()
  for (const manifest of manifests) {
    await fsApi.mkdir(`${folder}/${manifest.id}`)
    await fsApi.writeFile(`${folder}/${manifest.id}/manifest.json`, JSON.stringify(manifest))
    market.installedPluginIds.push(manifest.id)
    market.enabledPluginIds.push(manifest.id)
  }
  await market.refreshAvailablePlugins(false)
}
