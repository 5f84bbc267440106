import {baseName, toForwardSlashes} from "../../../packages/core"
import {showNotice} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {fsApi, initialNotesApi, runTimedPhase, windowApi} from "../../services"
import {
  openFileByPath,
  useAppStore,
  useFileTreeStore,
  useLayoutStore,
  useRecentOpenStore,
  useWorkspaceStore,
} from "../../stores"

/** The folder to begin with: the chosen one, the window's own, the latest, or the notes folder, made if need be. */
async function startFolder(notesFolder: string | undefined): Promise<string> {
  const known = notesFolder ?? windowApi.getOpenFolder() ?? useRecentOpenStore().recentDirs[0]
  if (known) return known
  const folder = await initialNotesApi.prepare(await initialNotesApi.get(true))
  if (!(await fsApi.exists(folder))) await fsApi.mkdir(folder, {recursive: true})
  return folder
}

async function openWelcomeNote(folder: string, name: string) {
  const path = await fsApi.join(folder, name)
  const tree = useFileTreeStore()
  const node = tree.treeManager?.findNode(toForwardSlashes(path))
  if (!node?.isFile) return console.error("default welcome note not found", path)
  await tree.updateOpenedFiles(node)
  await useAppStore().saveState()
}

/** A file that can't be opened must not keep the window from starting. */
async function openStartFile(path: string | null): Promise<boolean> {
  if (!path) return false
  try {
    return await openFileByPath(path)
  } catch (error) {
    showNotice("error", {title: baseName(path), content: failureText(error), duration: 10_000})
    return false
  }
}

/** Loads what the user left, then opens the workspace and the file that the window was made for. */
export async function bootstrapWorkspace(notesFolder?: string): Promise<void> {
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

  if (await openStartFile(windowApi.getOpenFile())) await app.saveState()
  else if (isFirstRun || notesFolder !== undefined) await openWelcomeNote(folder, welcomeNote)
}

export async function runStartupPhases(notesFolder?: string): Promise<void> {
  await runTimedPhase("startup.app_info", () => bootstrapWorkspace(notesFolder))
  await runTimedPhase("startup.window_info", async () => {})
}
