import {spawn} from "node:child_process"
import {chmod, copyFile, rename, rm} from "node:fs/promises"
import type {Desktop} from "../../shell"
import {failure} from "./texts"

/** Waits in a shell of its own until this process has ended, then starts the program that replaced it. */
function startAfterEnd(program: string) {
  const script = 'while kill -0 "$0" 2>/dev/null; do sleep 0.2; done; exec "$1"'
  const {APPIMAGE: _, APPDIR: __, ARGV0: ___, OWD: ____, ...env} = process.env
  spawn("/bin/sh", ["-c", script, String(process.pid), program], {
    detached: true,
    stdio: "ignore",
    env,
  }).unref()
}

/** Puts the new program in the place of the one that runs, which goes on from what it has open. */
async function replaceProgram(installer: string, program: string) {
  const fresh = `${program}.new`
  try {
    await copyFile(installer, fresh)
    await chmod(fresh, 0o755)
    await rename(fresh, program)
  } catch (error) {
    await rm(fresh, {force: true}).catch(() => {})
    throw Object.assign(failure("notReplaced", program), {cause: error})
  }
}

/** Starts the installer of Windows, which waits until the application has ended. */
export function startWindowsInstaller(installer: string) {
  const child = spawn(installer, ["--updated"], {detached: true, stdio: "ignore", windowsHide: false})
  child.on("error", error => console.error("[updater] installer error", error))
  child.unref()
}

/** Whether an installer can take the running program's place; else it is only shown in the file manager. */
export const canInstall = () => process.platform !== "linux" || Boolean(process.env.APPIMAGE)

/** Does what must be done before the application quits, so that the new version runs afterwards. */
export async function startInstaller(installer: string, desktop: Pick<Desktop, "openPath">) {
  const {APPIMAGE} = process.env
  if (process.platform === "win32") return startWindowsInstaller(installer)
  if (process.platform === "linux" && APPIMAGE) {
    await replaceProgram(installer, APPIMAGE)
    return startAfterEnd(APPIMAGE)
  }
  const error = await desktop.openPath(installer)
  if (error) throw failure("notStarted", error)
}
