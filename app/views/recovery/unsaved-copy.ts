import {baseName, errorFrom} from "../../../packages/core"
import {dialogApi, fsApi} from "../../services"

/** The path with "-unsaved" before the file's last extension. */
export function unsavedCopyPath(path: string): string {
  const dot = baseName(path).lastIndexOf(".")
  const end = dot < 0 ? path.length : path.length - baseName(path).length + dot
  return `${path.slice(0, end)}-unsaved${path.slice(end)}`
}

/** Writes a text that could not be saved into a new file that the user names. False when they decline. */
export async function saveUnsavedCopy(path: string, text: string): Promise<boolean> {
  const target = await dialogApi.saveFile(unsavedCopyPath(path))
  if (!target) return false
  const created = await fsApi.create(target)
  if (!created.success) throw errorFrom(created)
  const written = await fsApi.writeExistingFile(target, text, "")
  if (!written.success) throw errorFrom(written)
  return true
}
