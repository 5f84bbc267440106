import type {ServiceRegion} from "../../../packages/core/channels/region"
import {t} from "../../i18n"
import type {AvailablePlugin} from "../../stores"

/** The address of a picture for an SVG text. As a picture it can't run anything. */
export const iconAddress = (svg?: string) =>
  svg ? `data:image/svg+xml,${encodeURIComponent(svg)}` : undefined

export const pluginState = ({installed, enabled}: AvailablePlugin) =>
  t(enabled ? "ui.plugin_enabled" : installed ? "ui.plugin_installed" : "ui.plugin_available")

/** Where plugins come from. */
export const sourceName = (region: ServiceRegion) =>
  t(region === "china" ? "ui.plugin_source_china" : "ui.plugin_source_github")
