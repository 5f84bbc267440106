import {join} from "node:path"
import {isRecord} from "../packages/core"
import type {Language} from "../shell"
import {StateFile} from "./state-file"

interface UserSettings {
  language?: Language
  /** The id of a theme, which may be one that is no longer there. */
  theme?: string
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
  const {"appearance.language": language, "appearance.theme": theme} = settings
  const {"editor.preferences": preferences} = settings
  return {
    ...((language === "en" || language === "zh-CN") && {language}),
    ...(typeof theme === "string" && {theme}),
    autoSave: !isRecord(preferences) || preferences.autoSave !== false,
  }
}
