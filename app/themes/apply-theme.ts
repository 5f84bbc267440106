import {failure} from "../../packages/core"
import {themeCompatibility} from "../../packages/plugin-core"
import {modeColors, type ThemeDescriptor} from "./builtin-themes"
import {loadStylesheet} from "./load-stylesheet"
import {type ThemeStylesheet, themeStylesheetUrl} from "./theme-stylesheet"

/** Weaker than any rule of a theme's stylesheet. */
const defaults = Object.entries(modeColors).map(([mode, colors]) => {
  const declarations = Object.entries(colors).map(([name, value]) => `${name}: ${value};`)
  return `:where(:root.${mode}) {${declarations.join("")}}`
})

function addDefaults() {
  const id = "theme-defaults"
  if (document.getElementById(id)) return
  const style = Object.assign(document.createElement("style"), {id, textContent: defaults.join("\n")})
  document.head.prepend(style)
}

let applied: string[] = []

/** Gives the page a theme's colours; those of the theme before go away. */
export function applyThemeVariables({id, mode, cssVariables}: ThemeDescriptor) {
  addDefaults()
  const {classList, dataset, style} = document.documentElement
  classList.toggle("light", mode === "light")
  classList.toggle("dark", mode === "dark")
  dataset.theme = id
  for (const name of applied) style.removeProperty(name)
  for (const [name, value] of Object.entries(cssVariables)) style.setProperty(name, value)
  applied = Object.keys(cssVariables)
}

/** The window's ground as "#rrggbb", for whoever paints it before the page does. */
export function groundColor(): string | undefined {
  const channels = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(getComputedStyle(document.body).backgroundColor)
  const hex = channels?.slice(1).map(channel => Number(channel).toString(16).padStart(2, "0"))
  return hex && `#${hex.join("")}`
}

const themeLinks = () => [...document.querySelectorAll<HTMLLinkElement>("link[data-folivant-theme-plugin]")]

let loading = new AbortController()

/** A stylesheet that still loads stays away. */
export function cancelThemeStylesheet() {
  loading.abort()
  loading = new AbortController()
}

export function removeThemeStylesheet() {
  cancelThemeStylesheet()
  for (const link of themeLinks()) link.remove()
}

/**
 * Puts a theme's stylesheet in the place of the one before, which stays until the new one is in force.
 * Answers false when it was cancelled first.
 */
export async function applyThemeStylesheet(descriptor: ThemeStylesheet): Promise<boolean> {
  const {pluginId, themeId = "", stylesheet, apiVersion} = descriptor
  if (!themeCompatibility({theme: descriptor}).compatible)
    throw new Error(`Unsupported document-style API ${apiVersion ?? "missing"}`)
  cancelThemeStylesheet()
  const {signal} = loading
  const address = themeStylesheetUrl(descriptor)
  if (!address) throw failure("noStylesheet", `${pluginId}/${stylesheet}`)
  const before = themeLinks()
  // The page itself has loaded the one of the last window.
  const present = before.find(({href}) => href === address)
  const marks = {folivantThemePlugin: pluginId, folivantThemeId: themeId}
  if (!present && !(await loadStylesheet(address, marks, pluginId, signal))) return false
  for (const link of before) if (link !== present) link.remove()
  return true
}
