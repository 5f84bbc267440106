import {createHash} from "node:crypto"
import {existsSync, readFileSync} from "node:fs"
import {join} from "node:path"
import {codedError, errorMessage, isMissing, isRecord} from "../../packages/core"
import type {PluginManifest} from "../../packages/plugin-core"
import {checkManifest} from "./check-manifest"
import {invalidPackage, listPluginFiles} from "./package-files"

export interface VerifiedPackage {
  manifest: PluginManifest
  /** Names this exact build of the package. */
  buildHash: string
}

/** The file that lists the digests of all others. */
export const CHECKSUMS = "checksums.json"

/** As file managers pack it: the folder itself, where its files belong. */
function refuseFolderWithin(folder: string) {
  const inner = listPluginFiles(folder).find(path => /^[^/]+\/manifest\.json$/.test(path))
  if (inner && !existsSync(join(folder, "manifest.json"))) throw codedError("PACKAGE_IN_FOLDER", inner)
}

function readJson(folder: string, name: string): unknown {
  try {
    return JSON.parse(readFileSync(join(folder, name), "utf8"))
  } catch (error) {
    throw invalidPackage(isMissing(error) ? `${name} is missing` : `${name}: ${errorMessage(error)}`)
  }
}

/**
 * Accepts the package in a folder, or throws: its manifest is complete, and its files are those that its list
 * of checksums names, byte for byte. Reads every file, which takes a while: the host has it done in a thread.
 */
export function verifyPluginPackage(folder: string): VerifiedPackage {
  refuseFolderWithin(folder)
  const manifest = readJson(folder, "manifest.json")
  checkManifest(manifest, name => existsSync(join(folder, name)))

  const checksums = readJson(folder, CHECKSUMS)
  const files = listPluginFiles(folder).filter(path => path !== CHECKSUMS)
  if (!files.includes("plugin.js")) throw invalidPackage("Plugin runtime missing")
  const listed = new Set(isRecord(checksums) ? Object.keys(checksums) : [])
  const odd = files.find(path => !listed.delete(path)) ?? [...listed][0]
  if (odd !== undefined) throw invalidPackage(`Plugin file list differs from checksums: ${odd}`)
  const digest = (name: string) =>
    createHash("sha256")
      .update(readFileSync(join(folder, name)))
      .digest("hex")
  for (const path of files) {
    if (/\.(?:tsx?|vue|map)$/.test(path)) throw invalidPackage(`Source files must not ship: ${path}`)
    if (digest(path) !== (checksums as Record<string, unknown>)[path])
      throw invalidPackage(`Plugin checksum mismatch: ${path}`)
  }
  return {manifest, buildHash: digest(CHECKSUMS)}
}
