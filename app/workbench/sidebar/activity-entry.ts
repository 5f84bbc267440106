import type {PluginManifest} from "../../../packages/plugin-core"
import {usePluginMarketStore} from "../../stores"

/** A tool of the left sidebar. */
export type ActivityEntry =
  "Local" | "Search" | "Feature" | "Theme" | "Feedback" | "Setting" | `plugin:${string}`

export const entryOfPlugin = (id: string): ActivityEntry => `plugin:${id}`

/** The plugin whose view is a tool of the left sidebar, while it is enabled. */
export const pluginOfEntry = (entry: ActivityEntry): PluginManifest | undefined =>
  usePluginMarketStore()
    .getEnabledPluginManifests()
    .find(
      ({id, sidebarEntry, sidebarPlacement}) =>
        entry === entryOfPlugin(id) && sidebarEntry && sidebarPlacement,
    )
