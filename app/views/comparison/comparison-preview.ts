import {type Component, defineAsyncComponent} from "vue"
import {installedPluginEntry} from "../../plugins/plugin-entry"
import {usePluginMarketStore} from "../../stores"

const MarkdownComparison = defineAsyncComponent(() => import("./MarkdownComparison.vue"))

/** What draws one version of a file, if anything does. It gets the text as `content`, `filePath` and `locale`. */
export function previewOf(path: string): Component | undefined {
  const name = path.toLowerCase()
  const endsName = (ending: string) => name.endsWith(ending.toLowerCase())
  if ([".md", ".markdown"].some(endsName)) return MarkdownComparison
  const plugin = usePluginMarketStore().availablePlugins.find(
    ({installed, enabled, manifest}) =>
      installed && enabled && manifest.comparisonEntry && manifest.supportedExtensions.some(endsName),
  )
  return plugin && installedPluginEntry(plugin.id, "comparison")
}
