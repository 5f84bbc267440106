import type {ThemeDescriptor} from "./builtin-themes"

const KEY = "last-look"

/** How a window looks until it has read its settings: as the last one did. The page itself reads it, too. */
interface LastLook {
  theme: string
  /** Where the theme is a plugin's: all that it takes to show it before the plugins are read. */
  pluginTheme?: ThemeDescriptor
  stylesheet?: string
  colors: ReturnType<typeof shownColors>
  lang: string
}

/** The colours of the theme that the page shows. A plugin's theme has them in its stylesheet. */
export function shownColors() {
  const page = getComputedStyle(document.documentElement)
  return {
    ground: page.getPropertyValue("--app-bg"),
    surface: page.getPropertyValue("--app-middle-editor-area-bg"),
    ink: page.getPropertyValue("--app-font-color"),
    accent: page.getPropertyValue("--app-primary-color"),
  }
}

export function lastLook(): Partial<LastLook> {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? "{}")
  } catch {
    return {}
  }
}

export const rememberLook = (look: LastLook) => localStorage.setItem(KEY, JSON.stringify(look))
