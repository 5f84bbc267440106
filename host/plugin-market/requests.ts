/*
 * Connects the windows' requests with the catalogue, the download and the installer. One installer
 * and one memory of market texts serve all requests, so that a download and an import know of each
 * other, and a download can use what the catalogue has just fetched. Failures of the catalogue, of
 * imports and of downloads pass through `answer`, which puts them into the language of the window
 * that asked; progress goes to every window.
 */
import {stat} from "node:fs/promises"
import {codedError} from "../../packages/core"
import * as channels from "../../packages/core/channels/plugin-market"
import type {Application, Dialogs, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {logErrorEvent, logEvent} from "../logging"
import {type CheckPackage, LARGEST_ARCHIVE, listOriginalPlugins} from "../plugin-packages"
import type {RegionStore} from "../region"
import {MarketCatalog} from "./catalog"
import {downloadPlugin} from "./download"
import {PluginInstaller} from "./installer"
import {MarketTexts} from "./market-fetch"
import {failure, inWordsFor, texts} from "./texts"
import {ThemePreviews} from "./theme-preview"

interface MarketIpcOptions {
  ipc: Ipc
  app: Pick<Application, "version">
  dialogs: Pick<Dialogs, "looks" | "pickFiles">
  networkRegion: RegionStore
  checkPackage: CheckPackage
  /** The folder of installed plugins, ready for use. */
  pluginFolder(): Promise<string>
  /** Where the plugins lie that ship with the application. */
  bundledPlugins: string
}

/** Offers the windows the plugin market, local archives and the removal of plugins. */
export function registerPluginMarketIpc(options: MarketIpcOptions) {
  const {ipc, app, dialogs, networkRegion, checkPackage, pluginFolder, bundledPlugins} = options
  // Has to be the same for all requests: its sets of ids are what keeps two operations on one
  // plugin apart.
  const installer = new PluginInstaller({appVersion: app.version, folder: pluginFolder, checkPackage})
  const marketTexts = new MarketTexts()
  const catalog = new MarketCatalog(marketTexts, new ThemePreviews())
  const tell = (progress: channels.PluginDownloadProgress) => ipc.broadcast(channels.progress, progress)

  async function importArchive(window: ShellWindow): Promise<string | null> {
    const {installPlugin, plugin} = texts[dialogs.looks.of(window).language]
    const filters = [{name: plugin, extensions: ["zip"]}]
    // A dismissed dialog may give nothing at all, hence the empty list. Of several files, the
    // first is taken.
    const [path] = (await dialogs.pickFiles({title: installPlugin, filters}, window)) ?? []
    if (!path) return null
    try {
      // Asked of the file system, so an archive that is too large is refused before it is read.
      if ((await stat(path)).size > LARGEST_ARCHIVE)
        throw codedError("PACKAGE_TOO_LARGE", "Plugin archive exceeds limits")
      const id = await installer.install(path)
      logEvent("info", "plugin.import.complete", {component: id})
      return id
    } catch (error) {
      // Logged here, where the error still has its own words; `answer` translates it afterwards.
      logErrorEvent("plugin.import.failed", error)
      throw error
    }
  }

  const answer = async <Result>(window: ShellWindow, operation: () => Promise<Result>) => {
    try {
      // Without `await` the promise would leave the `try` before it fails, and the error would go
      // out untranslated.
      return await operation()
    } catch (error) {
      throw inWordsFor(dialogs.looks.of(window).language, error)
    }
  }

  ipc.serve(channels, {
    catalog: window => answer(window, () => networkRegion.runInRegion(region => catalog.read(region))),
    importArchive: window => answer(window, () => importArchive(window)),
    download(window, id) {
      const options = {installer, texts: marketTexts, tell}
      return answer(window, async () => {
        // Checked inside `answer`, so that this refusal is translated as well.
        if (networkRegion.isChanging) throw failure("sourceChanges")
        return networkRegion.runInRegion(region => downloadPlugin(id, region, options))
      })
    },
    // Not passed through `answer`: an error of a removal keeps its own words.
    remove: (_, id) => installer.remove(id),
    shipped: async () => listOriginalPlugins(bundledPlugins, await pluginFolder()),
  })
}
