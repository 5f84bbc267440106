import {createHash} from "node:crypto"
import {open, rename, rm} from "node:fs/promises"
import {whenReleased} from "../../packages/core"
import type {UpdateInfo} from "../../packages/core/channels/updater"
import {networkFetch} from "../network"
import {installerChecksum} from "./installer-file"
import {failure} from "./texts"

/** Milliseconds without a byte after which a connection counts as lost: a computer that slept hears of no end. */
const LONGEST_SILENCE = 60_000

/**
 * Downloads an installer and puts it at the path when it is the offered one.
 * @param onProgress told whenever the percentage changes; undefined where the size isn't known
 */
export async function downloadInstaller(
  info: UpdateInfo,
  path: string,
  onProgress: (percent: number | undefined) => void,
) {
  const {algorithm, value} = installerChecksum(info)
  const temporary = `${path}.download`
  await rm(temporary, {force: true})
  const silence = new AbortController()
  const timer = setTimeout(() => silence.abort(), LONGEST_SILENCE)
  const digest = createHash(algorithm)
  let received = 0
  let told: number | undefined = -1
  try {
    const response = await networkFetch(info.file!, {redirect: "follow", signal: silence.signal})
    if (!response.ok || !response.body) throw failure("downloadFailed", response.status)
    const announced = Number(response.headers.get("content-length"))
    const total = announced > 0 ? announced : (info.size ?? 0)
    const file = await open(temporary, "w")
    try {
      for await (const chunk of response.body) {
        timer.refresh()
        received += chunk.length
        digest.update(chunk)
        await file.appendFile(chunk)
        const percent = total > 0 ? Math.min(100, Math.round((received / total) * 100)) : undefined
        if (percent !== told) onProgress(percent)
        told = percent
      }
      await file.sync()
    } finally {
      await file.close()
    }
    if (info.size && received !== info.size) throw failure("wrongSize", info.size, received)
    if (digest.digest("hex") !== value) throw failure("damaged")
    await whenReleased(() => rename(temporary, path))
  } catch (error) {
    await rm(temporary, {force: true})
    // What the network library throws when a connection ends midway.
    const isInterrupted = error instanceof TypeError || silence.signal.aborted
    throw isInterrupted ? Object.assign(failure("interrupted"), {cause: error}) : error
  } finally {
    clearTimeout(timer)
  }
}
