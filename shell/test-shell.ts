/*
 * Starts the real shell for tests, with its data in a temporary folder, and helps to open windows
 * and to wait for a condition. The build comes first because startShell reads its scripts from the
 * output folder at once. The data folder has to be set before the lock is taken, and stop ends the
 * shell before it deletes the folder.
 */
import {mkdtemp, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {buildStale, outputFolder} from "../scripts/build.mjs"
import {startShell} from "./start-shell"
import type {ShellWindow, WindowOptions} from "./types"

export interface TestShell {
  shell: ReturnType<typeof startShell>
  folder: string
  openWindow(options?: Partial<WindowOptions>): Promise<ShellWindow>
  stop(): Promise<void>
}

/** The shell itself in this process, with a browser of its own and no application around it. */
export async function startTestShell({
  isHeaded = false,
  canBeName = (_name: string): boolean => true,
} = {}): Promise<TestShell> {
  await buildStale(["shell"])
  process.env.FOLIVANT_BROWSER_ARGUMENTS = isHeaded ? "" : "--headless"
  const folder = await mkdtemp(join(tmpdir(), "shell-test-"))
  const shell = startShell({name: "Shell test", version: "1.2.3", resources: outputFolder, canBeName})
  shell.app.setUserDataFolder(join(folder, "data"))
  await shell.app.acquireLock()
  await shell.app.start()
  return {
    shell,
    folder,
    async openWindow(options) {
      const window = shell.windows.create({
        title: "Test window",
        bounds: {x: 100, y: 100, width: 800, height: 600},
        ...options,
      })
      await window.loadPage("../shell/blank.html")
      return window
    },
    async stop() {
      await shell.app.stop()
      await rm(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
    },
  }
}

/** Waits until something is true and answers it. */
export async function until<Value>(
  look: () => Value | undefined | false | Promise<Value | undefined | false>,
) {
  // Looks about every 10 ms for up to 15 seconds. The clock is read only between looks, so a slow
  // one is let finish. Values such as 0 or an empty string count as not there yet.
  for (const end = Date.now() + 15_000; Date.now() < end; await sleep(10)) {
    const value = await look()
    if (value) return value
  }
  throw new Error(`Waited in vain for: ${look}`)
}
