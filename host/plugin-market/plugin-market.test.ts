import {mkdir, mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {createServer, type Server, type ServerResponse} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {strToU8, zipSync} from "fflate"
import {afterEach, beforeAll, beforeEach, describe, expect, it} from "vitest"
import {replaceServiceConfig, serviceConfig} from "../../config/folivant-services"
import {publishPlugin} from "../../dev/services/market.mjs"
import * as channels from "../../packages/core/channels/plugin-market"
import {buildStale, outputFolder} from "../../scripts/build.mjs"
import {zipPackage} from "../../scripts/pack-plugin.mjs"
import {writePackage} from "../../testing/plugin-package"
import {createStandInShell, type StandInWindow} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {createPackageCheck} from "../plugin-packages"
import {createRegionStore} from "../region"
import {registerPluginMarketIpc} from "./requests"
import {themePreviewDataUrl} from "./theme-preview"

/**
 * Taken before a test points the configuration at its own server, so that it can be put back
 * afterwards. One test also uses it to get a market that isn't configured.
 */
const shipped = structuredClone(serviceConfig)
let market: string
let server: Server
/** Paths that were asked for. */
let asked: string[]
/** Plays a server that misbehaves: answers true for what it has answered. */
let interfere: (path: string, response: ServerResponse) => boolean
let desktop: ReturnType<typeof createStandInShell>
let window: StandInWindow

// The package check below is given the path of a worker in the build's output folder, so the host
// has to be built before a package can be checked.
beforeAll(() => buildStale(["host"]))

beforeEach(async () => {
  market = await mkdtemp(join(tmpdir(), "folivant-market-"))
  asked = []
  interfere = () => false
  server = createServer(async (request, response) => {
    // Without the leading slash the path is relative to the market folder, and tests can compare
    // it as it is.
    const path = request.url!.slice(1)
    // Noted before `interfere` has its say, so that a test can wait for a request that nobody has
    // answered yet.
    asked.push(path)
    if (interfere(path, response)) return
    // A file that can't be read becomes a 404. An empty file is still a Buffer, which is truthy,
    // and so gets its 200.
    const content = await readFile(join(market, path)).catch(() => undefined)
    response.writeHead(content ? 200 : 404).end(content)
  })
  // Port 0 lets the system pick a free one. The number is known only once the server listens, so
  // the address can't be put together earlier.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  // Both regions lead to the same server: whichever is chosen, the tests see the same market.
  replaceServiceConfig({resourceBases: {global: address, china: address}})

  desktop = createStandInShell()
  const {shell, userData} = desktop
  const {app, dialogs} = shell
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  // `pluginFolder` promises a folder that is ready for use, but the function passed below only
  // names it.
  await mkdir(join(userData, "remote-plugins"))
  registerPluginMarketIpc({
    ipc,
    app,
    dialogs,
    networkRegion: createRegionStore(userData, ipc, async () => false),
    checkPackage: createPackageCheck(join(outputFolder, "host/package.worker.js")),
    pluginFolder: async () => join(userData, "remote-plugins"),
    bundledPlugins: join(userData, "bundled-plugins"),
  })
  window = desktop.createWindow()
})
afterEach(async () => {
  replaceServiceConfig(shipped)
  // A test may leave a request unanswered or a connection open. `close` alone takes no new
  // connections but waits for the active ones.
  server.closeAllConnections()
  server.close()
  await Promise.all([market, desktop.userData].map(folder => rm(folder, {recursive: true})))
})

const ask = ({name}: {name: string}, ...args: unknown[]) => desktop.invoke(window, name, ...args)
const installed = (...names: string[]) => join(desktop.userData, "remote-plugins", ...names)
/**
 * The default is evaluated at each call, so it is the window of the running test. Messages of
 * other channels are left out.
 */
const progress = (at = window) =>
  at.messages
    .filter(({channel}) => channel === channels.progress.name)
    .map(({args}) => args[0] as channels.PluginDownloadProgress)

async function publish(manifest: Record<string, unknown> = {}, files?: Record<string, string | Uint8Array>) {
  // One folder for each id, so that several plugins can be published into the same market.
  const folder = join(market, "packed", String(manifest.id ?? "sample"))
  // Files of an earlier call with the same id would otherwise be packed again.
  await rm(folder, {recursive: true, force: true})
  await writePackage(folder, manifest, files)
  await publishPlugin(market, folder)
}

/** Changes what the market says about the newest release of "sample". */
async function changeRelease(changes: Record<string, unknown>) {
  const path = join(market, "plugins/sample/latest.json")
  // The changes are laid over the published record while the archive stays as it was. That is how
  // a test makes the two disagree.
  await writeFile(path, JSON.stringify({...JSON.parse(await readFile(path, "utf8")), ...changes}))
}

describe("a download", () => {
  it("installs the newest release and tells every window how far it is", async () => {
    await writePackage(installed("sample"), {version: "1.0.0"})
    // The bytes vary, as index 16 gives 256 >> 7 = 2 and index 32 gives 8, with larger results cut
    // to a byte. So the archive doesn't shrink to almost nothing, as half a million zeros would.
    await publish({}, {"large.bin": new Uint8Array(500_000).map((_, index) => (index * index) >> 7)})
    const other = desktop.createWindow()
    await ask(channels.download, "sample")
    const phases = progress().map(({phase}) => phase)
    // How many "downloading" messages lie between depends on how the transfer is cut up, so just
    // the first phase and the last two are compared.
    expect([phases[0], ...phases.slice(-2)]).toEqual(["downloading", "verifying", "complete"])
    expect(progress(other)).toEqual(progress())
    expect(progress().at(-1)!.received).toBe(progress().at(-1)!.total)
    // Also shows that neither the `.import.pending-` folder nor the `.sample.old-` one is left
    // beside the plugin.
    expect(await readdir(installed())).toEqual(["sample"])
    expect(await readFile(installed("sample/manifest.json"), "utf8")).toContain('"1.2.0"')

    // The same request again, within the minute for which market texts are remembered: one message
    // suffices and the server isn't asked at all.
    window.messages.length = 0
    asked = []
    await ask(channels.download, "sample")
    expect(progress()).toHaveLength(1)
    expect(asked).toEqual([])
  })

  // Promises 5000 bytes, sends two and then drops the connection. The status is a good 200, so the
  // failure comes while the body is read, after `fetchLogged` has already returned the response.
  const breakOff = (path: string, response: ServerResponse) => {
    if (!path.endsWith(".zip")) return false
    response.writeHead(200, {"content-length": 5000}).write("PK")
    setTimeout(() => response.destroy(), 10)
    return true
  }

  // Each row holds a part of the expected message, the expected code and the step that spoils the
  // market. The size 209,715,201 is one byte more than 200 * 2 ** 20. A declared size of 90,000 is
  // more than the archive has, so the transfer runs to its end and fails at the checksum; a size
  // of 7 is less, so it fails during the transfer.
  it.each<[string, string, () => unknown]>([
    ["version-index: Error: Invalid release index", "PACKAGE_INVALID", () => changeRelease({size: 0})],
    [
      "version-index: Error: Invalid release index",
      "PACKAGE_INVALID",
      () => changeRelease({size: 209_715_201}),
    ],
    [
      "Unexpected download URL",
      "PACKAGE_INVALID",
      () => changeRelease({downloadUrl: "https://a.example/x.zip"}),
    ],
    [
      "version-index: Error: Plugin sample requires Folivant >= 9.0.0 and host API 1 (current 1.0.0)",
      "PACKAGE_INCOMPATIBLE",
      () => changeRelease({minAppVersion: "9.0.0"}),
    ],
    [
      "archive-download: Error: Download checksum mismatch",
      "PACKAGE_INVALID",
      () => changeRelease({size: 90_000}),
    ],
    [
      "archive-download: Error: Download exceeds declared size",
      "PACKAGE_INVALID",
      () => changeRelease({size: 7}),
    ],
    ["Package identity mismatch", "PACKAGE_INVALID", () => changeRelease({version: "1.3.0"})],
    ["archive-download", "NETWORK_FAILED", () => (interfere = breakOff)],
    ["version-index", "NETWORK_FAILED", () => rm(join(market, "plugins/sample/latest.json"))],
  ])("fails, and the installed copy stays: %s", async (message, code, spoil) => {
    await publish()
    // For the row with version 1.3.0: the archive of 1.2.0 also lies under the newer name. The
    // download then finds a file, and it is the manifest inside that gives the mismatch away.
    const versions = join(market, "plugins/sample/versions")
    await mkdir(join(versions, "1.3.0"))
    await writeFile(
      join(versions, "1.3.0/sample-1.3.0.zip"),
      await readFile(join(versions, "1.2.0/sample-1.2.0.zip")),
    )
    // An older copy gives the download something to replace, and the last check something that
    // must have stayed.
    await writePackage(installed("sample"), {version: "1.0.0"})
    // Comes after `publish`, which would write a correct record over the spoiled one.
    await spoil()
    await expect(ask(channels.download, "sample")).rejects.toMatchObject({
      message: expect.stringContaining(message),
      code,
    })
    // The failure has to arrive twice: as the rejection of the request, and as the last progress
    // message.
    expect(progress().at(-1)).toMatchObject({phase: "error", error: expect.stringContaining(message)})
    expect(await readdir(installed())).toEqual(["sample"])
    expect(await readFile(installed("sample/manifest.json"), "utf8")).toContain('"1.0.0"')
  })

  it("runs once at a time for a plugin, and keeps out an import of the same one", async () => {
    await publish()
    // Does nothing until the archive is asked for; from then on it ends the held request with a
    // 404.
    let release = () => {}
    interfere = (path, response) => {
      if (!path.endsWith(".zip")) return false
      release = () => response.writeHead(404).end()
      return true
    }
    const running = ask(channels.download, "sample")
    // The rejection is awaited only in the last line. A handler from the start keeps it from
    // counting as unhandled should an expectation before that fail.
    running.catch(() => {})
    // Until the archive has been asked for, `release` has no response to end.
    await expect.poll(() => asked.some(path => path.endsWith(".zip"))).toBe(true)
    await expect(ask(channels.download, "sample")).rejects.toThrow("Plugin download already running: sample")
    // An import names no expected package, and for such calls the installer looks whether the id
    // is among those being downloaded.
    desktop.chosenFiles = [join(market, "plugins/sample/versions/1.2.0/sample-1.2.0.zip")]
    await expect(ask(channels.importArchive)).rejects.toThrow("Plugin download already running: sample")
    release()
    await expect(running).rejects.toThrow("HTTP 404")
  })
})

describe("a local archive", () => {
  const choose = async (archive: Uint8Array) => {
    desktop.chosenFiles = [join(market, "chosen.zip")]
    await writeFile(desktop.chosenFiles[0]!, archive)
    return ask(channels.importArchive)
  }

  it("is installed in the place of the present copy, and removed again", async () => {
    // No file has been chosen yet: closing the dialog is no failure, and the answer is null.
    expect(await ask(channels.importArchive)).toBeNull()
    // The extra file shows whether the old folder is replaced or merely written over.
    await writePackage(installed("sample"), {version: "1.0.0"}, {"old.txt": ""})
    await writePackage(join(market, "packed"))
    expect(await choose(await zipPackage(join(market, "packed")))).toBe("sample")
    expect(await readdir(installed("sample"))).not.toContain("old.txt")

    await ask(channels.remove, "sample")
    // Removing what is already gone succeeds, as `rm` is called with `force`.
    await ask(channels.remove, "sample")
    // The id becomes part of a path, and this one would lead out of the plugin folder. It is
    // refused before the path is built.
    await expect(ask(channels.remove, "../x")).rejects.toThrow("Invalid plugin ID")
    expect(await readdir(installed())).toEqual([])
  })

  it("leaves nothing behind when it holds no plugin, or one for a newer application", async () => {
    // The application here has version 1.0.0, so this package is sound but asks for a newer one.
    await writePackage(join(market, "packed"), {minAppVersion: "2.0.0"})
    const newer = await zipPackage(join(market, "packed"))
    // In turn: a ZIP without a manifest, one whose manifest isn't JSON, bytes that are no ZIP, and
    // the sound package for a newer application.
    for (const [archive, code] of [
      [zipSync({"notes/a.md": strToU8("# A")}), "PACKAGE_INVALID"],
      [zipSync({"manifest.json": strToU8("{")}), "PACKAGE_INVALID"],
      [strToU8("text"), "PACKAGE_INVALID"],
      [newer, "PACKAGE_INCOMPATIBLE"],
    ] as const)
      await expect(choose(archive)).rejects.toMatchObject({code})
    expect(await readdir(installed())).toEqual([])
    // The language is looked up when a request fails, so the change takes effect at once. The
    // sentence is translated, while the technical words in brackets stay English.
    desktop.shell.dialogs.looks.set(window as never, {language: "zh-CN", colorScheme: "light"})
    await expect(choose(newer)).rejects.toThrow(/^此插件需要其他版本的 Folivant。 \(Plugin sample requires/)
  })
})

describe("the catalogue", () => {
  // Nothing but the signature a PNG begins with, which is enough for a check that goes by the
  // first bytes.
  const png = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
  const theme = {id: "dusk", mode: "dark", apiVersion: 1, stylesheet: "style.css", previewImage: "dusk.png"}

  it("lists the plugins with their pictures, and asks again only after a while", async () => {
    await publish({fileIcon: "icon.svg"}, {"icon.svg": "<svg/>"})
    await publish({id: "dusk", kind: "theme", theme}, {"style.css": "", "dusk.png": png})
    // Its icon doesn't exist and its preview is text under the name of a PNG. Neither may keep the
    // plugin out of the list.
    await publish(
      {id: "bare", kind: "theme", theme, fileIcon: "none.svg"},
      {"style.css": "", "dusk.png": "text"},
    )
    const catalog = (await ask(channels.catalog)) as Record<string, unknown>[]
    const byId = Object.fromEntries(catalog.map(entry => [entry.id, entry]))
    expect(byId.sample).toMatchObject({name: "Sample", iconSvg: "<svg/>"})
    expect(byId.dusk).toMatchObject({
      iconSvg: "",
      theme: {...theme, previewDataUrl: `data:image/png;base64,${png.toString("base64")}`},
    })
    expect(byId.bare).toMatchObject({iconSvg: "", theme})
    asked = []
    await ask(channels.catalog)
    // Failures aren't remembered, so the missing icon and the false picture may be asked for
    // again. Everything else has to come from memory.
    expect(asked.filter(path => !/none\.svg|dusk\.png/.test(path))).toEqual([])
  })

  it("isn't taken for the login page of a network, and is there right after the login", async () => {
    await publish()
    // The page comes with status 200, so it passes as a fetched text and is found out only when
    // parsed as JSON. It is then forgotten, and the second request needn't wait for the minute to
    // end.
    interfere = (_path, response) => {
      response.writeHead(200, {"content-type": "text/html"}).end("<!doctype html><h1>Please log in</h1>")
      return true
    }
    await expect(ask(channels.catalog)).rejects.toMatchObject({code: "NETWORK_FAILED"})
    interfere = () => false
    expect(await ask(channels.catalog)).toMatchObject([{id: "sample"}])
  })

  it("fails as a whole when a record is wrong, and plainly when there is no market", async () => {
    await publish()
    // One id with a capital letter is enough to fail the whole catalogue, though "sample" beside
    // it is valid.
    await writeFile(join(market, "plugins/index.json"), '["sample", "Other"]')
    await expect(ask(channels.catalog)).rejects.toThrow("Invalid plugin catalog index")
    replaceServiceConfig(shipped)
    await expect(ask(channels.catalog)).rejects.toMatchObject({code: "NOT_CONFIGURED"})
  })
})

it("takes theme previews only for what they are", () => {
  // latin1 turns each character into one byte; in UTF-8, "\xff" would become two.
  const bytes = (text: string) => new Uint8Array(Buffer.from(text, "latin1"))
  expect(themePreviewDataUrl(bytes("\xff\xd8\xff"), "/a.JPEG")).toMatch(/^data:image\/jpeg;base64,/)
  // The four characters after "RIFF" stand where a WebP file has its length. "RIFF" alone, as in
  // the next line, isn't enough, since other formats begin with it too.
  expect(themePreviewDataUrl(bytes("RIFF1234WEBP"), "/a.webp")).toMatch(/^data:image\/webp;base64,/)
  expect(() => themePreviewDataUrl(bytes("RIFF"), "/a.webp")).toThrow("Invalid WebP preview")
  expect(() => themePreviewDataUrl(bytes("x"), "/a.gif")).toThrow("Unsupported theme preview format")
  expect(() => themePreviewDataUrl(bytes(""), "/a.png")).toThrow("Theme preview is empty")
})

it("names the plugins that ship with the application", async () => {
  // The setup creates no folder of bundled plugins, and that counts as having none.
  expect(await ask(channels.shipped)).toEqual([])
  for (const folder of ["bundled-plugins", "remote-plugins"])
    await writePackage(join(desktop.userData, folder, "sample"))
  expect(await ask(channels.shipped)).toEqual(["sample"])
})
