/*
 * Turns the system information into labelled rows, with the word for unknown in each while there
 * is none.
 */
import type {SystemInfo} from "../../packages/core/channels/updater"
import {t} from "../i18n"

/**
 * Other platforms show their osType, or the platform string if that is empty, followed by the
 * release.
 */
const systemNames: Record<string, string> = {win32: "Windows", darwin: "macOS", linux: "Linux"}

/** What the application is and runs on, as rows to show. */
export function systemFacts(system: SystemInfo | undefined): {label: string; value: string}[] {
  const unknown = t("ui.unknown")
  const {platform = "", osType, osRelease} = system ?? {}
  return [
    {label: t("ui.version"), value: system ? `v${system.version}` : unknown},
    {
      label: t("ui.operating_system"),
      value: system ? `${systemNames[platform] ?? (osType || platform)} ${osRelease}` : unknown,
    },
    {label: t("ui.architecture"), value: system?.arch ?? unknown},
  ]
}
