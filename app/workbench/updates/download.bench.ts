/*
 * Measures how much slower a key shows in a large note while an update is downloaded and checked.
 * A local server plays both the update service and the source of the installer. Each round types
 * in calm, starts a download, types until it has ended, and keeps the ratio of the two medians.
 */
import {createHash} from "node:crypto"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import * as updater from "../../../packages/core/channels/updater"
import type {DesktopBridge} from "../../../shell"
import {median, report} from "../../../testing/bench"
import {startWorkbench} from "../../../testing/workbench"

declare const desktopBridge: DesktopBridge

const SIZE = 200_000_000
const KEYS = 60

const chunk = Buffer.alloc(1_000_000, "installer ")
const digest = createHash("sha512")
// Hashes the same 200 chunks that the server sends. The chunk length must divide SIZE evenly, or
// the bytes sent would exceed the size announced.
for (let sent = 0; sent < SIZE; sent += chunk.length) digest.update(chunk)
const sha512 = digest.digest("hex")

/** Each check offers another version, or the installer would be there already. */
let checks = 0
/**
 * GET delivers the installer, other methods get the answer to an update check.
 */
const server = createServer(async (request, response) => {
  if (request.method === "GET") {
    // Waiting for "drain" keeps the 200 MB from piling up in this process.
    for (let sent = 0; sent < SIZE; sent += chunk.length)
      if (!response.write(chunk)) await new Promise(resolve => response.once("drain", resolve))
    return response.end()
  }
  const {port} = server.address() as AddressInfo
  const file = `http://127.0.0.1:${port}/New.AppImage`
  const version = `9.0.${++checks}`
  response.end(JSON.stringify({code: 0, data: {version, enabled: true, file, size: SIZE, sha512}}))
})
await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
/**
 * 26 characters twelve times and two line breaks make 314; `repeat` cuts 3184.7 down to 3184, so
 * the note has 999,776 characters.
 */
const paragraph = `${"some words of a long note ".repeat(12)}\n\n`
const workbench = await startWorkbench({
  files: {"long.md": paragraph.repeat(1_000_000 / paragraph.length)},
  environment: {FOLIVANT_UPDATE_URL: address},
})
const {page} = workbench

/** From a key to the frame that shows it, by the page's clock: this process is busy with sending. */
async function typeKeys(isEnough = (count: number) => count >= KEYS) {
  const times: number[] = []
  while (!isEnough(times.length)) {
    await page.keyboard.insertText("x")
    times.push(
      await page.evaluate(async () => {
        await new Promise(requestAnimationFrame)
        // Measures from the latest "key" mark, which the beforeinput listener sets in the page.
        return performance.measure("shown", "key").duration
      }),
    )
  }
  return median(times)
}

const ask = (channel: {name: string}) => page.evaluate(name => desktopBridge.invoke(name), channel.name)
await workbench.open("long.md")
await page.locator(".cm-line >> visible=true").nth(2).click()
await page.evaluate(() => addEventListener("beforeinput", () => performance.mark("key"), true))
// A first run to warm up; its result is dropped.
await typeKeys()
const ratios: number[] = []
for (let round = 0; round < 5; round++) {
  const calm = await typeKeys()
  await ask(updater.check)
  let isDownloaded = false
  const downloading = ask(updater.download).then(() => (isDownloaded = true))
  // Types for as long as the download takes, so the samples cover all of it.
  const busy = await typeKeys(() => isDownloaded)
  await downloading
  ratios.push(busy / calm)
}
report("A key in a 1 MB note while 200 MB are downloaded and checked", median(ratios), 1.2)
await workbench.dispose()
server.closeAllConnections()
server.close()
process.exit()
