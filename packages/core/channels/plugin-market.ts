/** Plugin packages: the market's catalogue, downloads, local archives and removal. */
import {event, request} from "../channel"

export interface PluginDownloadProgress {
  id: string
  /** Bytes so far. */
  received: number
  /** Declared size of the archive, 0 when unknown. */
  total: number
  phase: "downloading" | "verifying" | "paused" | "complete" | "error"
  error?: string
}

/** The market's plugin manifests, each with the text of its icon in `iconSvg`. */
export const catalog = request<[], Record<string, unknown>[]>("pluginMarket/catalog")
/** Asks for an archive and installs it; answers the plugin's id, or null when the user cancels. */
export const importArchive = request<[], string | null>("pluginMarket/importArchive")
/** Answers when the plugin is downloaded, verified and installed. */
export const download = request<[pluginId: string], void>("pluginMarket/download")
export const remove = request<[pluginId: string], void>("pluginMarket/remove")
/** The ids of the installed plugins that came with the application: a removed one would be back at the next start. */
export const shipped = request<[], string[]>("pluginMarket/shipped")
export const progress = event<[progress: PluginDownloadProgress]>("pluginMarket/progress")
