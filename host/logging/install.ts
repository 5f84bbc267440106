import {randomUUID} from "node:crypto"
import {join} from "node:path"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {logEvent, setLogStore} from "./log"
import {logMetrics} from "./metrics"
import {PageLogs} from "./pages"
import {registerLoggingIpc} from "./requests"
import {LogStore} from "./store"

/**
 * A failure that nobody caught would end the process, and the unsaved texts with it. It is logged and told,
 * and the host goes on.
 */
function surviveFailures(store: LogStore, tellUser: (error: unknown) => void) {
  // A terminal that was closed must not count as a failure each time something is printed.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {})
  process.on("uncaughtException", error => {
    store.fatal("main.uncaught_exception", error)
    console.error(error)
    tellUser(error)
  })
  process.on("unhandledRejection", reason => {
    store.fatal("main.unhandled_rejection", reason)
    const error = reason instanceof Error ? reason : new Error("Unhandled non-Error rejection")
    setImmediate(() => {
      throw error
    })
  })
}

interface InstallLoggingOptions {
  shell: Shell
  ipc: Ipc
  /** Identifies the build in every record. */
  build: string
  tellUser(error: unknown): void
}

/** Opens the diagnostic log. Returns the function that makes the log watch a window's page. */
export function installLogging({shell, ipc, build, tellUser}: InstallLoggingOptions) {
  const {isPackaged, version, folders} = shell.app
  const store = new LogStore(join(folders.userData, "logs"), {
    session: randomUUID(),
    pid: process.pid,
    version,
    build,
    platform: process.platform,
    arch: process.arch,
    environment: isPackaged ? "production" : "development",
  })
  setLogStore(store, {keepsDebug: !isPackaged})
  logEvent("info", "app.start")
  surviveFailures(store, tellUser)
  const pages = new PageLogs(store, !isPackaged)
  registerLoggingIpc(shell, ipc, store, pages)
  logMetrics(shell.app)
  return (window: ShellWindow) => pages.watch(window)
}
