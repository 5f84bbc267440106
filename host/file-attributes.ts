import type {BigIntStats} from "node:fs"
import type {FileHandle} from "node:fs/promises"

async function copyAccess(file: FileHandle, {uid, gid, mode}: BigIntStats) {
  const own = await file.stat({bigint: true})
  // Only the superuser may give files away; others may still pass on a group that they are in.
  if (own.uid !== uid || own.gid !== gid)
    await file
      .chown(Number(uid), Number(gid))
      .catch(() => file.chown(Number(own.uid), Number(gid)))
      .catch(() => {})
  // After that, which takes permissions away, and whatever the process's mask says.
  if (own.mode !== mode) await file.chmod(Number(mode & 0o7777n)).catch(() => {})
}

/** Tags, comments and access lists. Each system has some that only it may set, and file systems without any. */
async function copyExtendedAttributes(from: string, to: string) {
  try {
    const {getAttribute, listAttributes, setAttribute} = await import("@napi-rs/xattr")
    const copy = async (name: string) => {
      const value = await getAttribute(from, name)
      if (value) await setAttribute(to, name, value)
    }
    await Promise.allSettled((await listAttributes(from)).map(copy))
  } catch {}
}

/**
 * Gives a document's new file what belongs to the old one beside its text: owner, permissions, attributes. What
 * the system refuses is left out: the text counts for more.
 * @param path the new file's, which is open in `file`
 */
export async function copyFileAttributes(
  document: string,
  status: BigIntStats,
  path: string,
  file: FileHandle,
) {
  if (process.platform === "win32") return
  await copyAccess(file, status)
  await copyExtendedAttributes(document, path)
}
