/*
 * Switches the preview page from theme to theme and reports how each attempt ended. The function
 * that `createThemeSwitch` returns keeps the newest request and runs one loop, which loads the
 * stylesheet, marks the root and then sets the editor's theme. A call during that loop leaves its
 * request and returns without waiting.
 */
import {themeCompatibility} from "../../packages/plugin-core"
import {loadStylesheet} from "../themes/load-stylesheet"
import type {PreviewTheme} from "../themes/preview-messages"

interface Listener {
  applied(theme: string): void
  failed(theme: string, message: string): void
}

/**
 * As a `dataset` key this becomes the attribute `data-folivant-preview-plugin-theme`, which the
 * selector below looks for; the two must change together.
 */
const MARK = "folivantPreviewPluginTheme"

const isDark = ({theme, mode}: PreviewTheme) => (mode ? mode === "dark" : theme.includes("dark"))

export function setRootTheme(theme: PreviewTheme) {
  const {classList, dataset} = document.documentElement
  dataset.theme = theme.theme
  classList.toggle("dark", isDark(theme))
  classList.toggle("light", !isDark(theme))
}

/** Replaces the page's theme stylesheet; without an address, takes it away. */
async function loadThemeStylesheet(theme: string, address?: string | null) {
  // Collected before the new link exists, so that one survives the removal. If loading fails, the
  // removal is never reached and the old stylesheet stays.
  const before = document.querySelectorAll("link[data-folivant-preview-plugin-theme]")
  if (address) await loadStylesheet(address, {[MARK]: "true", folivantThemeId: theme}, theme)
  for (const link of before) link.remove()
}

/** Shows one theme after the other. Of those asked for while one loads, only the newest gets its turn. */
export function createThemeSwitch(setEditorTheme: (theme: string) => Promise<unknown>, listener: Listener) {
  let requested: PreviewTheme | undefined
  let shown: PreviewTheme | undefined
  let isRunning = false

  const isShown = ({theme, cssUrl}: PreviewTheme) =>
    theme === shown?.theme && (cssUrl ?? "") === (shown.cssUrl ?? "")

  async function show(theme: PreviewTheme) {
    try {
      await loadThemeStylesheet(theme.theme, theme.cssUrl)
      setRootTheme(theme)
      await setEditorTheme(theme.theme)
      shown = theme
      listener.applied(theme.theme)
    } catch (error) {
      listener.failed(theme.theme, (error as Error).message)
    }
  }

  return async function applyThemePreview(theme: PreviewTheme) {
    // Refused before `requested` is touched, so a theme that already waits keeps its turn.
    if (theme.cssUrl && !themeCompatibility({theme}).compatible) {
      listener.failed(theme.theme, "Unsupported document-style API")
      return
    }
    requested = theme
    if (isRunning) return
    isRunning = true
    while (requested) {
      const next: PreviewTheme = requested
      // Cleared before the wait, so a request that arrives during `show` isn't lost.
      requested = undefined
      if (!isShown(next)) await show(next)
    }
    isRunning = false
  }
}
