/*
 * Derives a stable installation ID from an identifier that the operating system keeps. The
 * platform decides the reader: a registry query on Windows, ioreg on macOS, a list of files on
 * Linux. Each reader passes its raw text to one function that normalises, checks and hashes it.
 * The promise is cached per platform, so concurrent and later callers share one lookup.
 */
import {execFile} from "node:child_process"
import {createHash} from "node:crypto"
import {readFile} from "node:fs/promises"
import {promisify} from "node:util"

const run = promisify(execFile)

/** Keeps the hash apart from any other hash of the same identifier. */
const TAG = "folivant-device-v1"

interface DeviceIdentity {
  /** 64 hexadecimal digits, from which the identifier cannot be told. */
  installationId: string
  /** What it was made from. */
  source: "windows-machine-guid" | "macos-platform-uuid" | "linux-machine-id"
}

/**
 * Trimming and lowercasing come before the hash, so a trailing newline or another letter case
 * gives the same ID. The check takes 8 to 128 characters; an empty file throws here instead of
 * giving such machines one common hash.
 */
function installationIdFor(identifier: string, source: DeviceIdentity["source"]) {
  const normalised = identifier.trim().toLowerCase()
  if (!/^[a-z0-9][a-z0-9-]{7,127}$/.test(normalised))
    throw new Error("The operating-system device identifier is invalid")
  return createHash("sha256").update(`${TAG}\0${source}\0${normalised}`).digest("hex")
}

async function windowsIdentity(): Promise<DeviceIdentity> {
  const key = "HKLM\\SOFTWARE\\Microsoft\\Cryptography"
  const {stdout} = await run("reg.exe", ["query", key, "/v", "MachineGuid"], {windowsHide: true})
  const identifier = /MachineGuid\s+REG_SZ\s+([0-9a-f-]{36})/i.exec(stdout)?.[1]
  if (!identifier) throw new Error("Windows MachineGuid is unavailable")
  const source = "windows-machine-guid"
  return {installationId: installationIdFor(identifier, source), source}
}

async function macIdentity(): Promise<DeviceIdentity> {
  const {stdout} = await run("ioreg", ["-rd1", "-c", "IOPlatformExpertDevice"])
  const identifier = /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(stdout)?.[1]
  if (!identifier) throw new Error("macOS IOPlatformUUID is unavailable")
  const source = "macos-platform-uuid"
  return {installationId: installationIdFor(identifier, source), source}
}

const linuxFiles = ["/etc/machine-id", "/var/lib/dbus/machine-id", "/sys/class/dmi/id/product_uuid"]

/**
 * Takes the first file that can be read and passes the check in installationIdFor, whose error
 * lands in the same catch.
 */
export async function linuxIdentity(files = linuxFiles): Promise<DeviceIdentity> {
  const source = "linux-machine-id"
  for (const file of files)
    try {
      return {installationId: installationIdFor(await readFile(file, "utf8"), source), source}
    } catch {} // unreadable or empty: the next one
  throw new Error("Linux machine-id is unavailable")
}

const identities = new Map<NodeJS.Platform, Promise<DeviceIdentity>>()

/** The installation's identity for those who joined the usage statistics. A failed attempt is forgotten. */
export function deviceIdentity(platform: NodeJS.Platform = process.platform): Promise<DeviceIdentity> {
  let identity = identities.get(platform)
  if (!identity) {
    // This handler runs after the entry is set below, as promise callbacks are asynchronous.
    // Rethrowing lets present callers see the failure, while the next call tries anew.
    identity = read(platform).catch(error => {
      identities.delete(platform)
      throw error
    })
    identities.set(platform, identity)
  }
  return identity
}

async function read(platform: NodeJS.Platform) {
  if (platform === "win32") return windowsIdentity()
  if (platform === "darwin") return macIdentity()
  if (platform === "linux") return linuxIdentity()
  throw new Error(`Unsupported platform for device identity: ${platform}`)
}
