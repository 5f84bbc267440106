/*
 * Measures how long the built application takes from its process to a loaded page, and compares
 * that with a bare browser. Each start makes a new process, stop ends whichever side ran, and the
 * folder that stands in for the user's home goes after the comparison.
 */
import {type ChildProcess, spawn} from "node:child_process"
import {once} from "node:events"
import {mkdtemp, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {outputFolder} from "../scripts/build.mjs"
import {BareBrowser, windowFlags} from "../testing/bare-browser"
import {compare} from "../testing/bench"

const folder = await mkdtemp(join(tmpdir(), "startup-"))
const bare = await BareBrowser.prepare()
let application: ChildProcess | undefined

async function startApplication() {
  application = spawn(process.execPath, [join(outputFolder, "host/main.cjs")], {
    env: {
      ...process.env,
      HOME: folder,
      XDG_CONFIG_HOME: folder,
      APPDATA: folder,
      FOLIVANT_BROWSER_ARGUMENTS: windowFlags.join(" "),
      // Both show an empty page: how long the workbench itself takes is another question.
      FOLIVANT_APP_PAGE: "../shell/blank.html",
    },
    stdio: ["ignore", "pipe", "inherit"],
  })
  // The listener stays after the promise has settled and goes on emptying the pipe, so the
  // application cannot stall on a full one.
  await new Promise<void>(resolve =>
    application!.stdout!.on("data", text => String(text).includes("document loaded") && resolve()),
  )
}

async function stop() {
  await bare.stop()
  if (!application) return
  // Listens before the kill, so the exit cannot be missed; awaiting it keeps the old process from
  // overlapping what comes next.
  const ended = once(application, "exit")
  application.kill()
  application = undefined
  await ended
}

await compare({
  name: "start-up: from the process to a ready page, against the bare browser",
  ours: startApplication,
  bare: () => bare.start(),
  after: stop,
  limit: 1.5,
  rounds: 7,
})
await bare.dispose()
await rm(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
