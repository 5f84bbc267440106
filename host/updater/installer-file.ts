import {createHash} from "node:crypto"
import {createReadStream} from "node:fs"
import {stat} from "node:fs/promises"
import type {UpdateInfo} from "../../packages/core/channels/updater"
import {failure} from "./texts"

interface Checksum {
  algorithm: "sha512" | "sha256"
  /** Hexadecimal digits, lower-cased. */
  value: string
}

/** The checksum that an offered installer must have. */
export function installerChecksum({sha512, sha256}: UpdateInfo): Checksum {
  if (/^[\da-f]{128}$/i.test(sha512 ?? "")) return {algorithm: "sha512", value: sha512!.toLowerCase()}
  if (/^[\da-f]{64}$/i.test(sha256 ?? "")) return {algorithm: "sha256", value: sha256!.toLowerCase()}
  throw failure("noChecksum")
}

/** Files of the updater's own, whose names no installer may have. */
const reserved = /^(?:pending-update|auto-update|ignored-versions)\.json$|\.download$|\.tmp$/i

/** The name under which an installer is kept: a plain one, whatever the service says. */
export function installerName({file, version}: UpdateInfo): string {
  const last = new URL(file!).pathname.split("/").at(-1)
  const name = last || `Folivant-${version}`
  if (!/^[\w%+()~-][\w%+()~. -]*$/.test(name) || reserved.test(name)) throw failure("invalidAddress")
  return name
}

/** Fails unless the file is the offered installer, byte for byte. */
export async function verifyInstaller(path: string, info: UpdateInfo) {
  const {algorithm, value} = installerChecksum(info)
  if (info.size !== undefined && info.size <= 0) throw failure("invalidRecord")
  if ((await stat(path)).size !== info.size) throw failure("wrongSizeAgain")
  const digest = createHash(algorithm)
  for await (const chunk of createReadStream(path)) digest.update(chunk)
  if (digest.digest("hex") !== value) throw failure("damagedAgain")
}
