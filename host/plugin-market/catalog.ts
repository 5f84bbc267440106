/*
 * Reads the market's list of plugins for a region and builds one entry for each, from its index,
 * its manifest and its pictures. The list comes first, then two workers share the ids and fetch
 * each plugin's files one after another. Index and manifest must agree on id and version or the
 * whole read fails, while an icon or preview that can't be fetched is left out.
 */
import {pluginAssetUrl} from "../../config/folivant-services"
import {codedError, isRecord} from "../../packages/core"
import type {ServiceRegion} from "../../packages/core/channels/region"
import {isPluginId, isPluginVersion, isPreviewImage} from "../../packages/plugin-core"
import {logEvent} from "../logging"
import {describeNetworkError, type MarketTexts} from "./market-fetch"
import type {ThemePreviews} from "./theme-preview"

const MOST_PLUGINS = 200
const WORKERS = 2

const invalid = (message: string) => codedError("PACKAGE_INVALID", message)

/** Reads what the market offers. One plugin whose record is wrong fails it all; a missing picture doesn't. */
export class MarketCatalog {
  constructor(
    private readonly texts: MarketTexts,
    private readonly previews: ThemePreviews,
  ) {}

  async read(region: ServiceRegion): Promise<Record<string, unknown>[]> {
    const ids = await this.texts.fetchJson(pluginAssetUrl(region), "catalog", "catalog-list")
    if (!Array.isArray(ids) || ids.length > MOST_PLUGINS || !ids.every(isPluginId))
      throw invalid("Invalid plugin catalog index")
    const entries: Record<string, unknown>[] = []
    // One iterator for both workers: of a, b and c, one takes index 0, the other 1, and whichever
    // is done first takes 2. Writing by index keeps the order of the list.
    const waiting = ids.entries()
    const work = async () => {
      for (const [index, id] of waiting) entries[index] = await this.entry(region, id)
    }
    await Promise.all(Array.from({length: WORKERS}, work))
    return entries
  }

  private async entry(region: ServiceRegion, id: string) {
    const latest = await this.texts.fetchJson(pluginAssetUrl(region, id), id, "catalog-index")
    // An index that isn't a record or names another plugin gives undefined, which doesn't pass as
    // a version.
    const version = isRecord(latest) && latest.id === id ? latest.version : undefined
    if (!isPluginVersion(version)) throw invalid("Invalid plugin index")

    const address = (file: string) => pluginAssetUrl(region, id, version, file)
    const manifest = await this.texts.fetchJson(address("manifest.json"), id, "catalog-manifest")
    const isValid =
      isRecord(manifest) &&
      manifest.id === id &&
      manifest.version === version &&
      manifest.hostApiVersion === 1 &&
      manifest.packageFormat === "folivant-plugin-v1" &&
      Array.isArray(manifest.supportedExtensions) &&
      manifest.supportedExtensions.every(extension => typeof extension === "string")
    if (!isValid) throw invalid("Invalid plugin manifest")

    const {fileIcon, kind, theme} = manifest
    const iconSvg =
      typeof fileIcon === "string" && /^[\w.-]+$/.test(fileIcon)
        ? await this.icon(() => address(fileIcon), id)
        : ""
    const preview = kind === "theme" && isRecord(theme) && theme.previewImage
    const previewDataUrl = isPreviewImage(preview) ? await this.preview(address(preview), id) : undefined
    // iconSvg stands last, so a field of that name in the manifest is overridden; without a
    // preview the manifest's theme stays as it is.
    return {...manifest, ...(previewDataUrl && {theme: {...(theme as object), previewDataUrl}}), iconSvg}
  }

  /**
   * Takes a function so that an error in building the address is caught here as well.
   */
  private async icon(address: () => string, id: string) {
    try {
      return await this.texts.fetch(address(), id, "catalog-icon")
    } catch {
      return ""
    }
  }

  private async preview(address: string, id: string) {
    try {
      return await this.previews.fetch(address, id)
    } catch (error) {
      const reason = describeNetworkError(error)
      logEvent("info", "plugin.market.preview.failed", {component: id, reason})
      return undefined
    }
  }
}
