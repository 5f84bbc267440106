import {
  type PluginManifest,
  SUPPORTED_THEME_API_VERSIONS,
  themeCompatibility,
} from "../../packages/plugin-core"
import {pluginFileUrl} from "../services"

/** Where the stylesheet of a plugin's theme lies, and by which version of the document-style interface it is written. */
export interface ThemeStylesheet {
  pluginId: string
  themeId?: string
  stylesheet: string
  build: string
  remotePluginDir: string
  apiVersion?: number
}

/** Throws for a theme that is written for another version of the document-style interface. */
export function themeStylesheetDescriptor(
  {id, version, build = version, theme = {}}: PluginManifest,
  remotePluginDir: string,
): ThemeStylesheet {
  const {compatible, requiredThemeApi} = themeCompatibility({theme})
  if (!compatible)
    throw new Error(
      `Unsupported document-style API ${requiredThemeApi ?? "missing"} (supported: ${SUPPORTED_THEME_API_VERSIONS.join(", ")})`,
    )
  return {
    pluginId: id,
    themeId: theme.id,
    stylesheet: theme.stylesheet ?? "style.css",
    build,
    remotePluginDir,
    apiVersion: theme.apiVersion,
  }
}

export const themeStylesheetUrl = ({remotePluginDir, pluginId, stylesheet, build}: ThemeStylesheet) =>
  pluginFileUrl(remotePluginDir, pluginId, stylesheet, build)
