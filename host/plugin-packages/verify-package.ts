import {createHash} from "node:crypto"
import {existsSync, readFileSync} from "node:fs"
import {join} from "node:path"
import {isRecord} from "../../packages/core"
import {
  isPluginId,
  isPluginVersion,
  isPreviewImage,
  isThemeApiVersion,
  type PluginManifest,
} from "../../packages/plugin-core"
import {invalidPackage, listPluginFiles} from "./package-files"

export interface VerifiedPackage {
  manifest: PluginManifest
  /** Names this exact build of the package. */
  buildHash: string
}

const CHECKSUMS = "checksums.json"
/** Whether a manifest declares a backend that this host can run. */
export const hasBackend = ({backendEntry, backendApiVersion, permissions}: Record<string, unknown>) =>
  typeof backendEntry === "string" &&
  /^[\w.-]+\.cjs$/.test(backendEntry) &&
  backendApiVersion === 1 &&
  Array.isArray(permissions) &&
  permissions.includes("node-runtime")

function checkManifest(manifest: unknown, hasFile: (name: string) => boolean) {
  const check = (holds: boolean, message: string) => {
    if (!holds) throw invalidPackage(message)
  }
  const fields = isRecord(manifest) ? manifest : {}
  const {id, version, packageFormat, runtimeEntry, hostApiVersion, backendEntry, kind, theme} = fields
  check(
    isPluginId(id) && isPluginVersion(version) && packageFormat === "folivant-plugin-v1",
    "Invalid compiled plugin manifest",
  )
  check(runtimeEntry === "plugin.js", "Invalid compiled plugin entry")
  check(hostApiVersion === 1, "Unsupported plugin host API")
  check(backendEntry === undefined || hasBackend(fields), "Invalid plugin backend declaration")
  if (kind !== "theme") return
  const look = isRecord(theme) ? theme : {}
  check(
    isPluginId(look.id) &&
      (look.mode === "light" || look.mode === "dark") &&
      isThemeApiVersion(look.apiVersion),
    "Invalid theme manifest",
  )
  check(look.stylesheet === "style.css" && hasFile("style.css"), "Theme stylesheet missing")
  check(isPreviewImage(look.previewImage) && hasFile(look.previewImage), "Theme preview missing")
}

/**
 * Accepts the package in a folder, or throws: its manifest is complete, and its files are those that its list
 * of checksums names, byte for byte. Reads every file, which takes a while: the host has it done in a thread.
 */
export function verifyPluginPackage(folder: string): VerifiedPackage {
  const read = (name: string) => readFileSync(join(folder, name))
  const manifest = JSON.parse(read("manifest.json").toString())
  checkManifest(manifest, name => existsSync(join(folder, name)))

  const stored = read(CHECKSUMS)
  const checksums: unknown = JSON.parse(stored.toString())
  const files = listPluginFiles(folder).filter(path => path !== CHECKSUMS)
  if (!files.includes("plugin.js")) throw invalidPackage("Plugin runtime missing")
  const listed = isRecord(checksums) ? Object.keys(checksums).sort() : []
  if (files.length !== listed.length || files.some((path, index) => path !== listed[index]))
    throw invalidPackage("Plugin file list differs from checksums")
  const digest = (data: Buffer) => createHash("sha256").update(data).digest("hex")
  for (const path of files) {
    if (/\.(?:tsx?|vue|map)$/.test(path)) throw invalidPackage(`Source files must not ship: ${path}`)
    if (digest(read(path)) !== (checksums as Record<string, unknown>)[path])
      throw invalidPackage(`Plugin checksum mismatch: ${path}`)
  }
  return {manifest, buildHash: digest(stored)}
}
