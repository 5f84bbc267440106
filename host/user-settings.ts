import {join} from "node:path"
import {isRecord} from "../packages/core"
import type {Language} from "../shell"
import {StateFile} from "./state-file"

interface UserSettings {
  language?: Language
  /** The ground of the windows as "#rrggbb". */
  background?: string
  /** Whether edits are saved without asking. */
  autoSave: boolean
}

/**
 * What the host itself needs of the settings, which the windows keep. A missing or damaged file is as good as
 * one that was never written.
 */
export async function readUserSettings(userData: string): Promise<UserSettings> {
  const file = new StateFile(join(userData, "appConfig", "settings.json"))
  const settings = ((await file.read().catch(() => null)) ?? {}) as Record<string, unknown>
  const {"appearance.language": language, "appearance.background": background} = settings
  const {"editor.preferences": preferences} = settings
  return {
    ...((language === "en" || language === "zh-CN") && {language}),
    ...(typeof background === "string" && /^#[\da-f]{6}$/.test(background) && {background}),
    autoSave: !isRecord(preferences) || preferences.autoSave !== false,
  }
}
