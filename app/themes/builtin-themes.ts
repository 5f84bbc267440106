/*
 * Holds the built-in themes with their colours and looks them up by id. `builtin` joins a colour
 * set with the texts of the catalogue and a picture made from the colours, once, when the module
 * loads. Those texts are Chinese whatever the window speaks, so whoever shows a theme passes it
 * through `inWindowLanguage`, which lays the texts of the current language over it. The two GitHub
 * colour sets also serve as the defaults beneath other themes.
 */
import {catalogues, i18n} from "../i18n"
import {themePicture} from "./theme-picture"

/**
 * One shape for built-in themes and those of plugins. `builtin` leaves `marketplaceOnly` and
 * `storeVisible` unset.
 */
export interface ThemeDescriptor {
  id: string
  name: string
  tagline: string
  description: string
  author: string
  /**
   * Decides which of the classes `light` and `dark` the page's root gets, and through it which
   * default colours apply where `cssVariables` has gaps.
   */
  mode: "light" | "dark"
  /** The theme of the documents that goes with it. */
  editorTheme: string
  /** Its style family. */
  tone: string
  /** Three swatches for the library. */
  colors: readonly string[]
  previewImage?: string
  features: readonly string[]
  tags: readonly string[]
  /** A short badge. */
  installs: string
  /** Custom properties of the page while the theme is shown. */
  cssVariables: Readonly<Record<string, string>>
  pluginId: string
  marketplaceOnly?: boolean
  /** False keeps the theme out of the library. */
  storeVisible?: boolean
}

/**
 * `as const` keeps the names as literal types, so `AppColors` demands each of them: a name added
 * here fails to compile until all three colour sets below have a value for it.
 */
const variableNames = [
  "--app-primary-color",
  "--app-font-color",
  "--app-bg",
  "--app-hover-item-bg",
  "--app-title-bar-bg",
  "--app-divider-bar-bg",
  "--app-left-sider-bg",
  "--app-left-tree-area-bg",
  "--app-middle-editor-area-bg",
  "--app-tabs-bg",
  "--app-tabs-active",
  "--app-tabs-hover",
  "--app-right-bg",
  "--sidebar-item-color",
  "--sidebar-item-active",
  "--sidebar-item-hover",
  "--common--divider-no-active-color",
] as const

type AppColors = Record<(typeof variableNames)[number], string>

/**
 * Also the light half of `modeColors`: a change here reaches light plugin themes that leave the
 * variable unset, not just GitHub Light.
 */
const githubLightColors: AppColors = {
  "--app-primary-color": "rgb(162, 150, 241)",
  "--app-font-color": "rgb(28, 28, 30)",
  "--app-bg": "rgb(248, 249, 251)",
  "--app-hover-item-bg": "rgb(239, 241, 245)",
  "--app-title-bar-bg": "rgb(243, 243, 243)",
  "--app-divider-bar-bg": "rgb(243, 243, 243)",
  "--app-left-sider-bg": "rgb(243, 243, 243)",
  "--app-left-tree-area-bg": "rgb(248, 249, 251)",
  "--app-middle-editor-area-bg": "rgb(255, 255, 255)",
  "--app-tabs-bg": "rgb(243, 243, 243)",
  "--app-tabs-active": "rgb(255, 255, 255)",
  "--app-tabs-hover": "rgb(255, 255, 255)",
  "--app-right-bg": "rgb(248, 249, 251)",
  "--sidebar-item-color": "rgba(0, 0, 0, 0.4)",
  "--sidebar-item-active": "rgb(0, 0, 0)",
  "--sidebar-item-hover": "rgb(0, 0, 0)",
  "--common--divider-no-active-color": "rgba(0, 0, 0, 0.4)",
}

/**
 * Also the dark half of `modeColors`, so it shows through dark plugin themes in the same way.
 */
const githubDarkColors: AppColors = {
  "--app-primary-color": "rgb(162, 150, 241)",
  "--app-font-color": "rgb(204, 204, 204)",
  "--app-bg": "rgb(21, 21, 21)",
  "--app-hover-item-bg": "rgb(37, 37, 37)",
  "--app-title-bar-bg": "rgb(0, 0, 0)",
  "--app-divider-bar-bg": "rgb(0, 0, 0)",
  "--app-left-sider-bg": "rgb(0, 0, 0)",
  "--app-left-tree-area-bg": "rgb(21, 21, 21)",
  "--app-middle-editor-area-bg": "rgb(32, 32, 32)",
  "--app-tabs-bg": "rgb(0, 0, 0)",
  "--app-tabs-active": "rgb(32, 32, 32)",
  "--app-tabs-hover": "rgb(32, 32, 32)",
  "--app-right-bg": "rgb(21, 21, 21)",
  "--sidebar-item-color": "rgba(255, 255, 255, 0.4)",
  "--sidebar-item-active": "white",
  "--sidebar-item-hover": "white",
  "--common--divider-no-active-color": "rgba(255, 255, 255, 0.4)",
}

/**
 * Belongs to the academic theme alone. A light plugin theme with gaps falls back on the GitHub
 * Light colours, not on these.
 */
const academicColors: AppColors = {
  "--app-primary-color": "rgb(151, 88, 54)",
  "--app-font-color": "rgb(48, 42, 35)",
  "--app-bg": "rgb(245, 239, 226)",
  "--app-hover-item-bg": "rgb(235, 226, 207)",
  "--app-title-bar-bg": "rgb(241, 233, 216)",
  "--app-divider-bar-bg": "rgb(223, 211, 190)",
  "--app-left-sider-bg": "rgb(239, 230, 211)",
  "--app-left-tree-area-bg": "rgb(245, 239, 226)",
  "--app-middle-editor-area-bg": "rgb(255, 251, 241)",
  "--app-tabs-bg": "rgb(241, 233, 216)",
  "--app-tabs-active": "rgb(255, 251, 241)",
  "--app-tabs-hover": "rgb(255, 251, 241)",
  "--app-right-bg": "rgb(244, 237, 223)",
  "--sidebar-item-color": "rgba(66, 53, 40, 0.46)",
  "--sidebar-item-active": "rgb(111, 63, 39)",
  "--sidebar-item-hover": "rgb(58, 43, 31)",
  "--common--divider-no-active-color": "rgba(92, 72, 51, 0.34)",
}

/**
 * Taken from the English catalogue, so a built-in theme can't be added without texts there, and
 * the same id is then looked up in the other languages.
 */
type BuiltinId = keyof (typeof catalogues)["en"]["themes"]["builtin"]

/**
 * The catalogue keeps features and tags as keyed objects, while a descriptor wants lists, so their
 * values are taken in key order. The remaining texts pass through as they are.
 */
function textsOf(id: BuiltinId, language: keyof typeof catalogues) {
  const {features, tags, ...texts} = catalogues[language].themes.builtin[id]
  return {...texts, features: Object.values<string>(features), tags: Object.values<string>(tags)}
}

/**
 * The id serves three times: `github-dark` is also the `editorTheme` and the `pluginId` of that
 * theme. It has to match a key of the catalogue as well.
 */
const builtin = (
  id: BuiltinId,
  theme: Pick<ThemeDescriptor, "name" | "author" | "mode" | "tone" | "colors" | "cssVariables">,
): ThemeDescriptor => ({
  ...theme,
  id,
  ...textsOf(id, "zh-CN"),
  editorTheme: id,
  pluginId: id,
  previewImage: themePicture(theme.cssVariables, theme.colors),
})

/** The first is the default. */
export const BUILTIN_THEMES: readonly ThemeDescriptor[] = [
  builtin("github-light", {
    name: "GitHub Light",
    author: "Folivant",
    mode: "light",
    tone: "github",
    colors: ["#ffffff", "#24292f", "#8250df"],
    cssVariables: githubLightColors,
  }),
  builtin("github-dark", {
    name: "GitHub Dark",
    author: "Folivant",
    mode: "dark",
    tone: "midnight",
    colors: ["#20252d", "#8ea9ff", "#f1f4ff"],
    cssVariables: githubDarkColors,
  }),
  builtin("academic-paper", {
    name: "Theme: Academic",
    author: "Folivant Studio",
    mode: "light",
    tone: "academic",
    colors: ["#f4ead6", "#8b5137", "#302a23"],
    cssVariables: academicColors,
  }),
]

/**
 * Follows the order of the list, so putting another theme first changes the default. The `!` holds
 * because the list is written out above and isn't empty.
 */
export const DEFAULT_THEME = BUILTIN_THEMES[0]!

/** The window's colours where a plugin's theme leaves them unset, so that light and dark never mix. */
export const modeColors = {light: githubLightColors, dark: githubDarkColors}

/**
 * Takes off one prefix at the very start: `theme-github-dark` gives `github-dark`, while
 * `my-theme-x` stays as it is.
 */
export const stripThemePrefix = (id: string) => id.replace(/^theme-/, "")

/**
 * The id may come with or without the prefix: `theme-academic-paper` and `academic-paper` find the
 * same theme. An unknown id gives undefined.
 */
export const findBuiltinTheme = (id: string): ThemeDescriptor | undefined =>
  BUILTIN_THEMES.find(theme => theme.id === stripThemePrefix(id))

/**
 * Accepts prefixed ids too, unlike `inWindowLanguage`, which compares the id exactly.
 */
export const isBuiltinTheme = (id: string) => findBuiltinTheme(id) !== undefined

/** A theme with the texts that the window shows of it: built-in themes speak its language. */
export const inWindowLanguage = (theme: ThemeDescriptor): ThemeDescriptor =>
  BUILTIN_THEMES.some(({id}) => id === theme.id)
    ? {...theme, ...textsOf(theme.id as BuiltinId, i18n.global.locale.value as keyof typeof catalogues)}
    : theme
