/*
 * Runs the plugin store against a real folder on the disk and a page host whose answers the tests
 * steer through module variables. Before each test the host, its answers and the plugin folder are
 * set up anew. putOnDisk then installs plugins by writing their folders, and startWindow builds a
 * store that reads them. Several windows in one test share folder and settings, which serves for
 * restarts as well as for messages between windows. The last test calls the catalog functions
 * directly and needs no window.
 */
import {mkdir, readFile, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, setActivePinia} from "pinia"
import {beforeEach, expect, it, vi} from "vitest"
import {codedError} from "../../../packages/core"
import * as application from "../../../packages/core/channels/application"
import * as market from "../../../packages/core/channels/plugin-market"
import * as region from "../../../packages/core/channels/region"
import * as updater from "../../../packages/core/channels/updater"
import {startPageHost} from "../../../testing/page-host"
import {documentLifecycle, documentsApi} from "../../services"
import {useAppStore} from "../app-store"
import {availableUpdate, mergeCatalogManifests} from "./catalog"
import {usePluginMarketStore} from "./plugin-market"

// Vitest hoists this above the imports, so the stores get the mocked module from the start.
vi.mock("../../themes/apply-theme")

let host: ReturnType<typeof startPageHost>
/**
 * A function, so that a test can make the question fail as well as change the answer.
 */
let appVersion: () => string
/** What the market has, or why it can't be read. */
let offered: Record<string, unknown>[] | Error
/**
 * The id whose download fails, if any.
 */
let undownloadable: string | undefined

/**
 * The id also makes the ending: "draw" opens ".draw". Plugins aren't enabled by default here, so a
 * test that wants one to run has to say so in "more".
 */
const manifestOf = (id: string, more: object = {}) => ({
  id,
  name: id,
  version: "1.0.0",
  supportedExtensions: [`.${id}`],
  runtimeEntry: "plugin.js",
  ...more,
})

/**
 * Writing the same id again replaces the whole manifest, including fields from an earlier "more",
 * and leaves other files in place.
 */
async function putOnDisk(id: string, more: object = {}, files: Record<string, string> = {}) {
  const folder = join(host.folder, "remote-plugins", id)
  await mkdir(folder, {recursive: true})
  await writeFile(join(folder, "manifest.json"), JSON.stringify(manifestOf(id, more)))
  for (const [name, text] of Object.entries(files)) await writeFile(join(folder, name), text)
}

/**
 * A new Pinia for each window keeps their stores apart in memory. The settings are loaded before
 * the plugin store is made, as they hold its lists of installed and enabled ids. The refresh
 * leaves the market out; a test that needs it asks again.
 */
async function startWindow() {
  const stores = createPinia()
  setActivePinia(stores)
  const app = useAppStore()
  await app.init()
  await app.load()
  const plugins = usePluginMarketStore()
  await plugins.refreshAvailablePlugins(false)
  return {app, plugins}
}

/**
 * Reads the file rather than a store, to see what a restart would find.
 */
const savedSettings = async () =>
  JSON.parse(await readFile(join(host.folder, "appConfig/settings.json"), "utf8"))

beforeEach(async () => {
  // Many tests provoke warnings and errors on purpose, which would clutter the output.
  for (const method of ["log", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  host = startPageHost()
  appVersion = () => "1.0.0"
  offered = []
  undownloadable = undefined
  const folder = join(host.folder, "remote-plugins")
  await mkdir(folder, {recursive: true})
  host.answer(application.userDataFolder, () => host.folder)
  host.answer(application.remotePluginFolder, () => folder)
  host.answer(updater.getVersion, () => appVersion())
  host.answer(region.getRegion, () => "github")
  // The only id that counts as shipped with the application.
  host.answer(market.shipped, () => ["own"])
  // The variable is read at each call, so a test can change the offer while a window is open.
  host.answer(market.catalog, () => {
    if (offered instanceof Error) throw offered
    return offered
  })
  host.answer(market.remove, id => rm(join(folder, id), {recursive: true, maxRetries: 10, retryDelay: 100}))
  // Does what the host does after a download: the new version is on the disk before the answer
  // comes. Its manifest lacks enabledByDefault, so an updated plugin keeps running by the user's
  // list and not by default.
  host.answer(market.download, id => {
    if (id === undownloadable) throw new Error("No space")
    return putOnDisk(id, {version: "2.0.0"})
  })
  Object.assign(globalThis, {desktopBridge: host.openPage()})
})

// Besides "draw", each folder with a manifest has its own flaw: "markdown" is a refused name,
// "other" holds a different id, and the endings of "broken" are no list.
it("reads what is installed, and passes over what is no plugin", async () => {
  const createFileTypes = [{id: "d", label: "Drawing", extension: ".draw", templateFile: "empty.draw"}]
  // The slash in settingsEntry makes readPlugin drop that field, while the plugin itself stays.
  const fields = {enabledByDefault: true, fileIcon: "icon.svg", settingsEntry: "a/b.js", createFileTypes}
  await putOnDisk("draw", fields, {"icon.svg": "<svg/>", "empty.draw": "{}"})
  await putOnDisk("Bad_Name")
  await putOnDisk("markdown")
  await putOnDisk("other", {id: "another"})
  await putOnDisk("broken", {supportedExtensions: "none"})
  const {plugins} = await startWindow()
  expect(plugins.getEnabledPluginManifests().map(({id}) => id)).toEqual(["draw"])
  expect(plugins.getEnabledPluginManifests()[0]).not.toHaveProperty("settingsEntry")
  // The ending is written in capitals here and in small letters in the manifest.
  expect(plugins.resolveFileIcon("/a.DRAW")).toBe("<svg/>")
  expect(plugins.getCreateFileInitialContent(".Draw")).toBe("{}")
  expect(plugins.resolveDocumentRuntime("/a.draw")).toMatchObject({
    pluginId: "draw",
    runtimeEntry: "plugin.js",
  })
  expect(plugins.resolveDocumentRuntime("/a.other")).toBeNull()
})

// Three windows in turn stand for restarts. In the second the version is unknown, so nothing runs;
// saving there must not write that empty state over the user's choice.
it("keeps the user's choice through restarts, also while the application's version isn't known", async () => {
  await putOnDisk("first", {enabledByDefault: true})
  await putOnDisk("second", {enabledByDefault: true})
  const before = await startWindow()
  await before.plugins.disablePlugin("second")
  await before.app.saveSetting()

  // The store turns this failure into an empty version.
  appVersion = () => {
    throw new Error("No answer")
  }
  const unknown = await startWindow()
  expect(unknown.plugins.getEnabledPluginManifests()).toEqual([])
  await unknown.app.saveSetting()
  // "second" stays disabled although its manifest enables it by default, because it is already
  // listed as installed.
  expect(await savedSettings()).toMatchObject({"plugins.enabled": ["first"]})

  appVersion = () => "1.0.0"
  const {plugins} = await startWindow()
  expect(plugins.installedPluginIds).toEqual(["first", "second"])
  expect(plugins.enabledPluginIds).toEqual(["first"])
})

it("runs the user's plugins again in the window after a failed one, once those it left out are gone", async () => {
  await putOnDisk("guilty", {enabledByDefault: true})
  await putOnDisk("harmless", {enabledByDefault: true})
  const {plugins} = await startWindow()
  // Set by hand here; a real window takes it from its page parameter.
  plugins.hasOnlyShipped = true
  // Uninstalling also disables, but "harmless" is still left out at that point, so the restriction
  // holds.
  await plugins.uninstallPlugin("guilty")
  expect(plugins.leftOutPlugins.map(({id}) => id)).toEqual(["harmless"])
  // This empties the list of left-out plugins, which lifts the restriction. Enabling the plugin
  // again therefore makes it run.
  await plugins.disablePlugin("harmless")
  await plugins.enablePlugin("harmless")
  expect(plugins.getEnabledPluginManifests().map(({id}) => id)).toEqual(["harmless"])
})

it("tells the other windows what has changed", async () => {
  await putOnDisk("draw", {enabledByDefault: true})
  const one = await startWindow()
  // Making the second window active leaves the first one's store working, so both can be used by
  // name.
  const other = await startWindow()
  await one.plugins.disablePlugin("draw")
  // Messages between windows arrive later, and the receiver then reads the disk again, so the test
  // has to wait for the effect.
  await vi.waitUntil(() => !other.plugins.getEnabledPluginManifests().length)
  await other.plugins.enablePlugin("draw")
  await vi.waitUntil(() => one.plugins.getEnabledPluginManifests().length)
  await one.plugins.uninstallPlugin("draw")
  await vi.waitUntil(() => !other.plugins.installedPluginIds.length)
})

it("settles a plugin's documents before it is updated, disabled or removed", async () => {
  await putOnDisk("draw", {enabledByDefault: true})
  offered = [manifestOf("draw", {version: "2.0.0"})]
  const {plugins} = await startWindow()
  await plugins.refreshAvailablePlugins()
  expect(plugins.updateAvailablePlugins.map(({updateAvailable}) => updateAvailable)).toEqual(["2.0.0"])

  // "b.md" belongs to no plugin that stops, so it must not turn up among the paths asked about.
  for (const name of ["a.draw", "b.md"]) await writeFile(join(host.folder, name), "")
  const drawing = await documentsApi.open(join(host.folder, "a.draw"))
  await documentsApi.open(join(host.folder, "b.md"))
  const prepared: string[] = []
  const asked: unknown[] = []
  const resume = vi.fn()
  const unregister = documentLifecycle.register({
    // Notes the version in force while documents are being settled. It must still be the old one,
    // as the change is applied afterwards.
    prepare: () => prepared.push(plugins.getEnabledPluginManifests()[0]!.version),
    resume,
  })
  documentLifecycle.resolveUnsaved = (_reason, paths) => {
    asked.push(paths)
    // The first question is answered with a refusal, later ones with consent.
    return asked.length > 1
  }
  // The download has already put 2.0.0 on the disk, but the refusal keeps 1.0.0 in force in this
  // window. The next refresh finds the new version, asks again and gets consent, which makes two
  // entries in both lists.
  await expect(plugins.installPlugin("draw")).rejects.toThrow("cancelled")
  expect(plugins.getEnabledPluginManifests()[0]!.version).toBe("1.0.0")
  expect(resume).toHaveBeenCalled()
  await plugins.refreshAvailablePlugins(false)
  expect(plugins.getEnabledPluginManifests()[0]!.version).toBe("2.0.0")
  expect(prepared).toEqual(["1.0.0", "1.0.0"])
  expect(asked).toEqual([[drawing.path], [drawing.path]])
  await plugins.uninstallPlugin("draw")
  // One more and not two: uninstalling disables the plugin first, so the reload after the removal
  // has nothing left to stop.
  expect(prepared).toHaveLength(3)
  unregister()
})

// Both calls return before anything is disabled, so "own" goes on running.
it("uninstalls neither built-in themes nor what ships with the application", async () => {
  await putOnDisk("own", {enabledByDefault: true})
  const {plugins} = await startWindow()
  await plugins.uninstallPlugin("own")
  await plugins.uninstallPlugin("github-dark")
  expect(plugins.getEnabledPluginManifests()).toHaveLength(1)
})

it("goes on with what is installed when the market can't be read", async () => {
  await putOnDisk("draw", {enabledByDefault: true})
  const {plugins} = await startWindow()
  // An ordinary failure leaves its text in catalogError, while the code NOT_CONFIGURED below means
  // that there is no market and no error to show.
  offered = new Error("No connection")
  await plugins.refreshAvailablePlugins()
  expect(plugins).toMatchObject({catalogError: "No connection", hasMarket: true})
  offered = codedError("NOT_CONFIGURED", "No address")
  await plugins.refreshAvailablePlugins()
  expect(plugins).toMatchObject({catalogError: "", hasMarket: false})
  expect(plugins.getEnabledPluginManifests()).toHaveLength(1)
})

it("updates what can be updated, and tells what can't", async () => {
  for (const id of ["a", "b", "fixed"]) await putOnDisk(id, {enabledByDefault: true})
  // Replaces the manifest just written, so "fixed" is no longer enabled by default and follows the
  // application's updates. The newer version on offer must not be listed for it.
  await putOnDisk("fixed", {updatePolicy: "app"})
  offered = ["a", "b", "fixed"].map(id => manifestOf(id, {version: "2.0.0"}))
  const {plugins} = await startWindow()
  await plugins.refreshAvailablePlugins()
  undownloadable = "a"
  // The pattern matches the whole message, so "a" is the only failure. The loop goes on to "b"
  // after it, which is why "a" alone still has an update at the end.
  await expect(plugins.updateAllPlugins()).rejects.toThrow(/^a: No space$/)
  expect(plugins.downloadProgress.a!.phase).toBe("error")
  expect(plugins.updateAvailablePlugins.map(({id}) => id)).toEqual(["a"])
})

it("offers newer versions, and repairs themes", () => {
  const theme = (apiVersion?: number) => manifestOf("theme-a", {kind: "theme", theme: {apiVersion}})
  // Both sides have version 1.0.0. The update is offered all the same, because only one of them
  // names an API version.
  expect(availableUpdate(theme(1), theme(), "1.0.0")).toBe("1.0.0")
  // The merged theme keeps version 1.0.0 of the first list and takes the missing apiVersion from
  // the second, despite the 3.0.0 there.
  expect(mergeCatalogManifests([theme()], [{...theme(1), version: "3.0.0"}])).toMatchObject([
    {version: "1.0.0", theme: {apiVersion: 1}},
  ])
})
