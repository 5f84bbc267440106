/*
 * Runs plugin backends as processes for the windows that enabled them. Activating records for a
 * window which build, known by its hash, the user allowed; a request checks that record against
 * the package on disk, then starts or reuses the plugin's one process and files the call under a
 * number that its result must carry. Messages from the process either settle such a call or ask
 * the host for something, which is answered under the message's own id. However a process ends, it
 * leaves the map of current ones, its tool questions are closed and its open calls fail.
 */
import {dirname, join} from "node:path"
import {errorMessage} from "../../packages/core"
import type {BackendActivation, BackendRequest} from "../../packages/core/channels/plugin-backends"
import type {ServiceRegion} from "../../packages/core/channels/region"
import type {BackendToHost, HostOperationMessage, Outcome} from "../../packages/plugin-core/backend"
import type {ShellWindow} from "../../shell"
import type {CheckPackage} from "../plugin-packages"
import type {RegionStore} from "../region"
import {type BackendProcess, startBackendProcess} from "./backend-process"
import {BackendCall} from "./call"
import {type FoundBackend, findBackend, readStamp} from "./find-backend"
import {type OperationServices, serveOperation} from "./host-operations"
import type {BackendPermission} from "./permission"
import {failure} from "./texts"
import type {ToolConnections} from "./tool-connections"

const LONGEST_METHOD = 100

export interface BackendOptions extends OperationServices {
  networkRegion: Pick<RegionStore, "getRegion">
  permission: BackendPermission
  tools: ToolConnections
  checkPackage: CheckPackage
  /** Asks the models of the user's account. A failure speaks the language of the window that wants an answer. */
  accountModels(window: ShellWindow, operation: string, request: unknown, pluginId: string): Promise<unknown>
  appVersion: string
  userData: string
  /** Folders that hold plugins, the user's own first. */
  pluginFolders: string[]
  /** The script that runs backends. */
  scriptPath: string
  /** Whether backends may print to the host's output. */
  isHeard: boolean
  /** Default: ten minutes. */
  callTimeoutMs?: number
}

/** The running process of a plugin's backend; there is at most one a plugin. */
interface Backend {
  pluginId: string
  /** The build that it was started from. */
  hash: string
  process: BackendProcess
  calls: Map<number, BackendCall>
}

/** Runs the backends of plugins for the windows that have them enabled. */
export class PluginBackends {
  /** By window, then by plugin. */
  private readonly activations = new Map<ShellWindow, Map<string, FoundBackend>>()
  /**
   * By plugin id. A process that was stopped or replaced is no longer in here, which is what
   * isCurrent tests.
   */
  private readonly backends = new Map<string, Backend>()
  private lastCall = 0

  constructor(private readonly options: BackendOptions) {}

  /** Lets a window use a plugin's backend once the user has allowed it, or ends that. */
  async activate(window: ShellWindow, {id, enabled, version}: BackendActivation): Promise<void> {
    if (!enabled) return this.deactivate(window, id)
    const found = await this.find(id, version)
    await this.options.permission.confirm(window, id, found.hash, found.name)
    // The lookup and the question to the user take time, in which the window may have closed;
    // storing the activation then would leave an entry for a window that is gone.
    if (window.isDestroyed) throw new Error("Window was closed")
    this.activationsOf(window).set(id, found)
    // Of a package that was installed again, the old script is not to go on.
    const running = this.backends.get(id)
    // Other windows may still hold the old hash: their next request finds a different build and
    // fails until they enable the plugin again.
    if (running && running.hash !== found.hash) this.stop(running, failure("replaced"))
  }

  async request(window: ShellWindow, {id, method, payload}: BackendRequest): Promise<unknown> {
    const activation = this.activations.get(window)?.get(id)
    if (!activation) throw failure("notEnabled")
    if (typeof method !== "string" || method.length > LONGEST_METHOD) throw new Error("Invalid plugin method")
    const stamp = readStamp(dirname(activation.entry))
    // With an unchanged stamp and a process of this build running, the lookup is skipped.
    // Otherwise the package is found again: the same hash under a new stamp is accepted and the
    // stamp remembered, while another hash means that the user allowed something else.
    if (stamp !== activation.stamp || this.backends.get(id)?.hash !== activation.hash) {
      const found = await this.find(id)
      if (found.hash !== activation.hash) throw failure("packageChanged")
      activation.stamp = found.stamp
    }
    const serviceRegion = await this.options.networkRegion.getRegion()
    // Since the first check, awaits may have let the window close or the plugin be disabled, or
    // enabled anew, which stores another object; so identity is compared. From here to sending
    // there is no await, so nothing can come between.
    if (window.isDestroyed || this.activations.get(window)?.get(id) !== activation)
      throw failure("notEnabled")
    return this.call(this.start(id, activation), window, {serviceRegion, method, payload})
  }

  private call(
    backend: Backend,
    window: ShellWindow,
    request: {serviceRegion: ServiceRegion; method: string; payload: unknown},
  ) {
    return new Promise((resolve, reject) => {
      const id = ++this.lastCall
      const timeoutMs = this.options.callTimeoutMs ?? 600_000
      // Ends the whole process, not just this call: the other calls open on it fail with the same
      // reason.
      const onTimeout = () => this.stop(backend, failure("timedOut"))
      backend.calls.set(id, new BackendCall({id, window, timeoutMs, onTimeout, resolve, reject}))
      backend.process.send({type: "request", id, windowId: window.id, ...request}, error =>
        this.settle(backend, id, error),
      )
    })
  }

  private start(pluginId: string, {entry, hash, modelService}: FoundBackend): Backend {
    const running = this.backends.get(pluginId)
    if (running?.hash === hash) return running
    if (running) this.stop(running, failure("replaced"))
    const {scriptPath, isHeard, userData} = this.options
    // The callbacks name the constant that is still being set, so they may run only after
    // startBackendProcess has returned.
    const backend: Backend = {
      pluginId,
      hash,
      calls: new Map(),
      process: startBackendProcess({
        scriptPath,
        isHeard,
        start: {entry, storageDir: join(userData, "plugin-data", pluginId), modelService},
        onMessage: message => this.receive(backend, message),
        onEnd: ({error, code}) =>
          this.end(backend, error ? new Error(error) : failure("stopped", String(code))),
      }),
    }
    this.backends.set(pluginId, backend)
    return backend
  }

  private receive(backend: Backend, message: BackendToHost) {
    if (message.type === "result")
      this.settle(backend, message.id, message.error ? new Error(message.error) : {value: message.value})
    else if (message.type === "host") void this.serve(backend, message)
  }

  /**
   * Takes the call out before settling it, so the first outcome counts; a result for a number that
   * is unknown or already settled is ignored.
   */
  private settle(backend: Backend, callId: number, outcome: {value: unknown} | Error) {
    const call = backend.calls.get(callId)
    backend.calls.delete(callId)
    call?.settle(outcome)
  }

  // ------------------------------------------------------------------------------------ what backends ask

  private async serve(backend: Backend, message: HostOperationMessage) {
    // If the outcome can't be sent, the text of the error goes out in its place under the same id.
    const answer = (outcome: Outcome) =>
      backend.process.send({type: "host-result", id: message.id, ...outcome}, error =>
        backend.process.send({type: "host-result", id: message.id, error: error.message}),
      )
    // Questions about a window go through its activation; the others get the call that they name,
    // or undefined when that is over.
    const concernsWindow = message.operation === "model-service" || message.operation.startsWith("tools-")
    if (!concernsWindow)
      return serveOperation(this.options, backend.calls.get(message.invocation), message, answer)
    try {
      answer({value: await this.askWindow(backend, message)})
    } catch (error) {
      if (this.isCurrent(backend)) answer({error: errorMessage(error)})
    }
  }

  /** Serves what concerns a window that has the plugin enabled: its tools, and the account's models. */
  private async askWindow(backend: Backend, {operation, windowId, args}: HostOperationMessage) {
    const {pluginId} = backend
    const [request] = args
    const window = [...this.activations.keys()].find(({id}) => id === windowId)
    const activation = window && this.activations.get(window)?.get(pluginId)
    // Without a window of that id, or with the plugin not enabled there, activation is undefined
    // and the hash comparison fails, so the lookup after it isn't reached without a window. Asking
    // again later also notices a plugin that was disabled or enabled anew in between.
    const isConnected = () =>
      this.isCurrent(backend) &&
      activation?.hash === backend.hash &&
      this.activations.get(window!)?.get(pluginId) === activation

    if (operation === "model-service") {
      const {accountModels, networkRegion} = this.options
      // Checked before the models are asked and once more before their answer is handed over,
      // since plugin, process or region can change meanwhile.
      const isOpen = async () =>
        isConnected() && activation!.modelService && (await networkRegion.getRegion()) === "china"
      if (!(await isOpen())) throw new Error("Account model connection is not enabled")
      const answer = await accountModels(window!, String(request), args[1], pluginId)
      if (!(await isOpen())) throw new Error("Account model connection changed")
      return answer
    }
    if (!isConnected()) throw new Error("Plugin tool connection is not enabled")
    const {tools} = this.options
    if (operation === "tools-cancel") {
      if (typeof request !== "string") throw new Error("Invalid tool cancellation ID")
      return tools.close(backend, windowId, request)
    }
    return tools.request({
      owner: backend,
      window,
      pluginId,
      operation: operation === "tools-list" ? "list" : "call",
      request,
    })
  }

  // ------------------------------------------------------------------------------------ ends

  private deactivate(window: ShellWindow, pluginId: string) {
    this.activations.get(window)?.delete(pluginId)
    const backend = this.backends.get(pluginId)
    if (!backend) return
    this.options.tools.close(backend, window.id)
    // With windows A and B using the plugin, disabling it in A leaves the process to B, unless a
    // call of A is open: then the process ends, B's calls fail too, and B's next request starts a
    // new one.
    const isBusy = [...backend.calls.values()].some(call => call.window === window)
    const isUsed = [...this.activations.values()].some(plugins => plugins.has(pluginId))
    if (isBusy || !isUsed) this.stop(backend, failure("disabled"))
  }

  /** Ends a backend that runs. Its calls fail at once; what they had prepared goes on when it is gone. */
  private stop(backend: Backend, reason: Error) {
    this.end(backend, reason, backend.process.end())
  }

  /**
   * May run twice for one process, from stop and from the process's own end. The second run finds
   * no calls left, and must not remove a successor that already stands under the same plugin id.
   */
  private end(backend: Backend, reason: Error, isGone?: Promise<void>) {
    if (this.isCurrent(backend)) this.backends.delete(backend.pluginId)
    this.options.tools.close(backend)
    const calls = [...backend.calls.values()]
    backend.calls.clear()
    for (const call of calls) call.settle(reason, isGone)
  }

  // ------------------------------------------------------------------------------------ common

  private isCurrent(backend: Backend) {
    return this.backends.get(backend.pluginId) === backend
  }

  /** A page that goes away, for good or to load again, takes its activations with it. */
  private activationsOf(window: ShellWindow) {
    const known = this.activations.get(window)
    if (known) return known
    const plugins = new Map<string, FoundBackend>()
    this.activations.set(window, plugins)
    const leave = () => {
      // Goes over a copy, because deactivate deletes from the same map.
      for (const id of [...plugins.keys()]) this.deactivate(window, id)
      this.activations.delete(window)
      for (const remove of hooks) remove()
    }
    const hooks = [window.onPageLeft(leave), window.onClosed(leave)]
    return plugins
  }

  private find(id: string, version?: string) {
    const {pluginFolders: folders, checkPackage, appVersion} = this.options
    return findBackend(id, version, {folders, checkPackage, appVersion})
  }
}
