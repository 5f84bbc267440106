import type {PluginManifest} from "../../../packages/plugin-core"
import {usePluginMarketStore} from "../../stores"

/** A tool of the left sidebar. */
export type ActivityEntry =
  "Local" | "Search" | "Feature" | "Theme" | "Feedback" | "Setting" | `plugin:${string}`

export const entryOfPlugin = (id: string): ActivityEntry => `plugin:${id}`

/** Whether a plugin's view is a tool of the left sidebar. Others stand in the right pane. */
export const standsLeft = ({sidebarPlacement}: PluginManifest) =>
  sidebarPlacement === "left" || sidebarPlacement === "workspace"

/** The plugin whose view is a tool of the left sidebar, while it is enabled. */
export const pluginOfEntry = (entry: ActivityEntry): PluginManifest | undefined =>
  usePluginMarketStore()
    .getEnabledPluginManifests()
    .find(manifest => entry === entryOfPlugin(manifest.id) && manifest.sidebarEntry && standsLeft(manifest))
