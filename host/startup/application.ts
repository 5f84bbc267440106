import type {Shell} from "../../shell"
import {logErrorEvent, logEvent} from "../logging"
import {loadDatabaseEngine} from "../workspace-database"
import {createHost} from "./host"
import type {OpenFiles} from "./open-files"
import {registerMainIpc} from "./services"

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
  /** Opens the window used last, and answers how to bring back the others of its time. */
  const openWindow = async (startupStartedAt: number) => {
    isOpening = true
    try {
      const [hasConsent, remembered, openFile] = await Promise.all([
        consent.hasPrivacyConsent(),
        windows.remembered.read(),
        openFiles.takeFirst(),
      ])
      const window = await windows.createMainWindow({
        ...remembered.pop(),
        onboarding: !hasConsent,
        windowRetrive: true,
        startupStartedAt,
        openFile,
      })
      openFiles.sendRest(window)
      return async () => {
        for (const options of remembered) {
          const other = await windows.createMainWindow({...options, windowRetrive: true})
          const stop = other.onShown(() => {
            stop()
            window.focus()
          })
        }
      }
    } finally {
      isOpening = false
    }
  }
  const openMissingWindow = () => {
    if (isOpening || windows.mainWindows().length) return
    openWindow(Date.now())
      .then(openOthers => openOthers())
      .catch(error => logErrorEvent("window.open.failed", error))
  }
  openFiles.deliverTo({...host, openWindow: openMissingWindow})

  // The page of the first window asks only after this turn, when every service is there.
  const openOthers = await openWindow(startedAt)
  const {startServices} = registerMainIpc(host)
  if (await consent.hasPrivacyConsent()) startServices()

  app.onAllWindowsClosed(() => {
    if (process.platform !== "darwin") app.quit()
  })
  app.onActivate(() => {
    const isInView = windows.mainWindows().some(({isVisible, isMinimised}) => isVisible && !isMinimised)
    if (!isInView && !windows.hidden.restore()) openMissingWindow()
  })

  const isStarted = app.start()
  // The host has time while the browser starts. Whoever needs a database hears of a failure.
  loadDatabaseEngine().catch(() => {})
  await isStarted
  await openOthers()
  const durationMs = Date.now() - startedAt
  console.log(`[startup] Desktop shell ready: ${durationMs} ms`)
  logEvent("info", "startup.main.milestone", {stage: "Desktop shell ready", durationMs})
}
