import {websiteUrl} from "../../config/folivant-services"
import type {ShellWindow} from "../../shell"
import {registerApplicationIpc} from "../application"
import {registerDocumentIpc} from "../documents"
import {registerDialogIpc, registerExportIpc} from "../export"
import {registerFileAssociationIpc} from "../file-associations"
import {registerFsIpc} from "../fs"
import {registerGraphIpc} from "../graph"
import type {Host} from "../host"
import {logErrorEvent} from "../logging"
import {registerPrivacyIpc} from "../privacy"
import {registerRegionIpc} from "../region"
import {registerSearchIpc} from "../search"
import {registerTelemetryIpc} from "../telemetry"
import {registerShellIpc, registerWindowIpc} from "../window"

/**
 * Registers what the windows can ask for. Services add hooks that run in the order of registration, so the
 * order is fixed: documents, companion, search, plugin backends, AI, account, window, files, export, dialogs,
 * application folders, plugin market, shell, file associations, graph and user state.
 * @param _firstWindow owns the dialogs of services that have no window of their own
 */
export function registerMainIpc(host: Host, _firstWindow: ShellWindow) {
  registerDocumentIpc({...host, onReady: window => host.windows.expandOnboardingWindow(window)})
  registerSearchIpc(host)
  registerWindowIpc(host)
  registerFsIpc(host)
  registerExportIpc(host)
  registerDialogIpc(host)
  registerApplicationIpc(host)
  registerRegionIpc(host)
  registerShellIpc({...host, websiteAddress: async path => websiteUrl(path)})
  registerFileAssociationIpc(host)
  registerGraphIpc(host)

  const usagePreferences = registerTelemetryIpc(host)
  registerPrivacyIpc({...host, usagePreferences, startServices: () => startServicesOnce(host)})
}

let areStarted = false

/** Starts, once, what may run only with the user's consent: updates and usage statistics. */
export function startServicesOnce({networkRegion}: Host) {
  if (areStarted) return
  areStarted = true
  networkRegion.getRegion().catch(error => logErrorEvent("network-source.detect.failed", error))
}
