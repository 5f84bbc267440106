import {mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join, resolve} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {pathToFileURL} from "node:url"
import {Browser, type BrowserOptions} from "../browser/browser"
import type {Session} from "../browser/connection"
import {snapFolder} from "../browser/find-browser.mjs"
import type {Printing, PrintSource} from "../types"

/** A4 in inches. */
const paper = {paperWidth: 210 / 25.4, paperHeight: 297 / 25.4}
/** How long the document itself may take to arrive, in milliseconds. */
const documentLimit = 10_000
/** What is waited for before printing, and how long at most, in milliseconds. */
const waits = [
  {
    limit: 6000,
    expression: `Promise.all(Array.from(document.images, image => {
      image.loading = "eager"
      return image.decode().catch(() => {}) // a broken image holds nothing up
    }))`,
  },
  {limit: 2000, expression: "document.fonts.ready"},
]

/**
 * Prints in a browser of its own that nobody sees: a window's page can hang or be hidden, and neither may
 * hold up or change what is printed.
 */
export class BrowserPrinting implements Printing {
  /** @param limit how long all of it may take, in milliseconds */
  constructor(
    private readonly options: () => Omit<BrowserOptions, "profile" | "extraArguments">,
    private readonly limit = 180_000,
  ) {}

  async toPdf({file, html, prepare = ""}: PrintSource, {signal: givenSignal}: {signal?: AbortSignal} = {}) {
    givenSignal?.throwIfAborted()
    const timeout = AbortSignal.timeout(this.limit)
    const signal = givenSignal ? AbortSignal.any([givenSignal, timeout]) : timeout
    const options = this.options()
    const folder = await mkdtemp(join(snapFolder(options.program) ?? tmpdir(), "print-"))
    const browser = new Browser({
      ...options,
      profile: join(folder, "profile"),
      // What is printed may read any file, so none of its scripts run, in no frame.
      extraArguments: ["--headless", "--blink-settings=scriptEnabled=false"],
    })
    const stop = () => void browser.stop()
    signal.addEventListener("abort", stop)
    try {
      const path = file === undefined ? join(folder, "document.html") : resolve(file)
      if (file === undefined) await writeFile(path, html ?? "")
      await browser.start()
      return await print(await openPage(browser, pathToFileURL(path).href), prepare)
    } catch (error) {
      signal.throwIfAborted()
      throw error
    } finally {
      signal.removeEventListener("abort", stop)
      await browser.stop()
      await rm(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
    }
  }
}

async function openPage(browser: Browser, url: string): Promise<Session> {
  const {connection} = browser
  const {targetId} = await connection.browser.send("Target.createTarget", {
    url: "about:blank",
    width: 794,
    height: 1123,
  })
  const {sessionId} = await connection.browser.send("Target.attachToTarget", {targetId, flatten: true})
  const page = connection.session(sessionId)
  await page.send("Page.enable")
  const arrived = new Promise<void>(done => page.on("Page.domContentEventFired", () => done()))
  const {errorText} = await page.send("Page.navigate", {url})
  if (errorText) throw new Error(`The document could not be loaded: ${errorText}`)
  await atMost(documentLimit, arrived)
  return page
}

const atMost = (limit: number, work: Promise<unknown>) =>
  Promise.race([work, sleep(limit, undefined, {ref: false})])

async function print(page: Session, prepare: string): Promise<Uint8Array> {
  await page.send("Emulation.setEmulatedMedia", {media: "print"})
  for (const {limit, expression} of [...waits, {limit: 2000, expression: prepare}])
    await atMost(limit, page.send("Runtime.evaluate", {expression, awaitPromise: true}))
  const {stream} = await page.send("Page.printToPDF", {
    ...{...paper, printBackground: true, transferMode: "ReturnAsStream"},
  })
  const parts: Buffer[] = []
  for (;;) {
    const {data, base64Encoded, eof} = await page.send("IO.read", {handle: stream!, size: 2 ** 20})
    parts.push(Buffer.from(data, base64Encoded ? "base64" : "utf8"))
    if (eof) return new Uint8Array(Buffer.concat(parts))
  }
}
