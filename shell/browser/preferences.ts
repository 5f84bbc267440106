import {mkdirSync} from "node:fs"
import {join} from "node:path"
import {keepHint, readHint} from "../hint"
import type {Rectangle} from "../types"

interface Settings {
  locale: string
  /** Address of the page with which the first window opens. */
  blankPage: string
  firstWindow?: Rectangle
}

type Preferences = Record<string, Record<string, unknown> | undefined>

/**
 * Settings that have no argument. The first window appears where the browser remembers it, so this
 * memory is written before each start; otherwise it would jump.
 */
export function writePreferences(profile: string, {locale, blankPage, firstWindow}: Settings) {
  const file = join(profile, "Default", "Preferences")
  const preferences: Preferences = Object(readHint(file)) // a damaged file the browser starts afresh itself
  const language = locale.split("-")[0]
  preferences.intl = {...preferences.intl, accept_languages: [locale, language].join(",")}
  preferences.profile = {...preferences.profile, exit_type: "Normal"}
  preferences.translate = {enabled: false}
  preferences.autofill = {...preferences.autofill, profile_enabled: false, credit_card_enabled: false}
  if (firstWindow) {
    const {x, y, width, height} = firstWindow
    const place = {
      left: x,
      top: y,
      right: x + width,
      bottom: y + height,
      maximized: false,
      work_area_left: 0,
      work_area_top: 0,
      work_area_right: 100_000,
      work_area_bottom: 100_000,
    }
    // The browser names the window after its page's path.
    const name = `_${new URL(blankPage).pathname}`
    preferences.browser = {...preferences.browser, app_window_placement: {[name]: place}}
  }
  mkdirSync(join(profile, "Default"), {recursive: true})
  keepHint(file, preferences)
}
