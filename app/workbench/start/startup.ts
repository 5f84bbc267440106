import {toFilePath} from "../../../packages/core"
import {t} from "../../i18n"
import {fsApi, initialNotesApi, runTimedPhase, windowApi} from "../../services"
import {
  useAppStore,
  useFileTreeStore,
  useLayoutStore,
  useRecentOpenStore,
  useWorkspaceStore,
} from "../../stores"
import {enterAskedFile} from "./open-asked-file"

/** The folder to begin with: the chosen one, the window's own, the latest, or the notes folder, made if need be. */
async function startFolder(notesFolder: string | undefined): Promise<string> {
  const known = notesFolder ?? windowApi.getOpenFolder() ?? useRecentOpenStore().recentDirs[0]
  if (known) return known
  const folder = await initialNotesApi.get(true)
  // Where it can't be made, the window offers to choose another one.
  return initialNotesApi.prepare(folder).catch(error => {
    console.warn("The notes folder can't be prepared", error)
    return folder
  })
}

async function openWelcomeNote(folder: string, name: string) {
  const path = await fsApi.join(folder, name)
  const tree = useFileTreeStore()
  const node = tree.treeManager?.findNode(toFilePath(path))
  if (!node?.isFile) return console.error("default welcome note not found", path)
  await tree.updateOpenedFiles(node)
  await useAppStore().saveState()
}

/** Loads what the user left, then opens the workspace and the file that the window was made for. */
async function bootstrapWorkspace(notesFolder?: string): Promise<void> {
  const app = useAppStore()
  const recent = useRecentOpenStore()
  // In the language of the welcome screen, before that of the settings takes its place.
  const welcomeNote = t("screens.start.welcome_note")
  await runTimedPhase("startup.layout", () => useLayoutStore().initialize())
  await runTimedPhase("startup.app_config", () => app.init())
  await runTimedPhase("startup.settings", () => app.load())

  const isFirstRun = !recent.recentDirs.length && !recent.recentFiles.length
  const folder = await startFolder(notesFolder)
  const restores = !isFirstRun && notesFolder === undefined && windowApi.getWindowIsRetrive()
  await runTimedPhase("workspace.open", () => useWorkspaceStore().openWorkSpace(folder, restores))

  const asked = windowApi.getOpenFile()
  if (asked && (await enterAskedFile(asked))) await app.saveState()
  else if (isFirstRun || notesFolder !== undefined) await openWelcomeNote(folder, welcomeNote)
}

export async function runStartupPhases(notesFolder?: string): Promise<void> {
  await runTimedPhase("startup.app_info", () => bootstrapWorkspace(notesFolder))
  await runTimedPhase("startup.window_info", async () => {})
}
