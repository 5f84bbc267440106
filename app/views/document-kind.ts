/*
 * Sorts a path into the kind of view that shows it, after the plugin runtime that the market store
 * finds for it; the path is lower-cased first, so capitals don't matter.
 */
import {usePluginMarketStore} from "../stores"

export type DocumentKind = "empty" | "markdown" | "code" | "image" | "plugin" | "unsupported"

/** Which view shows a file. */
export function documentKindOf(path: string | undefined): DocumentKind {
  if (!path) return "empty"
  const runtime = usePluginMarketStore().resolveDocumentRuntime(path.toLowerCase())
  if (runtime?.pluginId === "markdown") return "markdown"
  if (runtime?.pluginId === "code") return "code"
  // An image runtime of another version goes on to the last line, and counts as a plugin if it has
  // an entry.
  if (runtime?.pluginId === "image" && runtime.version === "builtin") return "image"
  return runtime?.runtimeEntry ? "plugin" : "unsupported"
}
