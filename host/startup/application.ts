import * as documents from "../../packages/core/channels/documents"
import type {Shell, ShellWindow} from "../../shell"
import {DocumentProtocol, DocumentService, WriteCoordinator, writeExistingDocument} from "../documents"
import type {Host} from "../host"
import {createIpc} from "../ipc"
import {flushLogsOnQuit, installLogging, logErrorEvent, logEvent, observeRequest} from "../logging"
import {createPrivacyConsent} from "../privacy"
import {createRegionStore} from "../region"
import {ApplicationWindows} from "../window"
import {currentBuildInfo} from "./build-info"
import {filesFromArgs, type OpenFiles} from "./open-files"
import {registerMainIpc, startServicesOnce} from "./services"

export interface ApplicationOptions {
  shell: Shell
  /** When the process began, in milliseconds since the epoch. */
  startedAt: number
  /** Path of the windows' page below the pages folder. */
  page: string
  openFiles: OpenFiles
}

/** Tells of a failure that nobody caught, one box at a time. */
function createFailureBox(shell: Shell) {
  let isOpen = false
  return async (error: unknown) => {
    if (isOpen) return
    isOpen = true
    const message = error instanceof Error ? error.message : String(error)
    const isChinese = shell.app.locale.toLowerCase().startsWith("zh")
    const detail = isChinese
      ? "应用会继续运行，未保存的文本仍然保留。请保存您的文档。"
      : "The application goes on and keeps your unsaved text. Please save your documents."
    await shell.dialogs
      .showMessage({kind: "error", title: "Folivant", message, detail, buttons: ["OK"]})
      .catch(() => {})
    isOpen = false
  }
}

/** Wires the host's services together. Nothing is shown yet. */
function createHost({shell, page}: ApplicationOptions): Host {
  const ipc = createIpc(shell.bridge, shell.windows, observeRequest)
  const watchPage = installLogging({
    shell,
    ipc,
    build: currentBuildInfo().buildId,
    tellUser: createFailureBox(shell),
  })
  const writeCoordinator = new WriteCoordinator()
  const documentService = new DocumentService(
    writeCoordinator,
    (state, windowIds) => {
      for (const window of shell.windows.all())
        if (windowIds.includes(window.id))
          ipc.send(window, documents.changed, {...state, writable: state.writerId === window.id})
    },
    writeExistingDocument,
  )
  const protocol = new DocumentProtocol({
    shell,
    ipc,
    documentService,
    bringUp: window => {
      if (!windows.hidden.restore(window) && !window.isVisible) window.show()
    },
    beforeQuit: () =>
      flushLogsOnQuit().catch(error => console.error("Log flush failed during shutdown", error)),
  })
  const windows = new ApplicationWindows({
    shell,
    ipc,
    page,
    guardWindowClose: window => protocol.guardWindowClose(window),
    onCreated: watchPage,
    panelOptions: () => undefined,
  })
  const consent = createPrivacyConsent({shell})
  const networkRegion = createRegionStore({ipc, shell, mayDetect: () => consent.hasPrivacyConsent()})
  return {shell, ipc, windows, documentService, writeCoordinator, protocol, consent, networkRegion}
}

/** Opens the first window and offers it every service. */
export async function startApplication(options: ApplicationOptions) {
  const {shell, startedAt, openFiles} = options
  const {app} = shell
  const host = createHost(options)
  const {consent, protocol, windows} = host
  protocol.guardQuit()
  const mainWindows = () => protocol.mainWindows()

  let isOpening = false
  const openWindow = async (startupStartedAt: number, openFile?: string): Promise<ShellWindow> => {
    isOpening = true
    try {
      const window = await windows.createMainWindow({
        onboarding: !(await consent.hasPrivacyConsent()),
        windowRetrive: true,
        startupStartedAt,
        openFile: openFiles.takeFirst() ?? openFile,
      })
      openFiles.sendRest(window)
      return window
    } finally {
      isOpening = false
    }
  }
  const openMissingWindow = () => {
    if (isOpening || mainWindows().length) return
    openWindow(Date.now()).catch(error => logErrorEvent("window.open.failed", error))
  }
  openFiles.deliverTo({
    ...host,
    mainWindows,
    restoreHidden: window => windows.hidden.restore(window),
    openWindow: openMissingWindow,
  })

  // The page of the first window asks only after this turn, when every service is there.
  const firstWindow = await openWindow(startedAt, filesFromArgs(app.args)[0])
  registerMainIpc(host, firstWindow)
  if (await consent.hasPrivacyConsent()) startServicesOnce(host)

  app.onAllWindowsClosed(() => {
    if (process.platform !== "darwin") app.quit()
  })
  app.onActivate(() => {
    const isInView = mainWindows().some(({isVisible, isMinimised}) => isVisible && !isMinimised)
    if (!isInView && !windows.hidden.restore()) openMissingWindow()
  })

  await app.start()
  const durationMs = Date.now() - startedAt
  console.log(`[startup] Desktop shell ready: ${durationMs} ms`)
  logEvent("info", "startup.main.milestone", {stage: "Desktop shell ready", durationMs})
}
