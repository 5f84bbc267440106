import {randomUUID} from "node:crypto"
import {cp, mkdir, readdir, readFile, rename, rm} from "node:fs/promises"
import {join} from "node:path"
import {unlessMissing, whenReleased} from "../../packages/core"
import {isHostVersionAtLeast, isPluginId} from "../../packages/plugin-core"
import type {BackendGrants} from "./backend-grants"
import {hasBackend} from "./check-manifest"
import {CHECKSUMS, type VerifiedPackage} from "./verify-package"

/** The ids of the plugins that ship with the application: folders of these names lie in `source`. */
async function listBundledPlugins(source: string): Promise<string[]> {
  const entries = (await readdir(source, {withFileTypes: true}).catch(unlessMissing)) ?? []
  return entries.filter(entry => entry.isDirectory() && isPluginId(entry.name)).map(({name}) => name)
}

/** Those of them that are installed with the very files that ship: the user may have put another build in the place. */
export async function listOriginalPlugins(source: string, target: string): Promise<string[]> {
  const filesOf = (folder: string) => readFile(join(folder, CHECKSUMS), "utf8").catch(unlessMissing)
  const ids = await listBundledPlugins(source)
  const isOriginal = await Promise.all(
    ids.map(async id => (await filesOf(join(source, id))) === (await filesOf(join(target, id)))),
  )
  return ids.filter((_, index) => isOriginal[index])
}

/**
 * Puts a folder into the place of another one, which is kept aside until that has worked.
 * @param aside where the old folder is meanwhile
 */
export async function replaceFolder(folder: string, by: string, aside: string) {
  const isThere = await whenReleased(() => rename(folder, aside)).then(
    () => true,
    error => unlessMissing(error) ?? false,
  )
  try {
    await whenReleased(() => rename(by, folder))
  } catch (error) {
    if (isThere) await rename(aside, folder).catch(() => {})
    throw error
  }
  if (isThere) await whenReleased(() => rm(aside, {recursive: true, force: true}))
}

interface SyncOptions {
  verify(folder: string): Promise<VerifiedPackage>
  /** The shipped plugins may run their backends without asking the user. */
  grants: BackendGrants
  /** For runs from the sources: another build of the same version replaces the user's copy too. */
  refreshSameVersion: boolean
}

/** A damaged manifest has no version: its plugin is as good as missing. */
function versionIn(manifest: string): unknown {
  try {
    return (JSON.parse(manifest) as {version?: unknown} | null)?.version
  } catch {
    return undefined
  }
}

/** Copies the shipped plugins that are newer than the user's copies into the folder of installed ones. */
export async function syncBundledPlugins(source: string, target: string, options: SyncOptions) {
  const {verify, grants, refreshSameVersion} = options
  const ids = await listBundledPlugins(source)
  await mkdir(target, {recursive: true})
  for (const id of ids) {
    const shipped = join(source, id)
    const {manifest, buildHash} = await verify(shipped)
    if (manifest.id !== id) throw new Error("Bundled plugin identity mismatch")
    if (hasBackend(manifest)) await grants.add(id, buildHash)

    const installed = join(target, id)
    const present = await readFile(join(installed, "manifest.json"), "utf8").catch(unlessMissing)
    if (present !== undefined) {
      const version = versionIn(present)
      const isSameBuild = () =>
        verify(installed).then(
          copy => copy.buildHash === buildHash,
          () => false,
        )
      const isStale = refreshSameVersion && version === manifest.version && !(await isSameBuild())
      if (isHostVersionAtLeast(version, manifest.version) && !isStale) continue
    }
    await copyPackage(shipped, installed, verify)
  }
}

async function copyPackage(from: string, to: string, verify: SyncOptions["verify"]) {
  const staged = `${to}.${randomUUID()}.staged`
  try {
    await cp(from, staged, {recursive: true})
    await verify(staged)
    await replaceFolder(to, staged, `${to}.${randomUUID()}.previous`)
  } finally {
    await whenReleased(() => rm(staged, {recursive: true, force: true}))
  }
}
