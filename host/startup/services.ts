import type {ShellWindow} from "../../shell"
import {registerDocumentIpc} from "../documents"
import {registerFsIpc} from "../fs"
import type {Host} from "../host"
import {registerShellIpc, registerWindowIpc} from "../window"

/**
 * Registers what the windows can ask for. Services add hooks that run in the order of registration, so the
 * order is fixed: documents, companion, search, plugin backends, AI, account, window, files, export, dialogs,
 * application folders, plugin market, shell, file associations, graph and user state.
 * @param _firstWindow owns the dialogs of services that have no window of their own
 */
export function registerMainIpc(host: Host, _firstWindow: ShellWindow) {
  registerDocumentIpc({...host, onReady: window => host.windows.expandOnboardingWindow(window)})
  registerWindowIpc(host)
  registerFsIpc(host)
  registerShellIpc({
    ...host,
    websiteAddress: async () => {
      throw new Error("This build has no website")
    },
  })
}

let areStarted = false

/** Starts, once, what may run only with the user's consent: updates and usage statistics. */
export function startServicesOnce(_host: Host) {
  if (areStarted) return
  areStarted = true
}
