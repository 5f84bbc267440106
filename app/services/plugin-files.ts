import {fileAddress} from "../../packages/core"
import {isPluginId} from "../../packages/plugin-core"

const fileNamePattern = /^[\w.-]+$/

/** The address of a folder, without a separator at its end. */
const directoryFileUrl = (folder: string): string =>
  (folder.startsWith("file:") ? folder : fileAddress(folder)).replace(/\/+$/, "")

/**
 * The address from which the window loads a file of an installed plugin, or null when there can't be one.
 * @param version keeps the browser from showing an earlier version's file
 */
export function pluginFileUrl(folder: string, id: string, fileName: string, version?: string): string | null {
  if (!folder || !isPluginId(id) || !fileNamePattern.test(fileName)) return null
  const query = version ? `?v=${encodeURIComponent(version)}` : ""
  return `${directoryFileUrl(folder)}/${id}/${fileName}${query}`
}
