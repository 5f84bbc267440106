import {execFileSync} from "node:child_process"
import {readFileSync, readlinkSync, rmSync} from "node:fs"
import {hostname} from "node:os"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"

const isAlive = (id: number) => {
  try {
    process.kill(id, 0)
    return true
  } catch {
    return false
  }
}

/** Process ids are used again, so the number alone proves nothing. */
function usesProfile(id: number, profile: string) {
  try {
    const command =
      process.platform === "linux"
        ? readFileSync(`/proc/${id}/cmdline`, "utf8")
        : execFileSync("ps", ["-o", "args=", "-p", String(id)], {encoding: "utf8"})
    return command.includes(profile)
  } catch {
    return false
  }
}

/**
 * Ends a browser that outlived a crashed host: it would take our new windows for itself. Only the holder of
 * the application's lock may call this, as then no other browser can rightly use the profile.
 */
export async function endOrphan(profile: string) {
  let owner: string
  const lock = join(profile, "SingletonLock")
  try {
    owner = readlinkSync(lock) // "host name-process id"; Windows and macOS keep no such file
  } catch {
    return
  }
  const id = Number(owner.slice(owner.lastIndexOf("-") + 1))
  if (id > 0 && owner === `${hostname()}-${id}` && usesProfile(id, profile)) {
    process.kill(id, "SIGTERM")
    for (let waited = 0; isAlive(id) && waited < 3000; waited += 50) await sleep(50)
    if (isAlive(id)) process.kill(id, "SIGKILL")
  }
  rmSync(lock, {force: true})
}
