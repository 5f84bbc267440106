import {type PluginManifest, pluginCompatibility} from "../../../packages/plugin-core"
import type {InstalledPlugins} from "./installed-plugins"

/** What is installed, and what the user wants of it. */
export interface PluginSelection {
  packages: InstalledPlugins
  /** Empty while it isn't known: then nothing runs. */
  hostVersion: string
  installedIds: readonly string[]
  enabledIds: readonly string[]
}

const canRun = (manifest: PluginManifest, {hostVersion}: PluginSelection) =>
  pluginCompatibility(manifest, hostVersion).compatible

const manifestOf = (id: string, {packages}: PluginSelection) =>
  packages.manifests.find(manifest => manifest.id === id)

/** The manifests of the plugins that are enabled and can run, themes included, in the order of the enabled list. */
export const runningPlugins = (selection: PluginSelection): PluginManifest[] =>
  selection.enabledIds
    .map(id => manifestOf(id, selection))
    .filter(manifest => manifest !== undefined && canRun(manifest, selection)) as PluginManifest[]

/** The plugins whose present views end with a new selection. */
export function stoppedPlugins(before: PluginSelection, after: PluginSelection): PluginManifest[] {
  const running = runningPlugins(after)
  return runningPlugins(before).filter(
    ({id, build}) => !running.some(next => next.id === id && next.build === build),
  )
}

/**
 * Brings both lists in line with what is installed. As long as the application's version isn't known, nobody can say
 * what fits it: the user's choice then stays as it is.
 * @param added plugins that the user has just installed, or that come enabled
 */
export function reconcileSelection(selection: PluginSelection, added: readonly string[]): PluginSelection {
  if (!selection.hostVersion) return selection
  const installedIds = [...new Set([...selection.installedIds, ...added])].filter(id =>
    manifestOf(id, selection),
  )
  const enabledIds = [...new Set([...selection.enabledIds, ...added])].filter(id => {
    const manifest = manifestOf(id, selection)
    return manifest && installedIds.includes(id) && canRun(manifest, selection)
  })
  return {...selection, installedIds, enabledIds}
}
