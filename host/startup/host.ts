import {readFileSync} from "node:fs"
import {replaceServiceConfig} from "../../config/folivant-services"
import {errorMessage} from "../../packages/core"
import type {Shell} from "../../shell"
import {createDocuments} from "../documents"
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
    const message = errorMessage(error)
    const {goesOn, ok} = texts[dialogs.looks.of().language]
    await dialogs
      .showMessage({kind: "error", title: "Folivant", message, detail: goesOn, buttons: [ok]})
      .catch(() => {})
    isOpen = false
  }
}

/**
 * FOLIVANT_UPDATE_URL is asked for updates. In a development run, FOLIVANT_SERVICES names a JSON file with other
 * addresses of the online services.
 */
function useOtherServices(isPackaged: boolean) {
  const {FOLIVANT_SERVICES, FOLIVANT_UPDATE_URL} = process.env
  if (FOLIVANT_SERVICES && !isPackaged)
    replaceServiceConfig(JSON.parse(readFileSync(FOLIVANT_SERVICES, "utf8")))
  if (FOLIVANT_UPDATE_URL) replaceServiceConfig({updateUrl: FOLIVANT_UPDATE_URL})
}

/** Wires the host's services together. Nothing is shown yet. */
export function createHost(shell: Shell, page: string) {
  const {app} = shell
  useOtherServices(app.isPackaged)
  const ipc = createIpc(shell.bridge, shell.windows, observeRequest)
  const watchPage = installLogging({
    shell,
    ipc,
    build: currentBuildInfo().buildId,
    tellUser: createFailureBox(shell),
  })
  const windows = new ApplicationWindows({shell, ipc, page})
  const lastSteps: (() => Promise<unknown>)[] = []
  const documents = createDocuments({
    shell,
    ipc,
    bringUp: window => windows.bringUp(window),
    async beforeQuit() {
      await windows.remembered.keep()
      for (const step of lastSteps) await step()
      await flushLogsOnQuit().catch(error => console.error("Log flush failed during shutdown", error))
    },
  })
  windows.onCreated(window => documents.protocol.guardWindowClose(window))
  windows.onCreated(watchPage)
  const consent = createPrivacyConsent(app)
  const networkRegion = createRegionStore(app.folders.userData, ipc, () => consent.hasPrivacyConsent())
  /** Adds a step that is taken when every window's documents are settled and the application ends. */
  const beforeQuit = (step: () => Promise<unknown>) => void lastSteps.push(step)
  return {shell, ipc, windows, ...documents, consent, networkRegion, beforeQuit}
}

/** What start-up hands to the services. Each takes the members that it needs. */
export type Host = ReturnType<typeof createHost>
