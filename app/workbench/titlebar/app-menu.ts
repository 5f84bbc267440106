/*
 * Builds the application's menu as plain data from a snapshot of the state, without acting on any
 * choice. Entries carry stable keys beside translated labels, and recent paths and theme ids
 * become keys too. What can't be used now is disabled, while entries that depend on the configured
 * services are left out. Texts and service settings are read during the call, so a change of
 * language or state shows after building again.
 */
import {hasUpdates, serviceConfig} from "../../../config/folivant-services"
import type {MenuEntry, MenuItem} from "../../elements/menu/menu-entry"
import {t} from "../../i18n"
import type {ThemeDescriptor} from "../../themes"

/**
 * These values become the keys of the entries, so a choice can be told apart without its
 * translated label.
 */
export const FileMenuKey = {
  NEW_WINDOW: "new window",
  OPEN_FILE: "open file",
  OPEN_DIR: "open dir",
  OPEN_RECENT: "open recent",
  SAVE_AS: "save as",
  PDF: "Pdf",
  MD_ZIP: "MarkdownZip",
  HTML: "Html",
} as const

export const ViewMenuKey = {RESET_LAYOUT: "resetLayout"} as const

export const HelpMenuKey = {
  OFFICE_WEB: "office web",
  RELEASES: "releases",
  CHECK_UPDATE: "check update",
  PRIVACY_POLICY: "privacy policy",
  ABOUT: "about",
} as const

interface MenuState {
  recentFiles: readonly string[]
  recentDirs: readonly string[]
  themes: readonly ThemeDescriptor[]
  /** Id of the theme in force. */
  currentTheme: string
  /**
   * Enables "save as"; exporting needs `hasNote` instead.
   */
  hasFile: boolean
  /** The file in front is a note. */
  hasNote: boolean
}

const entry = (key: string, label: string): MenuEntry => ({key, label})

/**
 * The kind in front keeps a file and a folder apart and tells how to open the path:
 * "open-file:/notes/a.md". A path may hold colons itself, so just the first one separates.
 */
export const recentKey = (kind: "open-file" | "open-dir", path: string) => `${kind}:${path}`

/** The latest files, then the latest folders. */
function recentEntries({recentFiles, recentDirs}: MenuState): MenuItem[] {
  // An empty list gives no heading either, so that no heading stands over nothing.
  const group = (heading: string, kind: "open-file" | "open-dir", paths: readonly string[]): MenuItem[] =>
    paths.length
      ? [
          {heading},
          ...paths.map(path => ({key: recentKey(kind, path), label: path, title: path, isPath: true})),
        ]
      : []
  const entries = [
    ...group(t("ui.recent_files"), "open-file", recentFiles),
    ...group(t("ui.recent_directories"), "open-dir", recentDirs),
  ]
  // With both lists empty the submenu still gets one line, disabled and with an empty key, to say
  // so.
  return entries.length ? entries : [{key: "", label: t("ui.no_recent_folders"), isDisabled: true}]
}

/** The theme in force stands first. */
function themeEntries({themes, currentTheme}: MenuState): MenuEntry[] {
  const isCurrent = ({id}: ThemeDescriptor) => id === currentTheme
  // Filtering twice keeps the given order of the rest: a, b, c with c in force gives c, a, b. An
  // unknown current id leaves the order as it is and checks nothing.
  return [...themes.filter(isCurrent), ...themes.filter(theme => !isCurrent(theme))].map(theme => ({
    key: theme.id,
    label: theme.name,
    isChecked: isCurrent(theme),
  }))
}

/** The application's menu. */
export function buildAppMenu(state: MenuState): MenuItem[] {
  return [
    {
      key: "file",
      label: t("ui.file"),
      children: [
        entry(FileMenuKey.NEW_WINDOW, t("ui.new_window")),
        "divider",
        entry(FileMenuKey.OPEN_FILE, t("menu.file.openFile")),
        entry(FileMenuKey.OPEN_DIR, t("menu.file.openDir")),
        {...entry(FileMenuKey.OPEN_RECENT, t("ui.recent")), children: recentEntries(state)},
        "divider",
        {...entry(FileMenuKey.SAVE_AS, t("ui.save_as")), isDisabled: !state.hasFile},
        "divider",
        {
          ...entry("export", t("menu.file.export.label")),
          isDisabled: !state.hasNote,
          children: [
            entry(FileMenuKey.PDF, t("ui.export_pdf")),
            entry(FileMenuKey.MD_ZIP, t("ui.export_md_zip")),
            entry(FileMenuKey.HTML, t("menu.file.export.html")),
          ],
        },
      ],
    },
    {
      key: "view",
      label: t("ui.view"),
      children: [entry(ViewMenuKey.RESET_LAYOUT, t("ui.reset_layout"))],
    },
    {key: "theme", label: t("ui.theme"), children: themeEntries(state)},
    {
      key: "help",
      label: t("ui.help"),
      children: [
        ...(serviceConfig.websiteBase
          ? [
              entry(HelpMenuKey.OFFICE_WEB, t("menu.help.officeWeb")),
              entry(HelpMenuKey.RELEASES, t("ui.release_notes")),
            ]
          : []),
        ...(hasUpdates() ? [entry(HelpMenuKey.CHECK_UPDATE, t("menu.help.checkUpdate"))] : []),
        entry(HelpMenuKey.PRIVACY_POLICY, t("ui.privacy_policy")),
        entry(HelpMenuKey.ABOUT, t("ui.about")),
      ],
    },
  ]
}
