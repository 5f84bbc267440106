import {spawn} from "node:child_process"
import {chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync} from "node:fs"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {fileURLToPath} from "node:url"

const keeper = fileURLToPath(new URL("temporary-folder-keeper.mjs", import.meta.url))

/** Where the processes stand that have to end before the folder can go: a file each, named by its id. */
const processesIn = folder => join(folder, "processes")

/**
 * Gives this process, and all that it starts from now on, a temporary folder of their own, with a home folder in it.
 * It goes when the process ends, however that comes, with whatever was left in it: nobody who works there need clear
 * up, nor does a failure leave anything.
 */
export function useOwnTemporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), "folivant-run-"))
  chmodSync(folder, 0o711) // programs of other users reach what a test lets them reach
  const home = join(folder, "home")
  for (const path of [home, processesIn(folder)]) mkdirSync(path)
  // Each system has names of its own for them.
  for (const variable of ["TMPDIR", "TEMP", "TMP"]) process.env[variable] = folder
  for (const variable of ["HOME", "USERPROFILE"]) process.env[variable] = home
  for (const variable of ["XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"])
    delete process.env[variable]
  // A process that is killed can't clear up, so another one waits for its end: the pipe between them closes then.
  const waiting = spawn(process.execPath, [keeper, folder, processesIn(folder)], {
    detached: true,
    stdio: ["pipe", "ignore", "ignore"],
    windowsHide: true,
  })
  waiting.unref()
  waiting.stdin.unref()
}

/** To be told of each process that would go on after the run, and use the folder, if the run were broken off. */
export function endWithRun(child) {
  const path = join(processesIn(tmpdir()), String(child.pid))
  try {
    writeFileSync(path, "")
  } catch {
    return // started by hand, without a run around it
  }
  child.once("exit", () => rmSync(path, {force: true}))
}
