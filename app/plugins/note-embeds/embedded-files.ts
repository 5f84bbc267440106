import {
  encodePathUri,
  errorFrom,
  failure,
  hasCode,
  hasEnding,
  isOnForeignMachine,
  relativePath,
  resolveFileReference,
} from "../../../packages/core"
import type {PluginManifest} from "../../../packages/plugin-core"
import {fsApi} from "../../services"
import {assetFolderFor, useEditorPreferencesStore, useFileTreeStore, usePluginMarketStore} from "../../stores"

/**
 * The path of a file that a note embeds.
 * @param src relative to the note, or a full path
 */
export function resolveEmbeddedFilePath(note: string, src: string, endings: readonly string[]): string {
  const path = resolveFileReference(note, encodePathUri(src.replaceAll("\\", "/")))
  if (!hasEnding(path, endings)) throw failure("invalidDiagramReference")
  return path
}

/** Whether showing a note may look for a file: not on another machine, which would learn the user's login. */
export const mayLookFor = (path: string, note: string) =>
  !isOnForeignMachine(path, [note, useFileTreeStore().workDir ?? note])

/** What a plugin's new embedded files are, if it has any. */
export const embedTypeOf = ({createFileTypes, markdownEmbed}: PluginManifest) =>
  createFileTypes?.find(({id}) => id === markdownEmbed?.fileTypeId)

/** "20260131093005" */
function timeStamp(time = new Date()): string {
  const parts = [time.getMonth() + 1, time.getDate(), time.getHours(), time.getMinutes(), time.getSeconds()]
  return time.getFullYear() + parts.map(part => String(part).padStart(2, "0")).join("")
}

/** Makes an empty file of a plugin for a note, named by the time. */
export async function createEmbeddedPluginFile(note: string, manifest: PluginManifest) {
  const extension = embedTypeOf(manifest)?.extension ?? ""
  if (!/^\.[a-z0-9]+$/i.test(extension)) throw new Error("Plugin does not support Markdown embedding")
  const {referenceLocation: location, customReferenceDirectory: customDirectory} = useEditorPreferencesStore()
  const folder = assetFolderFor(note, {location, customDirectory})
  if (!folder) throw failure("noReferencedFolder")
  const made = await fsApi.mkdir(folder, {recursive: true})
  if (!made.success) throw errorFrom(made)
  const content = usePluginMarketStore().getCreateFileInitialContent(extension)
  const stem = `${folder}/${timeStamp()}`
  for (let number = 0; ; number++) {
    const path = stem + (number ? `-${number}` : "") + extension
    // Another window may make a file in the same second.
    const result = await fsApi.create(path, content)
    if (result.success)
      return {
        plugin: manifest.id,
        src: relativePath(note, path),
        title: "",
        rollback: () => fsApi.remove(path),
      }
    if (!hasCode(result, "EEXIST")) throw errorFrom(result)
  }
}
