import {shallowRef} from "vue"
import type {PluginManifest} from "../../packages/plugin-core"
import {
  BUILTIN_THEMES,
  DEFAULT_THEME,
  findBuiltinTheme,
  isBuiltinTheme,
  stripThemePrefix,
  type ThemeDescriptor,
} from "./builtin-themes"
import {lastLook} from "./last-look"

const byId = (themes: readonly ThemeDescriptor[]): ReadonlyMap<string, ThemeDescriptor> =>
  new Map(themes.map(theme => [theme.id, theme]))

const {pluginTheme: lastShown} = lastLook()
/** The themes of plugins. Until the plugins are read: the one that the last window showed. */
const pluginThemes = shallowRef(byId(lastShown ? [lastShown] : []))

const text = (value: unknown): string => (typeof value === "string" ? value : "")
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(entry => typeof entry === "string") : []

function describeTheme({id, name, description, author, theme = {}}: PluginManifest): ThemeDescriptor {
  const themeId = theme.id ?? stripThemePrefix(id)
  const colors = texts(theme.colors)
  return {
    id: themeId,
    name,
    tagline: text(theme.tagline) || text(description),
    description: text(description),
    author: text(author),
    mode: theme.mode === "dark" ? "dark" : "light",
    editorTheme: themeId,
    tone: text(theme.tone) || "github",
    colors: colors.length ? colors : ["#ffffff", "#202124", "#8250df"],
    previewImage: theme.previewDataUrl,
    features: texts(theme.features),
    tags: texts(theme.tags),
    installs: text(theme.installs),
    cssVariables: {},
    pluginId: id,
    marketplaceOnly: true,
  }
}

/** Takes the themes from the manifests of all plugins. None can take a built-in theme's place. */
export function syncMarketplaceThemes(manifests: readonly PluginManifest[]) {
  const themes = manifests.filter(({kind, theme}) => kind === "theme" && theme).map(describeTheme)
  pluginThemes.value = byId(
    themes.filter(({id, pluginId}) => !isBuiltinTheme(id) && !isBuiltinTheme(pluginId)),
  )
}

/** The theme of an id, with or without its prefix, or of a plugin. */
export const findTheme = (id: string): ThemeDescriptor | undefined =>
  pluginThemes.value.get(id) ??
  pluginThemes.value.get(stripThemePrefix(id)) ??
  findBuiltinTheme(id) ??
  [...pluginThemes.value.values()].find(({pluginId}) => pluginId === id)

export const resolveTheme = (id: string): ThemeDescriptor => findTheme(id) ?? DEFAULT_THEME

/** All themes that the library shows. */
export const listStoreThemes = (): ThemeDescriptor[] =>
  [...BUILTIN_THEMES, ...pluginThemes.value.values()].filter(({storeVisible}) => storeVisible !== false)
