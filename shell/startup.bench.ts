import {type ChildProcess, spawn} from "node:child_process"
import {once} from "node:events"
import {mkdtemp, rm} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {outputFolder} from "../scripts/build.mjs"
import {compare} from "../testing/bench"
import {findBrowser} from "./browser/findBrowser.mjs"

/** Both show real windows where there is a display. */
const mode = process.env.DISPLAY ? [] : ["--headless"]
const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []

const folder = await mkdtemp(join(tmpdir(), "startup-"))
let pageReady = () => {}
const server = createServer(({url}, response) => {
  if (url === "/ready") pageReady()
  response.setHeader("content-type", "text/html")
  response.end(url === "/" ? `<!doctype html><script>onload = () => fetch("/ready")</script>` : "")
}).listen(0, "127.0.0.1")
await once(server, "listening")

const ended = (child: ChildProcess) => new Promise(resolve => child.once("exit", resolve))

/** Each starts with the profile of the run before, as a user's second start does. */
async function startBareBrowser() {
  const page = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const ready = new Promise<void>(resolve => {
    pageReady = resolve
  })
  const flags = [`--user-data-dir=${join(folder, "bare")}`, "--no-first-run", ...asRoot, ...mode]
  running = spawn(findBrowser()!, [...flags, `--app=${page}`], {stdio: "ignore"})
  await ready
}

async function startApplication() {
  running = spawn(process.execPath, [join(outputFolder, "host/main.js")], {
    env: {
      ...process.env,
      ...{HOME: folder, XDG_CONFIG_HOME: folder, APPDATA: folder},
      FOLIVANT_BROWSER_ARGUMENTS: mode.join(" "),
      // Both show an empty page: how long the workbench itself takes is another question.
      FOLIVANT_APP_PAGE: "../shell/blank.html",
    },
    stdio: ["ignore", "pipe", "inherit"],
  })
  await new Promise<void>(resolve =>
    running!.stdout!.on("data", text => String(text).includes("document loaded") && resolve()),
  )
}

let running: ChildProcess | undefined
const stop = async () => {
  const end = ended(running!)
  running!.kill()
  await end
}

await compare({
  name: "start-up: from the process to a ready page, against the bare browser",
  ours: startApplication,
  bare: startBareBrowser,
  after: stop,
  limit: 1.5,
  rounds: 7,
})
server.close()
await rm(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
