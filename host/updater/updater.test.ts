/*
 * Runs the updater against a local HTTP server and a temporary folder, with stubs for the desktop,
 * region, statistics and quitting. The server answers a POST with the current offer and leaves a
 * GET to sendInstaller, so a test plays another service by assigning those two variables. Folder,
 * server and updater are made anew before each test. Announcements and offers land in the same
 * list of statuses, in the order they come.
 */
import {createHash} from "node:crypto"
import {mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {createServer, type Server, type ServerResponse} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {replaceServiceConfig} from "../../config/folivant-services"
import type {UpdateInfo} from "../../packages/core/channels/updater"
import {Updater} from "./updater"

/**
 * 450,000 bytes, a size at which a few bytes still round to 0 percent.
 */
const installer = Buffer.from("installer".repeat(50_000))
const sha512 = createHash("sha512").update(installer).digest("hex")

let folder: string
let server: Server
let address: string
let offer: UpdateInfo
let sendInstaller: (response: ServerResponse) => void
let transfers: number
let asked: Record<string, unknown>
const statuses: {state: string; progress?: number}[] = []
const quitAfter = vi.fn<(step: () => Promise<void>) => Promise<void>>()
const revealFile = vi.fn()
let updater: Updater

/**
 * Another updater on the same folder shares nothing with the first but the files, which is how the
 * tests play a restart.
 */
const open = (isPackaged = true) =>
  new Updater({
    folder: join(folder, "updates"),
    app: {version: "1.0.0", isPackaged},
    desktop: {openPath: async () => "", revealFile},
    region: {runInRegion: operation => operation("github")},
    usage: {count: () => {}, isEnabled: async () => true},
    // A failing identity must not stop a check; the installation's id is just left out of the
    // request.
    identity: () => Promise.reject(new Error("no machine id")),
    announce: status => statuses.push(status),
    offer: status => statuses.push(status),
    quitAfter,
  })
const files = async () => (await readdir(join(folder, "updates"))).sort()

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-updater-"))
  transfers = 0
  statuses.length = 0
  quitAfter.mockReset()
  sendInstaller = response => response.end(installer)
  server = createServer(async (request, response) => {
    response.setHeader("connection", "close")
    if (request.method === "GET") {
      transfers++
      return sendInstaller(response)
    }
    let text = ""
    for await (const chunk of request) text += chunk
    asked = JSON.parse(text)
    response.end(JSON.stringify({code: 0, data: offer}))
  })
  // Port 0 lets the system pick a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  replaceServiceConfig({updateUrl: address})
  // Keeps the tests independent of the surrounding environment: an empty value counts as not
  // running from an AppImage.
  vi.stubEnv("APPIMAGE", "")
  offer = {
    version: "1.1.0",
    enabled: true,
    file: `${address}New-1.1.0.AppImage`,
    size: installer.length,
    sha512,
  }
  updater = open()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  replaceServiceConfig({updateUrl: ""})
  // The test of a silent connection never ends its response, so open connections have to be cut
  // here.
  server.closeAllConnections()
  server.close()
  await rm(folder, {recursive: true})
})

it("downloads an offered version once, and finds it again after a restart", async () => {
  expect(await updater.check()).toMatchObject({version: "1.1.0"})
  expect(asked).toEqual({version: "1.0.0", platform: process.platform, arch: process.arch, automatic: false})
  // The second call comes while the first is running and must join it: same path, one transfer.
  const [first, second] = await Promise.all([updater.download(), updater.download()])
  expect([first, transfers]).toEqual([second, 1])
  expect(await readFile(first)).toEqual(installer)
  // Whole percentages from 0 to 100 make 101 values, and a repeated one isn't announced again.
  expect(statuses.filter(({state}) => state === "downloading").length).toBeLessThanOrEqual(101)
  expect(statuses.at(-1)).toMatchObject({state: "downloaded", progress: 100})

  // The check has to come first, because a stored installer is accepted only when it matches the
  // offer. The count of transfers stays at 1.
  updater = open()
  await updater.check()
  expect([await updater.download(), transfers]).toEqual([first, 1])

  // A new version makes the earlier installer unusable at once, though its file is removed only by
  // the next download.
  offer = {...offer, version: "v1.2.0", file: `${address}New-1.2.0.AppImage`}
  expect(await updater.check()).toMatchObject({version: "1.2.0"})
  await expect(updater.install()).rejects.toThrow("download the update first")
  await updater.download()
  expect(await files()).toEqual(["New-1.2.0.AppImage", "pending-update.json"])
})

it("keeps no installer that isn't the offered one", async () => {
  // Each row holds a change to the offer, the way the server sends the file, and a part of the
  // expected message. The first row alters one byte and keeps the length, so only the checksum can
  // tell; the second is one byte short.
  const wrong: [Partial<UpdateInfo>, typeof sendInstaller, string][] = [
    [{}, response => response.end(Buffer.from(installer).fill(0, 9, 10)), "could not be verified"],
    [{}, response => response.end(installer.subarray(1)), "size of the update"],
    [{}, response => response.writeHead(404).end(), "HTTP 404"],
    [
      {},
      response => response.writeHead(200, {"content-length": 9}).write("x", () => response.destroy()),
      "interrupted",
    ],
    [{sha512: "short"}, sendInstaller, "no valid SHA-512"],
    [{file: "file:///etc/passwd"}, sendInstaller, "address of the update"],
    [{file: `${address}auto-update.json`}, sendInstaller, "address of the update"],
    [{file: `${address}..%2Fx`}, sendInstaller, "address of the update"],
    [{file: address, version: "../x"}, sendInstaller, "address of the update"],
    [{enabled: false}, sendInstaller, "no update"],
    [{enabled: false, version: undefined}, sendInstaller, "no update"],
  ]
  const good = offer
  for (const [change, send, message] of wrong) {
    offer = {...good, ...change}
    sendInstaller = send
    await updater.check()
    await expect(updater.download(), JSON.stringify(change)).rejects.toThrow(message)
    // Some rows fail before the folder exists, hence the empty list. The updater's own JSON files
    // may stay.
    expect((await files().catch(() => [])).filter(name => !name.endsWith(".json"))).toEqual([])
    // Were the encoded slash in "..%2Fx" decoded, the file would land here, beside the updates
    // folder.
    expect(await readdir(folder)).not.toContain("x")
  }
})

it("gives up a connection that has fallen silent, so that the next attempt begins anew", async () => {
  const send = sendInstaller
  sendInstaller = response => response.writeHead(200, {"content-length": installer.length}).write("inst")
  await updater.check()
  // Faked only after the check is done, and only for timeouts, so that the advance below sets off
  // the download's own timer.
  vi.useFakeTimers({toFake: ["setTimeout", "clearTimeout"]})
  const download = updater.download()
  // The download may fail before the expectation below is attached; without this handler that
  // would count as an unhandled rejection.
  download.catch(() => {})
  // Four of 450,000 bytes round to 0 percent, which is still announced because it is the first
  // value. By then the timer was restarted by the chunk.
  await vi.waitFor(() => expect(statuses.at(-1)?.state).toBe("downloading"))
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await expect(download).rejects.toThrow("interrupted")
  sendInstaller = send
  expect(await readFile(await updater.download())).toEqual(installer)
})

it("installs only what is still whole, and goes on when that fails", async () => {
  await updater.check()
  const path = await updater.download()
  // A new updater has no installer yet, and that is checked before the question whether the
  // application is packaged.
  await expect(open(false).install()).rejects.toThrow("download the update first")
  if (process.platform === "linux") {
    // With APPIMAGE empty there is no program to replace, so the file is only shown and nothing
    // quits.
    await updater.install()
    expect(revealFile).toHaveBeenCalledWith(path)
    expect(quitAfter).not.toHaveBeenCalled()

    const program = join(folder, "Folivant.AppImage")
    await writeFile(program, "old")
    vi.stubEnv("APPIMAGE", program)
    // The stub rejects without running the step it was given, so the old program must be
    // untouched.
    quitAfter.mockRejectedValueOnce(new Error("cancelled"))
    await expect(updater.install()).rejects.toThrow("cancelled")
    expect(await readFile(program, "utf8")).toBe("old")
  }
  // Same length, one byte changed after the download had been verified: installing has to read the
  // file again to notice. The cancelled attempt before must not have forgotten the installer.
  await writeFile(path, Buffer.from(installer).fill(0, 9, 10))
  await expect(updater.install()).rejects.toThrow("download it again")
})

it("offers by itself only what the user wants to hear of", async () => {
  await updater.checkAutomatically()
  expect(asked.automatic).toBe(true)
  expect(statuses).toMatchObject([{state: "available", automatic: true, info: {version: "1.1.0"}}])

  await updater.skipVersion("1.1.0")
  await updater.checkAutomatically()
  // This version isn't skipped, so only the switched-off choice can keep the next check quiet.
  offer.version = "1.2.0"
  await updater.choices.setLooksForUpdates(false)
  await updater.checkAutomatically()
  expect(statuses).toHaveLength(1)
})

it("skips a version only where nobody asked, and remembers a hundred of them", async () => {
  await updater.check()
  // Only the version on offer can be skipped through the updater.
  await expect(updater.skipVersion("9.9.9")).rejects.toThrow("Invalid update version")
  await updater.skipVersion("1.1.0")
  expect(await open().choices.isSkipped("v1.1.0")).toBe(true)
  // With 1.1.0 already stored these make 101, so the oldest, 1.1.0, drops out.
  for (let index = 0; index < 100; index++) await updater.choices.skip(`2.0.${index}`)
  expect(await updater.choices.isSkipped("1.1.0")).toBe(false)
  await updater.choices.setLooksForUpdates(false)
  expect(await open().choices.looksForUpdates()).toBe(false)
})
