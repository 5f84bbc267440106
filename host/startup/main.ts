import {join} from "node:path"
import {errorMessage, isValidName, toFilePath} from "../../packages/core"
import {startShell} from "../../shell"
import {isDoneWithin} from "../patience"
import {currentBuildInfo} from "./build-info"
import {OpenFiles} from "./open-files"

const startedAt = Date.now()
const shell = startShell({
  name: "Folivant",
  version: currentBuildInfo().version,
  resources: toFilePath(join(import.meta.dirname, "..")),
  icon: join(import.meta.dirname, "tray-icon.png"),
  canBeName: name => isValidName(name),
})
const {app} = shell

// A run from the sources keeps its files apart from those of the installed application.
if (!app.isPackaged) app.setUserDataFolder(`${app.folders.userData}-dev`)
const openFiles = new OpenFiles(app)

/** Says why no window comes: on the desktop too where nobody sees a terminal, as after a click on the icon. */
async function tellFailure(message: string) {
  console.error(message)
  if (process.stderr.isTTY) return
  const {onShown, onFailed} = shell.desktop.notify({title: app.name, body: message})
  await isDoneWithin(
    2000,
    new Promise<void>(resolve => {
      onShown(resolve)
      onFailed(() => resolve())
    }),
  )
}

const isFirst = await app.acquireLock().catch(async (error: Error) => {
  await tellFailure(error.message)
  return app.exit(1)
})
if (!isFirst) process.exit()

// A second start ends above, before the host has loaded.
const [{flushLogsOnQuit, logErrorEvent}, {startApplication}] = await Promise.all([
  import("../logging"),
  import("./application"),
])
const developmentPage = !app.isPackaged && process.env.FOLIVANT_APP_PAGE
const page = developmentPage ? `../development/${developmentPage}` : "app/index.html"
try {
  await startApplication({shell, startedAt, page, openFiles})
} catch (error) {
  logErrorEvent("startup.main.failed", error)
  await tellFailure(errorMessage(error))
  await flushLogsOnQuit()
  await app.exit(1)
}
