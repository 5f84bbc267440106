import type {Shell, ShellWindow} from "../../shell"
import {logErrorEvent, logEvent} from "../logging"
import {createHost} from "./host"
import {filesFromArgs, type OpenFiles} from "./open-files"
import {registerMainIpc, startServicesOnce} from "./services"

interface ApplicationOptions {
  shell: Shell
  /** When the process began, in milliseconds since the epoch. */
  startedAt: number
  /** Path of the windows' page below the pages folder. */
  page: string
  openFiles: OpenFiles
}

/** Opens the first window and offers it every service. */
export async function startApplication(options: ApplicationOptions) {
  const {shell, startedAt, openFiles} = options
  const {app} = shell
  const host = createHost(shell, options.page)
  const {consent, protocol, windows} = host
  protocol.guardQuit()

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
    if (isOpening || windows.mainWindows().length) return
    openWindow(Date.now()).catch(error => logErrorEvent("window.open.failed", error))
  }
  openFiles.deliverTo({...host, openWindow: openMissingWindow})

  // The page of the first window asks only after this turn, when every service is there.
  await openWindow(startedAt, filesFromArgs(app.args)[0])
  registerMainIpc(host)
  if (await consent.hasPrivacyConsent()) startServicesOnce(host)

  app.onAllWindowsClosed(() => {
    if (process.platform !== "darwin") app.quit()
  })
  app.onActivate(() => {
    const isInView = windows.mainWindows().some(({isVisible, isMinimised}) => isVisible && !isMinimised)
    if (!isInView && !windows.hidden.restore()) openMissingWindow()
  })

  await app.start()
  const durationMs = Date.now() - startedAt
  console.log(`[startup] Desktop shell ready: ${durationMs} ms`)
  logEvent("info", "startup.main.milestone", {stage: "Desktop shell ready", durationMs})
}
