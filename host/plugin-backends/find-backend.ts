import {existsSync, statSync} from "node:fs"
import {join} from "node:path"
import {isPluginId, pluginCompatibility} from "../../packages/plugin-core"
import {type CheckPackage, hasBackend} from "../plugin-packages"
import {failure} from "./texts"

/** A backend whose package has been checked. */
export interface FoundBackend {
  /** Path of its script. */
  entry: string
  /** Names this exact build of the package. */
  hash: string
  name: string
  /** Changes with the package's list of checksums. */
  stamp: string
  /** It may call the account's models. */
  modelService: boolean
}

/** At once: on every request, waiting for a thread of the file system would take longer than the answer. */
export function readStamp(packageFolder: string): string {
  const {mtimeMs, size} = statSync(join(packageFolder, "checksums.json"))
  return `${mtimeMs}:${size}`
}

interface FindOptions {
  /** Folders of plugins; the first one that holds a good package counts. */
  folders: string[]
  checkPackage: CheckPackage
  appVersion: string
}

/** Checks a plugin's package and answers its backend. */
export async function findBackend(id: string, version: string | undefined, options: FindOptions) {
  if (!isPluginId(id)) throw new Error("Invalid plugin ID")
  const places = options.folders.map(folder => join(folder, id))
  const present = places.filter(place => existsSync(place))
  let failure: unknown
  for (const place of present.length ? present : places.slice(0, 1))
    try {
      return await findIn(place, id, version, options)
    } catch (error) {
      failure = error
    }
  throw failure
}

async function findIn(
  folder: string,
  id: string,
  version: string | undefined,
  {checkPackage, appVersion}: FindOptions,
): Promise<FoundBackend> {
  // Before the check: what changes meanwhile is seen by the next look.
  const stamp = readStamp(folder)
  const {manifest, buildHash} = await checkPackage({folder})
  const {name, permissions, backendEntry} = manifest
  if (manifest.id !== id || (version !== undefined && manifest.version !== version))
    throw new Error("Plugin version mismatch")
  if (!pluginCompatibility(manifest, appVersion).compatible) throw failure("needsNewer")
  if (!hasBackend(manifest)) throw new Error("Plugin has no supported backend declaration")
  return {
    entry: join(folder, String(backendEntry)),
    hash: buildHash,
    name: name || id,
    stamp,
    modelService: (permissions as string[]).includes("model-service"),
  }
}
