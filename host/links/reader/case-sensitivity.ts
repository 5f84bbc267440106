import {lstat} from "node:fs/promises"
import {join} from "node:path"
import {baseName, folderOf} from "../../../packages/core"

const flipCase = (letter: string) =>
  letter === letter.toLowerCase() ? letter.toUpperCase() : letter.toLowerCase()

/** Whether a folder takes "note.md" and "Note.md" for two files: one of its files is looked for under another name. */
export async function isCaseSensitive(root: string, files: Iterable<string>): Promise<boolean> {
  const paths = new Set(files)
  for (const path of paths) {
    const name = baseName(path, "linux")
    if (!/[a-z]/i.test(name)) continue
    const other = [folderOf(path, "linux"), name.replace(/[a-z]/i, flipCase)].filter(Boolean).join("/")
    if (paths.has(other)) return true
    return lstat(join(root, other)).then(
      () => false,
      () => true,
    )
  }
  return process.platform === "linux"
}
