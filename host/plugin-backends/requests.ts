/*
 * Builds the one object that runs plugin backends, with its permission and tool services, and
 * opens it to windows over ipc. Both channels wrap their work in the same answer function as the
 * account models, so a failure is put in words for the window that asked.
 */
import {join} from "node:path"
import * as channels from "../../packages/core/channels/plugin-backends"
import type {Shell} from "../../shell"
import type {DocumentProtocol, DocumentService} from "../documents"
import type {Ipc} from "../ipc"
import {answerWindows} from "../localized-error"
import type {BackendGrants, CheckPackage} from "../plugin-packages"
import type {RegionStore} from "../region"
import {BackendPermission} from "./permission"
import {type BackendOptions, PluginBackends} from "./plugin-backends"
import {ToolConnections} from "./tool-connections"

interface BackendIpcOptions extends Pick<BackendOptions, "callTimeoutMs"> {
  ipc: Ipc
  shell: Pick<Shell, "app" | "dialogs" | "secrets">
  documentService: DocumentService
  protocol: DocumentProtocol
  networkRegion: RegionStore
  checkPackage: CheckPackage
  grants: BackendGrants
  /** Where the plugins lie that ship with the application. */
  bundledPlugins: string
  /** Asks the models of the user's account. */
  accountModels(operation: string, request: unknown, pluginId: string): Promise<unknown>
}

/** Lets windows use the backends of plugins. */
export function registerPluginBackendIpc(options: BackendIpcOptions) {
  const {ipc, shell, checkPackage, grants, bundledPlugins, accountModels} = options
  const {app, dialogs, secrets} = shell
  const {userData, resources} = app.folders
  // Joins the search only when the application isn't packaged; the environment variable replaces
  // the default folder inside the resources.
  const developed = process.env.FOLIVANT_PLUGIN_DEV_DIR ?? join(resources, "remote-plugins")
  const answer = answerWindows(dialogs.looks)
  const backends = new PluginBackends({
    ...options,
    // Comes after the spread so that it replaces the caller's accountModels, which takes no
    // window. The window is split off here for wording a failure, and the other three arguments go
    // on unchanged.
    accountModels: (window, ...request) => answer(window, () => accountModels(...request)),
    secrets,
    permission: new BackendPermission({dialogs, grants, checkPackage, bundledPlugins}),
    tools: new ToolConnections(ipc),
    appVersion: app.version,
    userData,
    pluginFolders: [join(userData, "remote-plugins"), ...(app.isPackaged ? [] : [developed])],
    scriptPath: join(resources, "host", "plugin-backend.js"),
    isHeard: !app.isPackaged,
  })
  ipc.serve(channels, {
    activate: (window, activation) => answer(window, () => backends.activate(window, activation)),
    requestBackend: (window, request) => answer(window, () => backends.request(window, request)),
  })
}
