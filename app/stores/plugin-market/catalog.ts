import {compareVersions} from "../../../packages/core"
import {type PluginManifest, pluginCompatibility} from "../../../packages/plugin-core"

/** The version that the market has for an installed plugin, or null when there is nothing better. */
export function availableUpdate(
  offered: PluginManifest | undefined,
  installed: PluginManifest | undefined,
  hostVersion: string,
): string | null {
  if (!offered || !installed || installed.updatePolicy === "app") return null
  const canRun = (manifest: PluginManifest) =>
    pluginCompatibility({...manifest, kind: "theme"}, hostVersion).compatible
  const repairs = offered.kind === "theme" && canRun(offered) && !canRun(installed)
  return repairs || compareVersions(offered.version, installed.version) > 0 ? offered.version : null
}

/** Adds what only the market has. Of themes, it also knows better which look they are made for. */
export function mergeCatalogManifests(
  known: readonly PluginManifest[],
  catalog: readonly PluginManifest[],
): PluginManifest[] {
  const merged = new Map(known.map(manifest => [manifest.id, manifest]))
  for (const offered of catalog) {
    const present = merged.get(offered.id)
    if (!present) merged.set(offered.id, offered)
    else if (offered.kind === "theme" && offered.theme?.apiVersion === 1 && present.theme?.apiVersion !== 1) {
      const {version, minAppVersion, enabledByDefault} = present
      merged.set(offered.id, {...offered, version, minAppVersion, enabledByDefault})
    }
  }
  return [...merged.values()]
}
