import {readFileSync} from "node:fs"
import {replaceServiceConfig} from "../../config/folivant-services"
import * as documents from "../../packages/core/channels/documents"
import type {Shell} from "../../shell"
import {DocumentProtocol, DocumentService, WriteCoordinator, writeExistingDocument} from "../documents"
import {createIpc} from "../ipc"
import {flushLogsOnQuit, installLogging, observeRequest} from "../logging"
import {createPrivacyConsent} from "../privacy"
import {createRegionStore} from "../region"
import {ApplicationWindows} from "../window"
import {currentBuildInfo} from "./build-info"
import {texts} from "./texts"

/** Tells of a failure that nobody caught, one box at a time. */
function createFailureBox({dialogs}: Shell) {
  let isOpen = false
  return async (error: unknown) => {
    if (isOpen) return
    isOpen = true
    const message = error instanceof Error ? error.message : String(error)
    const {goesOn, ok} = texts[dialogs.looks.of().language]
    await dialogs
      .showMessage({kind: "error", title: "Folivant", message, detail: goesOn, buttons: [ok]})
      .catch(() => {})
    isOpen = false
  }
}

/** In a development run, FOLIVANT_SERVICES names a JSON file with other addresses of the online services. */
function useDevelopmentServices(isPackaged: boolean) {
  const {FOLIVANT_SERVICES} = process.env
  if (FOLIVANT_SERVICES && !isPackaged)
    replaceServiceConfig(JSON.parse(readFileSync(FOLIVANT_SERVICES, "utf8")))
}

/** Wires the host's services together. Nothing is shown yet. */
export function createHost(shell: Shell, page: string) {
  const {app} = shell
  useDevelopmentServices(app.isPackaged)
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
  const consent = createPrivacyConsent(app)
  const networkRegion = createRegionStore(app.folders.userData, ipc, () => consent.hasPrivacyConsent())
  return {shell, ipc, windows, documentService, writeCoordinator, protocol, consent, networkRegion}
}

/** What start-up hands to the services. Each takes the members that it needs. */
export type Host = ReturnType<typeof createHost>
