import {baseName} from "../../../packages/core"
import {captureInsertion} from "../../commands"
import type {EditorContext} from "../../context"
import {linkDestination, linkLabel} from "../../markdown/destination"

const longestPath = 2048

/** A path as the address of a link. */
const addressOf = (path: string) =>
  linkDestination(path.replaceAll("\\", "/").replace(/[%#?]/g, encodeURIComponent))

const isUsablePath = (path: unknown): path is string =>
  typeof path === "string" && path.trim() !== "" && path.length <= longestPath && !/[\0-\x1f\x7f]/.test(path)

/**
 * Has a plugin make a new file and embeds it where the caret was. Answers false when there is no such plugin or the
 * file has no place any more; it is then taken back.
 */
export async function insertPluginFile(editor: EditorContext, id: string): Promise<boolean> {
  const plugin = editor.documentPlugins.find(plugin => plugin.id === id)
  if (!plugin || editor.isReadOnly()) return false
  const place = captureInsertion(editor)
  try {
    const file = await plugin.create()
    try {
      if (!isUsablePath(file.src)) throw new Error(`The plugin ${id} made a file without a usable path`)
      const title = file.title || baseName(file.src, "windows")
      await place.insert(`[${linkLabel(title)}](${addressOf(file.src)})`)
    } catch (error) {
      await file.rollback?.()
      throw error
    }
    return true
  } finally {
    place.release()
  }
}
