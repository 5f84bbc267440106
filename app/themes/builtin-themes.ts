import {themePicture} from "./theme-picture"

export interface ThemeDescriptor {
  id: string
  name: string
  tagline: string
  description: string
  author: string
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

const builtin = (
  theme: Omit<ThemeDescriptor, "editorTheme" | "pluginId" | "previewImage">,
): ThemeDescriptor => ({
  ...theme,
  editorTheme: theme.id,
  pluginId: theme.id,
  previewImage: themePicture(theme.cssVariables, theme.colors),
})

/** The first is the default. */
export const BUILTIN_THEMES: readonly ThemeDescriptor[] = [
  builtin({
    id: "github-light",
    name: "GitHub Light",
    tagline: "经典浅色",
    description:
      "以 GitHub 的白色代码页为灵感，使用清晰的中性灰层级、纯白内容背景和稳定的正文对比。适合技术文档、代码笔记、接口说明与长期知识库。",
    author: "Folivant",
    mode: "light",
    tone: "github",
    colors: ["#ffffff", "#24292f", "#8250df"],
    features: ["清晰的中性灰层级", "代码与表格易读", "适合技术文档"],
    tags: ["GitHub", "浅色", "技术文档"],
    installs: "默认",
    cssVariables: githubLightColors,
  }),
  builtin({
    id: "github-dark",
    name: "GitHub Dark",
    tagline: "系统深色",
    description:
      "使用深灰背景、冷色正文和清晰的代码高亮，在弱光环境下保持稳定可读性。适合夜间编码、技术文档、终端记录和长期知识维护。",
    author: "Folivant",
    mode: "dark",
    tone: "midnight",
    colors: ["#20252d", "#8ea9ff", "#f1f4ff"],
    features: ["深灰低光界面", "清晰的代码高亮", "适合夜间阅读"],
    tags: ["GitHub", "深色", "技术文档"],
    installs: "系统",
    cssVariables: githubDarkColors,
  }),
  builtin({
    id: "academic-paper",
    name: "Theme: Academic",
    tagline: "学术纸张",
    description:
      "采用温暖米白纸张、深棕正文和低饱和棕红强调，标题与摘要使用论文式居中排版。适合论文、课程笔记、研究报告和长篇阅读。",
    author: "Folivant Studio",
    mode: "light",
    tone: "academic",
    colors: ["#f4ead6", "#8b5137", "#302a23"],
    features: ["暖米白纸张背景", "适合论文与课程笔记", "柔和的标题对比"],
    tags: ["学术", "纸张", "护眼"],
    installs: "系统",
    cssVariables: academicColors,
  }),
]

export const DEFAULT_THEME = BUILTIN_THEMES[0]!

export const stripThemePrefix = (id: string) => id.replace(/^theme-/, "")

export const findBuiltinTheme = (id: string): ThemeDescriptor | undefined =>
  BUILTIN_THEMES.find(theme => theme.id === stripThemePrefix(id))

export const isBuiltinTheme = (id: string) => findBuiltinTheme(id) !== undefined
