import {type Component, defineAsyncComponent} from "vue"
import {hasEnding, isMarkdownNote} from "../../../packages/core"
import {loadInstalledPluginEntry} from "../../plugins/plugin-entry"
import {usePluginMarketStore} from "../../stores"

const MarkdownComparison = defineAsyncComponent(() => import("./MarkdownComparison.vue"))

/** What draws one version of a file, if anything does. It gets the text as `content`, `filePath` and `locale`. */
export function previewOf(path: string): Component | undefined {
  if (isMarkdownNote(path)) return MarkdownComparison
  const market = usePluginMarketStore()
  const plugin = market
    .getEnabledPluginManifests()
    .find(({comparisonEntry, supportedExtensions}) => comparisonEntry && hasEnding(path, supportedExtensions))
  if (!plugin?.comparisonEntry) return undefined
  const {id, comparisonEntry, build} = plugin
  return (
    loadInstalledPluginEntry(market.remotePluginDir, id, comparisonEntry, "comparison", build) ?? undefined
  )
}
