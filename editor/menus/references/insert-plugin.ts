import {parsePluginEmbed, pluginLinkMarkdown} from "../../agent/references"
import {captureInsertion} from "../../commands"
import type {EditorContext} from "../../context"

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
      const embed = parsePluginEmbed(JSON.stringify({...file, plugin: id}))
      if (!embed) throw new Error(`The plugin ${id} made a file without a usable path`)
      await place.insert(pluginLinkMarkdown(embed))
    } catch (error) {
      await file.rollback?.()
      throw error
    }
    return true
  } finally {
    place.release()
  }
}
