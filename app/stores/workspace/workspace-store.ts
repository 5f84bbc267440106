import {defineStore} from "pinia"
import {computed, ref, watch} from "vue"
import {createTurns, type FilePath, isMarkdownNote, workspaceRootFor} from "../../../packages/core"
import * as desktopWindow from "../../../packages/core/channels/window"
import {documentLifecycle, fsApi, windowApi} from "../../services"
import {ask, getBridge} from "../../services/bridge"
import {JsonStateFile} from "../../services/state-files"
import {within} from "../../services/timeout"
import {useRecentOpenStore} from "../state/recent-open"
import {listOpenFolders} from "../tree/file-node"
import {useFileTreeStore} from "../tree/file-tree-store"
import {WorkspaceResult} from "../workspace-result"
import {useExtensionTabsStore} from "./extension-tabs"
import {useLayoutStore} from "./layout"
import {archiveWindowRecord, listWindowRecords, openRecordPath, openStateFolder} from "./window-records"

/** Milliseconds between the last change of the window and the write of its record. */
const SAVE_DELAY = 400
/** Milliseconds that a closing window waits for its record to be written. */
const CLOSE_TIMEOUT = 5000

/** Binds the window to a workspace folder, and remembers there what the window shows. */
export const useWorkspaceStore = defineStore("workspace-store", () => {
  const fileTreeStore = useFileTreeStore()
  const layoutStore = useLayoutStore()
  const extensionTabs = useExtensionTabsStore()
  const recentOpen = useRecentOpenStore()

  /** The folder that the window should show and could not open. */
  const missingFolder = ref<string>()
  let record: JsonStateFile | undefined
  /** Folders being opened and records being loaded: nothing is saved meanwhile. */
  let busy = 0
  let isRevealing = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const inTurn = createTurns()
  let reveals: Promise<void> = Promise.resolve()

  async function whileBusy<Result>(work: () => Promise<Result>): Promise<Result> {
    busy++
    clearTimeout(timer)
    try {
      return await work()
    } finally {
      busy--
    }
  }

  // ------------------------------------------------------------------------------ the window's record

  async function writeRecord(target: JsonStateFile) {
    await target.load()
    await fileTreeStore.saveState(target)
    await layoutStore.saveState(target)
    await target.flush()
  }

  /** Writes the window's record now. */
  function saveState(): Promise<void> {
    const target = record
    return inTurn(() => target && writeRecord(target))
  }

  function scheduleSave() {
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (!busy) saveState().catch(error => console.error("Could not save workspace", error))
    }, SAVE_DELAY)
  }

  /** Shows what records hold. False when there is nothing that can be shown. */
  const showRecords = (paths: string[], show: (files: JsonStateFile[]) => Promise<WorkspaceResult>) =>
    whileBusy(async () => {
      const files = paths.map(path => new JsonStateFile(path))
      await Promise.all(files.map(file => file.load()))
      if ((await show(files)) !== WorkspaceResult.SUCCESS) return false
      if (!layoutStore.hasPersistedLayout) await layoutStore.loadState(files[0]!)
      return true
    })

  /** Shows what a record of this window holds. */
  const loadState = async (path = record?.filePath): Promise<boolean> =>
    path !== undefined && showRecords([path], ([file]) => fileTreeStore.loadState(file!))

  const openFolders = computed(() => listOpenFolders(fileTreeStore.treeManager?.getRoot()))
  const snapshot = computed(() =>
    JSON.stringify([
      fileTreeStore.workDir,
      fileTreeStore.activeFile?.path,
      fileTreeStore.opendFiles.map(tab => tab.path),
      fileTreeStore.pinnedPaths,
      openFolders.value,
      layoutStore.mergedLayout,
    ]),
  )
  watch(snapshot, () => {
    if (record && !busy) scheduleSave()
  })

  // ------------------------------------------------------------------------------ opening a folder

  /**
   * Brings back what this window had open here when it was closed. A new window takes over from the one closed last; the
   * first one here also from those that other computers have open in the same folder, whose records stay theirs. The
   * other windows of this computer come back by themselves.
   */
  async function adoptRecord(stateFolder: string, recordPath: string) {
    const own = windowApi.getWindowId()
    const known = new Set(await ask(getBridge(), desktopWindow.openWindowIdentities))
    const all = await listWindowRecords(stateFolder)
    const others = all.filter(({identity}) => identity !== own)
    const isFirst = !others.some(({identity}) => known.has(identity))
    const records = others.filter(({identity, isOpen}) => !known.has(identity) && (isFirst || !isOpen))
    const openElsewhere = records.filter(({isOpen}) => isOpen).map(({path}) => path)
    const takeRecord = async (path: string) => {
      const moved = await fsApi.move(path, recordPath)
      if (!moved.success) console.error("Could not move workspace snapshot", moved.message)
    }

    const closed = all.find(({identity}) => identity === own)
    if (closed && (await loadState(closed.path))) return takeRecord(closed.path)
    for (const {path, isOpen} of records) {
      if (!(await showRecords(isOpen ? openElsewhere : [path], fileTreeStore.takeOver))) continue
      if (!isOpen) await takeRecord(path)
      return
    }
  }

  /** Gives the window its record in the folder, and shows what was open there. */
  async function openRecord(folder: string, restore: boolean, isReveal: boolean) {
    const previous = record
    record = undefined
    const stateFolder = await openStateFolder(folder)
    const recordPath = openRecordPath(stateFolder, windowApi.getWindowId())
    record = new JsonStateFile(recordPath)
    if (isReveal) {
      if (!previous || previous.filePath === recordPath) return
      await saveState()
      if (await fsApi.exists(recordPath)) await archiveWindowRecord(previous.filePath)
    } else if (!restore || (await fsApi.exists(recordPath))) await loadState(recordPath)
    else await adoptRecord(stateFolder, recordPath)
  }

  /** @param isCurrent given when the folder follows the active file: false when the user has moved on */
  async function openFolder(
    folder: string,
    restore: boolean,
    isCurrent?: () => boolean,
  ): Promise<WorkspaceResult> {
    const path = folder.trim()
    if (!path) {
      console.warn("open workspace ignored: empty directory")
      return WorkspaceResult.EMPTY_WORK_DIR
    }
    await whileBusy(async () => {
      const isReveal = isCurrent !== undefined
      const result = await fileTreeStore.showFolder(path, isReveal, isCurrent)
      const isWithoutFolder = result === WorkspaceResult.FILE_SYSTEM_ERROR && !fileTreeStore.workDir
      missingFolder.value = isWithoutFolder ? path : undefined
      // The window comes back with the folder also when that is away just now.
      if (result === WorkspaceResult.SUCCESS || isWithoutFolder) windowApi.showsFolder(path)
      if (result !== WorkspaceResult.SUCCESS) return
      recentOpen.setCurrentDir(path)
      try {
        await openRecord(path, restore, isReveal)
      } catch (error) {
        console.warn("The folder keeps no record of its windows", error)
        record = undefined
        if (restore) await fileTreeStore.showLastFile()
      }
    })
    scheduleSave()
    return fileTreeStore.loadError ? WorkspaceResult.FILE_SYSTEM_ERROR : WorkspaceResult.SUCCESS
  }

  /** @param restore brings back what a window had open in the folder */
  async function openWorkSpace(folder: string, restore = true): Promise<WorkspaceResult> {
    const open = () => openFolder(folder, restore)
    return documentLifecycle.active ? documentLifecycle.run("workspace", open) : open()
  }

  /** Saves the record; a window that closes by itself leaves it to the next one. */
  async function closeWorkSpace(reason: string = "close") {
    const close = async () => {
      await layoutStore.flushPending()
      await reveals
      const target = record
      if (!target) return
      await whileBusy(async () => {
        await saveState()
        if (reason === "close") await archiveWindowRecord(target.filePath)
      })
    }
    // A drive that doesn't answer must not keep the window open.
    await within(CLOSE_TIMEOUT, close(), "The workspace's drive doesn't answer").catch(error =>
      console.warn("The folder keeps no record of this window", error),
    )
  }

  // ------------------------------------------------------------------------------ following the active file

  /** Notes bring their workspace with them; files from elsewhere that must not are left alone. */
  function isRevealed(path: string): boolean {
    const {activeFile, activationSource, isTemporary} = fileTreeStore
    return (
      extensionTabs.activeId === null &&
      activeFile?.path === path &&
      isMarkdownNote(path) &&
      !activeFile.keepWorkspace &&
      activationSource !== "drop" &&
      !isTemporary(path)
    )
  }

  async function reveal(path: FilePath) {
    const isCurrent = () => isRevealed(path)
    if (!isCurrent()) return
    const root = workspaceRootFor(path, fileTreeStore.workDir, recentOpen.recentDirs)
    if (root !== fileTreeStore.workDir) {
      isRevealing = true
      try {
        await saveState()
        if (isCurrent()) await openFolder(root, false, isCurrent)
      } finally {
        isRevealing = false
      }
    }
    if (fileTreeStore.activeFile?.path === path) fileTreeStore.revealPathInTree(path)
  }

  watch(
    () => [fileTreeStore.activeFile?.path, fileTreeStore.activationRevision, extensionTabs.activeId] as const,
    ([path]) => {
      if (!path || (busy && !isRevealing) || !isRevealed(path)) return
      reveals = reveals
        .then(() => reveal(path))
        .catch(error => console.error("Could not reveal document workspace", error))
    },
  )

  return {
    fileTreeStore,
    layoutStore,
    missingFolder,
    openWorkSpace,
    closeWorkSpace,
    saveState,
    loadState,
    dump: layoutStore.dump,
  }
})
