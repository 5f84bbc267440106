import {lstat} from "node:fs/promises"
import {join} from "node:path"
import {childPath, isDeviceName, isHiddenPath} from "../../../packages/core"
import {readFolder} from "../../read-folder"
import {isTemporaryName} from "../../temporary-file"

const deepestFolder = 64

/** Tells one state of a file from another, without reading it. */
export type Signature = string

/** What a signature was made of. */
export function stateOf(signature: Signature) {
  const [mtimeMs = 0, size = 0] = signature.split(":").map(Number)
  return {mtimeMs, size}
}

/** The signature of a regular file; nothing for everything else, and for what has just gone. */
export async function signatureOf(path: string): Promise<Signature | undefined> {
  const status = await lstat(path).catch(() => undefined)
  return status?.isFile() ? `${status.mtimeMs}:${status.size}` : undefined
}

/**
 * All files below a folder by their relative paths. Links aren't followed; what can't be looked at is left out.
 * @param folder relative to the root; empty for the root itself, which must be there
 */
export async function readTree(root: string, folder = ""): Promise<Map<string, Signature>> {
  const files = new Map<string, Signature>()
  async function walk(relative: string, depth: number): Promise<void> {
    if (depth > deepestFolder) return
    const path = join(root, relative)
    const entries = await readFolder(path).catch(error => {
      if (relative === "") throw error
      return []
    })
    const found = await Promise.all(
      [...entries].map(async ([name, entry]) => {
        const own = relative ? childPath(relative, name) : name
        const isUsers = !isHiddenPath(own) && !isDeviceName(name) && !isTemporaryName(name)
        const isRead = entry.isFile() && isUsers
        const signature = isRead ? await signatureOf(join(root, own)) : undefined
        return {own, signature, isFolder: entry.isDirectory() && !isHiddenPath(own)}
      }),
    )
    for (const {own, signature, isFolder} of found) {
      if (signature) files.set(own, signature)
      if (isFolder) await walk(own, depth + 1)
    }
  }
  await walk(folder, 0)
  return files
}
