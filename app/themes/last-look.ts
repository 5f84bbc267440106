import type {ThemeDescriptor} from "./builtin-themes"

const KEY = "last-look"

/** How a window looks until it has read its settings: as the last one did. The page itself reads it, too. */
interface LastLook {
  theme: string
  /** Where the theme is a plugin's: all that it takes to show it before the plugins are read. */
  pluginTheme?: ThemeDescriptor
  stylesheet?: string
  colors: {ground: string; ink: string; accent: string}
  lang: string
}

export function lastLook(): Partial<LastLook> {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? "{}")
  } catch {
    return {}
  }
}

export const rememberLook = (look: LastLook) => localStorage.setItem(KEY, JSON.stringify(look))
