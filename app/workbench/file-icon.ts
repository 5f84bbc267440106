import {fileIconForPath} from "../elements/file-icons"
import {usePluginMarketStore} from "../stores"

/** The icon that a file has in the tree, in tabs and among results: that of the plugin that opens it, or its own. */
export const fileIcon = (path: string): string =>
  usePluginMarketStore().resolveFileIcon(path) ?? fileIconForPath(path)
