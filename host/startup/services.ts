/*
 * Builds the objects that several services share, registers the services on the host's channels,
 * and passes what one registration returns to those that need it. The work that needs consent is
 * only prepared here: the returned function starts it, called either by the start-up code or
 * through the privacy service, which gets the same function.
 */
import {join} from "node:path"
import {registerAccountIpc} from "../account"
import {registerAiIpc} from "../ai"
import {ApplicationFolders, registerApplicationIpc} from "../application"
import {registerCompanionIpc} from "../companion"
import {registerDialogIpc} from "../dialogs"
import {registerDocumentIpc} from "../documents"
import {registerExportIpc} from "../export"
import {registerFileAssociationIpc} from "../file-associations"
import {registerFsIpc} from "../fs"
import {registerLinkIpc} from "../links"
import {logErrorEvent} from "../logging"
import {registerPlantumlIpc} from "../plantuml"
import {registerPluginBackendIpc} from "../plugin-backends"
import {registerPluginMarketIpc} from "../plugin-market"
import {BackendGrants, createPackageCheck, syncBundledPlugins} from "../plugin-packages"
import {registerPrivacyIpc} from "../privacy"
import {registerRegionIpc} from "../region"
import {registerSearchIpc} from "../search"
import {registerTelemetryIpc} from "../telemetry"
import {registerUpdaterIpc} from "../updater"
import {registerShellIpc, registerWindowIpc} from "../window"
import {registerWorkspaceDatabaseIpc} from "../workspace-database"
import {currentBuildInfo} from "./build-info"
import type {Host} from "./host"

/**
 * Registers what the windows can ask for. Services add hooks that run in the order of registration, so the
 * order is fixed: documents, companion, search, plugin backends, AI, account, window, files, export, dialogs,
 * application folders, plugin market, shell, file associations, workspace database.
 */
export function registerMainIpc(host: Host) {
  const {ipc, shell, windows, consent} = host
  const {app, desktop, dialogs, printing, spelling} = shell
  const {userData, resources} = app.folders

  // One check serves the bundled plugins, the plugin backends and the market.
  const checkPackage = createPackageCheck(join(resources, "host", "package.worker.js"))
  const bundledPlugins = join(resources, "bundled-plugins")
  // The same grants go to the syncing of bundled plugins and to the backends, so both work on one
  // object.
  const grants = new BackendGrants(userData)
  const folders = new ApplicationFolders({
    app,
    welcomeNotes: join(resources, "host"),
    // In a run from the sources, plugins are refreshed even when their version is the same.
    syncBundledPlugins: target =>
      syncBundledPlugins(bundledPlugins, target, {
        verify: folder => checkPackage({folder}),
        grants,
        refreshSameVersion: !app.isPackaged,
      }),
  })

  registerDocumentIpc({...host, onReady: window => windows.expandOnboardingWindow(window)})
  registerSearchIpc({...host, app})
  registerPluginBackendIpc({
    ...host,
    checkPackage,
    grants,
    bundledPlugins,
    // The constant is set only further down, when the account service is registered. The function
    // reads it when it is called; passing accountModels itself here would throw.
    accountModels: (...request) => accountModels.operation(...request),
  })
  // The companion service below takes this activity, so AI has to be registered before it.
  const {activity} = registerAiIpc({ipc, userData, dialogs, secrets: shell.secrets})
  registerCompanionIpc({...host, activity, settle: window => host.protocol.takeInput(window)})
  const {accountModels} = registerAccountIpc(host)
  registerWindowIpc({ipc, windows})
  // The file service gets the links as its observer, so they are registered first.
  const links = registerLinkIpc({...host, app})
  registerFsIpc({...host, dialogs, observer: links})
  registerExportIpc({ipc, dialogs, printing})
  registerDialogIpc({ipc, dialogs})
  registerApplicationIpc({ipc, spelling, folders})
  registerRegionIpc(host)
  // Asks for the folder at each call instead of fixing it now.
  const pluginFolder = () => folders.remotePluginDirectory()
  registerPluginMarketIpc({...host, app, dialogs, checkPackage, pluginFolder, bundledPlugins})
  registerPlantumlIpc(host)
  registerShellIpc({...host, desktop})
  registerFileAssociationIpc({ipc, app, desktop})
  registerWorkspaceDatabaseIpc({ipc, userData})

  const usage = registerTelemetryIpc(host)
  const updater = registerUpdaterIpc({...host, usage, build: currentBuildInfo()})
  // Runs after the windows to remember are kept and before the logs are flushed, so what it logs
  // is still written.
  host.beforeQuit(() => updater.installAtQuit())

  let areStarted = false
  /** Starts, once, what may run only with the user's consent: updates and usage statistics. */
  const startServices = () => {
    // Start-up calls this when consent was given earlier, the privacy service may call it later.
    // The flag is set before the work begins, so a second call does nothing.
    if (areStarted) return
    areStarted = true
    // Nobody waits for the region: a failure is logged, and updates and usage go on without it.
    host.networkRegion.getRegion().catch(error => logErrorEvent("network-source.detect.failed", error))
    updater.scheduleAutomaticCheck()
    void usage.schedule()
  }
  // Comes last, since it needs both the usage service and the function above.
  registerPrivacyIpc({ipc, app, consent, usage, startServices})
  return {startServices}
}
