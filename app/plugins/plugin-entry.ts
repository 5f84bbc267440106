import type {Component} from "vue"

/** What a plugin's script offers: a component for each place in the window that it has something for. */
type PluginEntry = Partial<Record<PluginRole, Component>>

/** "runtime" shows and edits the plugin's documents, "comparison" draws one version of a file. */
type PluginRole = "runtime" | "comparison"

/** A plugin's component. Its script keeps it in a global variable named after the plugin. */
export function installedPluginEntry(id: string, role: PluginRole): Component | undefined {
  const entry = (globalThis as Record<string, unknown>)[`FolivantPlugin_${id}`] as PluginEntry | undefined
  return entry?.[role]
}
