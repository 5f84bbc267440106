/*
 * Installs the newest release of a plugin from the market, unless that version is already there.
 * The release record is checked first and fixes version, size and SHA-256; the archive is then
 * read into memory and hashed on the way, and goes to the installer only when both size and hash
 * agree. Progress is told along the way, and a failure is told and thrown with the name of the
 * stage it happened in.
 */
import {createHash} from "node:crypto"
import {join} from "node:path"
import {pluginAssetUrl, pluginReleaseUrl} from "../../config/folivant-services"
import {codedError, errorCode, isRecord} from "../../packages/core"
import type {PluginDownloadProgress} from "../../packages/core/channels/plugin-market"
import type {ServiceRegion} from "../../packages/core/channels/region"
import {isPluginId, isPluginVersion} from "../../packages/plugin-core"
import {logErrorEvent, logEvent} from "../logging"
import {readChunks} from "../network"
import {LARGEST_ARCHIVE} from "../plugin-packages"
import type {PluginInstaller} from "./installer"
import {describeNetworkError, fetchLogged, type MarketTexts, transferErrorCode} from "./market-fetch"
import {failure} from "./texts"

const ARCHIVE_TIMEOUT_MS = 600_000

/** What the market says about the newest release of a plugin. */
interface Release {
  version: string
  /** Of the archive. */
  sha256: string
  size: number
}

type Stage = "version-index" | "archive-download" | "archive-install"

interface DownloadOptions {
  installer: PluginInstaller
  texts: MarketTexts
  tell(progress: PluginDownloadProgress): void
}

/** Fetches, checks and installs the newest release of a plugin, and tells how far it is. */
export async function downloadPlugin(id: unknown, region: ServiceRegion, options: DownloadOptions) {
  const {installer, tell} = options
  const {downloading} = installer
  if (!isPluginId(id)) throw new Error("Invalid plugin ID")
  // Refuses before the try, so that the finally below doesn't take away the mark of the download
  // already under way. No await lies between asking and adding, so two calls can't both pass.
  if (downloading.has(id)) throw failure("downloading", id)
  downloading.add(id)
  let stage: Stage = "version-index"
  try {
    const {version, sha256, size} = await readRelease(id, region, options)
    // Without a second argument the report counts the archive as fully received.
    const report = (phase: "downloading" | "verifying" | "complete", received = size) =>
      tell({id, received, total: size, phase})
    if (await isInstalled(id, version, installer)) return report("complete")

    report("downloading", 0)
    stage = "archive-download"
    const address = pluginAssetUrl(region, id, version, `${id}-${version}.zip`)
    const response = await fetchLogged(address, {pluginId: id, stage, timeout: ARCHIVE_TIMEOUT_MS})
    // Memory is taken for the declared size, which readRelease has held to LARGEST_ARCHIVE.
    const archive = new Uint8Array(size)
    const digest = createHash("sha256")
    let received = 0
    let percent = 0
    const exceeded = () => codedError("PACKAGE_INVALID", "Download exceeds declared size")
    await readChunks(response, {limit: size, exceeded}, chunk => {
      archive.set(chunk, received)
      digest.update(chunk)
      received += chunk.length
      // Tells at most once per whole percent: of 1000 bytes, 4 received give 0 and are not told,
      // 12 give 1 and are, 18 give 1 again and are not.
      const reached = Math.floor((received / size) * 100)
      if (reached > percent) report("downloading", received)
      percent = reached
    })
    // A short download would leave zeros at the end of the array, so the count is compared as well
    // as the hash.
    if (received !== size || digest.digest("hex") !== sha256)
      throw codedError("PACKAGE_INVALID", "Download checksum mismatch")

    report("verifying")
    stage = "archive-install"
    await installer.install(archive, {id, version})
    logEvent("info", "plugin.install.complete", {component: id, bytes: size})
    report("complete")
  } catch (error) {
    const reason = describeNetworkError(error)
    const message = `${stage}: ${reason}`
    // While installing, the error keeps its own code; in the stages before, the code is worked out
    // as for a transfer.
    const code = stage === "archive-install" ? errorCode(error) : transferErrorCode(error)
    logErrorEvent("plugin.install.failed", error, {component: id, stage, reason})
    tell({id, received: 0, total: 0, phase: "error", error: message})
    throw Object.assign(new Error(message), {code})
  } finally {
    downloading.delete(id)
  }
}

async function readRelease(id: string, region: ServiceRegion, options: DownloadOptions): Promise<Release> {
  const release = await options.texts.fetchJson(pluginAssetUrl(region, id), id, "version-index")
  // Anything but a record becomes an empty object, whose missing id fails the check below.
  const {id: named, version, sha256, size, hostApiVersion, downloadUrl} = isRecord(release) ? release : {}
  const isValid =
    named === id &&
    isPluginVersion(version) &&
    typeof sha256 === "string" &&
    /^[0-9a-f]{64}$/.test(sha256) &&
    Number.isSafeInteger(size) &&
    (size as number) >= 1 &&
    (size as number) <= LARGEST_ARCHIVE &&
    hostApiVersion === 1
  if (!isValid) throw codedError("PACKAGE_INVALID", "Invalid release index")
  options.installer.assertCompatible(release as object)
  checkAddress(downloadUrl, region, id, version)
  return {version, sha256, size: size as number}
}

/** A release may name its address, but only the one that we take, or its second place. */
function checkAddress(address: unknown, region: ServiceRegion, id: string, version: string) {
  // Takes the function, not its address, so that one that throws for this release counts as no
  // match and the other can still be tried.
  const isPlace = (addressOf: typeof pluginAssetUrl) => {
    try {
      return address === addressOf(region, id, version, `${id}-${version}.zip`)
    } catch {
      return false // This copy of the application knows no such place.
    }
  }
  if (address !== undefined && !isPlace(pluginAssetUrl) && !isPlace(pluginReleaseUrl))
    throw codedError("PACKAGE_INVALID", "Unexpected download URL")
}

/**
 * Whatever goes wrong in the check counts as not installed, so the download goes ahead.
 */
async function isInstalled(id: string, version: string, {options}: PluginInstaller) {
  try {
    const {manifest} = await options.checkPackage({folder: join(await options.folder(), id)})
    return manifest.version === version
  } catch {
    return false
  }
}
