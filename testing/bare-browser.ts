import {type ChildProcess, spawn} from "node:child_process"
import {once} from "node:events"
import {mkdtemp, rm} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {endWithRun} from "../scripts/temporary-folder.mjs"
import {findBrowser} from "../shell/browser/find-browser.mjs"

/** Start-ups are measured with real windows where there is a display. */
export const showsWindows = Boolean(process.env.DISPLAY)
export const windowFlags = showsWindows ? [] : ["--headless"]

const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []

/** The installed browser with an empty page, for measuring what our own start adds to it. */
export class BareBrowser {
  private readonly server = createServer(({url}, response) => {
    if (url === "/ready") this.onReady()
    response.setHeader("content-type", "text/html")
    response.end(url === "/" ? `<!doctype html><script>onload = () => fetch("/ready")</script>` : "")
  })
  private onReady = () => {}
  private process?: ChildProcess

  private constructor(private readonly folder: string) {}

  static async prepare() {
    const browser = new BareBrowser(await mkdtemp(join(tmpdir(), "bare-browser-")))
    browser.server.listen(0, "127.0.0.1")
    await once(browser.server, "listening")
    return browser
  }

  /** Resolves when the page is there. Each start uses the profile of the one before, as a user's does. */
  async start() {
    const address = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`
    const ready = new Promise<void>(resolve => {
      this.onReady = resolve
    })
    const profile = `--user-data-dir=${join(this.folder, "profile")}`
    const args = [profile, "--no-first-run", ...asRoot, ...windowFlags, `--app=${address}`]
    this.process = spawn(findBrowser()!, args, {stdio: "ignore"})
    endWithRun(this.process)
    await ready
  }

  async stop() {
    const {process} = this
    this.process = undefined
    if (!process) return
    const ended = once(process, "exit")
    process.kill()
    await ended
  }

  async dispose() {
    await this.stop()
    this.server.close()
    await rm(this.folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
  }
}
