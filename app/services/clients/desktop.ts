import * as application from "../../../packages/core/channels/application"
import * as dialogs from "../../../packages/core/channels/dialogs"
import * as exporting from "../../../packages/core/channels/export"
import * as associations from "../../../packages/core/channels/file-associations"
import * as privacy from "../../../packages/core/channels/privacy"
import * as desktopShell from "../../../packages/core/channels/shell"
import {ask, getBridge, requester, sender} from "../bridge"

/** Pickers; each answers null when the user cancels. */
export const dialogApi = {
  selectDir: requester(dialogs.selectDir),
  selectFile: requester(dialogs.selectFile),
  /** Asks where to save a Markdown file; proposes the given path. */
  saveFile: requester(dialogs.saveFile),
  /** The host's dialogs look and speak like this window from now on. */
  matchWindow: sender(dialogs.matchWindow),
}

export const shellApi = {
  openExternal: sender(desktopShell.openExternal),
  /** Opens a page of the maker's website. */
  openOfficeWeb: (path = "") => ask(getBridge(), desktopShell.openWebsite, path),
  openPath: requester(desktopShell.openPath),
  showItemInFolder: requester(desktopShell.showItemInFolder),
}

export const appApi = {
  /** The user data folder. */
  getInstallDir: requester(application.userDataFolder),
  getRemotePluginDir: requester(application.remotePluginFolder),
}

export const initialNotesApi = {
  /** The notes folder to offer; with true, the default one whatever was chosen before. */
  get: async (builtIn = false) => ask(getBridge(), application.initialNotesFolder, builtIn),
  /** Puts the welcome note into the folder and answers the folder's absolute path. */
  prepare: async (folder: string, locale = "") =>
    ask(getBridge(), application.prepareInitialNotes, folder, locale),
}

export const languageApi = {
  initial: requester(application.initialLanguage),
}

export const fileAssociationApi = {
  get: requester(associations.fileAssociationStatus),
  set: requester(associations.setFileAssociation),
  openSettings: requester(associations.openFileAssociationSettings),
}

export const exportApi = {
  selectPdfPath: requester(exporting.selectPdfPath),
  exportPdfToPath: requester(exporting.exportPdfToPath),
  exportPdf: requester(exporting.exportPdf),
  exportHtml: requester(exporting.exportHtml),
  exportMarkdownZip: requester(exporting.exportMarkdownZip),
  filesOutside: requester(exporting.filesOutside),
}

export const privacyPolicyApi = {
  get: requester(privacy.getPolicy),
  accept: requester(privacy.acceptPolicy),
  /** Quits the application. */
  decline: requester(privacy.declinePolicy),
}
