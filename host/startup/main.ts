import {join} from "node:path"
import {isValidName, toFilePath} from "../../packages/core"
import {startShell} from "../../shell"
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
const isFirst = await app.acquireLock().catch(async (error: Error) => {
  console.error(error.message)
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
  console.error(error instanceof Error ? error.message : error)
  await flushLogsOnQuit()
  await app.exit(1)
}
