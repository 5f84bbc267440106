import * as clients from "./clients"
import * as previews from "./diagram-previews"
import * as documents from "./documents"
import {registerTextNavigator, revealTextLocation} from "./navigation"
import {registerHostTools, registerSearchPreparation, searchApi} from "./search"

const {appApi, dialogApi, exportApi, fsApi, shellApi, windowApi} = clients

const desktopPlatform = {
  app: appApi,
  fs: fsApi,
  window: windowApi,
  dialog: dialogApi,
  shell: shellApi,
  export: exportApi,
}

/** All clients of the host. Plugins receive this object: its members are a public interface. */
export const desktop = Object.freeze({
  DocumentClient: documents.DocumentClient,
  PluginDocument: documents.PluginDocument,
  accountApi: clients.accountApi,
  aiApi: clients.aiApi,
  appApi,
  desktopExperienceApi: clients.desktopExperienceApi,
  desktopPlatform,
  dialogApi,
  documentLifecycle: documents.documentLifecycle,
  documentsApi: documents.documentsApi,
  documentsForWindow: documents.documentsForWindow,
  exportApi,
  fileAssociationApi: clients.fileAssociationApi,
  filePathApi: clients.filePathApi,
  fsApi,
  getBaseFromPath: previews.getBaseFromPath,
  getDiagramPreviewPath: previews.getDiagramPreviewPath,
  getNameFromPath: previews.getNameFromPath,
  graphIndexApi: clients.graphIndexApi,
  initialNotesApi: clients.initialNotesApi,
  initializeDocumentLifecycle: documents.initializeDocumentLifecycle,
  languageApi: clients.languageApi,
  loggingApi: clients.loggingApi,
  onApplicationOpenFiles: clients.onApplicationOpenFiles,
  onCloseTabShortcut: clients.onCloseTabShortcut,
  pluginBackendApi: clients.pluginBackendApi,
  pluginMarketApi: clients.pluginMarketApi,
  privacyPolicyApi: clients.privacyPolicyApi,
  registerHostTools,
  registerSearchPreparation,
  registerTextNavigator,
  revealTextLocation,
  searchApi,
  setDocumentRendererReady: clients.setDocumentRendererReady,
  shellApi,
  telemetryApi: clients.telemetryApi,
  updaterApi: clients.updaterApi,
  userStateApi: clients.userStateApi,
  windowApi,
  writeDiagramPreview: previews.writeDiagramPreview,
})
