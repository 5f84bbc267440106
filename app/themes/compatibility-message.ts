/*
 * Turns the result of a plugin's compatibility check into translated text for the user. Only a
 * mismatch of the theme API adds a second sentence, which names the remedy.
 */
import type {PluginCompatibility} from "../../packages/plugin-core"
import {t} from "../i18n"

/** Why a theme can't be used, and what would help. Empty for one that can. */
export function themeCompatibilityMessage({
  reason,
  minimumVersion: version,
  requiredThemeApi,
  supportedThemeApis = [1],
  action,
}: Partial<PluginCompatibility>): string {
  if (reason === "app-version") return t("themes.compatibility.app_version", {version})
  if (reason === "host-api") return t("themes.compatibility.host_api")
  if (reason !== "theme-api") return ""
  const versions = {
    required: requiredThemeApi ?? t("themes.compatibility.undeclared"),
    supported: supportedThemeApis.join(", "),
  }
  // With no action given, the advice is still to update the theme.
  const remedy = action === "update-app" ? "then_update_app" : "then_update_theme"
  return t("themes.compatibility.theme_api", versions) + t(`themes.compatibility.${remedy}`)
}
