/*
 * Ties the stores that outlive a window to two JSON files, state.json for what is remembered and
 * settings.json for what the user chose. A caller runs init first, which makes the folder, the
 * files and their two JsonStateFile objects, and then loads or saves. Loading reads a file, hands
 * it to its stores one by one and collects their values into it again. Saving makes sure of the
 * folder, collects the values afresh and flushes them.
 */
import {defineStore} from "pinia"
import {ref} from "vue"
import {childPath, createTurns, errorFrom, hasCode} from "../../packages/core"
import {notifyPlugin} from "../../packages/plugin-core"
import {failureText, t} from "../i18n"
import {appApi, fsApi} from "../services"
import {JsonStateFile} from "../services/state-files"
import {usePluginMarketStore} from "./plugin-market/plugin-market"
import {useEditorPreferencesStore} from "./settings/editor-preferences"
import {useGraphStore} from "./settings/graph"
import {useLanguageStore} from "./settings/language"
import {useMarkdownImageStore} from "./settings/markdown-images"
import {useMarkdownShortcutStore} from "./settings/markdown-shortcuts"
import {useOutlineStore} from "./settings/outline"
import {useThemeStore} from "./settings/theme"
import {useDocumentViewStateStore} from "./state/document-view-state"
import {useRecentOpenStore} from "./state/recent-open"

/** A store whose values stand in a file. */
interface PersistedStore {
  saveState(file: JsonStateFile): Promise<unknown>
  loadState(file: JsonStateFile): Promise<unknown>
}

/** Where it can't be made, the window starts all the same, and says so when there is something to save. */
async function ensureFile(path: string) {
  if (await fsApi.exists(path)) return
  // Another window may make the file between the check and this call; EEXIST then means that it is
  // there, which is all that is wanted.
  const result = await fsApi.create(path, "{}")
  if (!result.success && !hasCode(result, "EEXIST")) console.warn("No settings file", result.message)
}

const tellUnsaved = (error: unknown) =>
  notifyPlugin({type: "error", title: t("ui.settings_not_saved"), content: failureText(error)})

/** The files that hold the user's settings and the remembered state of all windows. */
export const useAppStore = defineStore("app-store", () => {
  const recentOpenStore = useRecentOpenStore()
  const pluginMarketStore = usePluginMarketStore()
  const markdownShortcutSettingStore = useMarkdownShortcutStore()
  const markdownImageSettingStore = useMarkdownImageStore()
  const editorPreferencesStore = useEditorPreferencesStore()
  const documentViewStateStore = useDocumentViewStateStore()

  const stateStores: PersistedStore[] = [recentOpenStore, documentViewStateStore]
  /** In the order of their keys in the file. */
  const settingsStores: PersistedStore[] = [
    pluginMarketStore,
    markdownShortcutSettingStore,
    markdownImageSettingStore,
    editorPreferencesStore,
    useThemeStore(),
    useLanguageStore(),
    useOutlineStore(),
    useGraphStore(),
  ]

  const appStoreDir = ref("")
  // Both stay undefined until init has run; until then loading and saving do nothing.
  let stateFile: JsonStateFile | undefined
  let settingsFile: JsonStateFile | undefined
  /** Loads and saves follow one another. */
  const inTurn = createTurns()

  /** Puts exactly the stores' values into the file. */
  async function collect(file: JsonStateFile, stores: PersistedStore[]) {
    // Clearing first lets keys go that none of the stores writes any more; otherwise they would
    // stay in the file.
    file.clear()
    for (const store of stores) await store.saveState(file)
  }

  const load = (file: JsonStateFile | undefined, stores: PersistedStore[]) =>
    inTurn(async () => {
      if (!file) return
      await file.load()
      for (const store of stores) await store.loadState(file)
      // A store may hold something else than the file said, such as a default for a damaged value,
      // so the file takes over what the stores hold now before that is marked as known.
      await collect(file, stores)
      file.markKnown()
    })

  const save = (file: JsonStateFile | undefined, stores: PersistedStore[]) =>
    inTurn(async () => {
      if (!file) return
      // It may have been deleted since the start.
      const folder = await fsApi.mkdir(appStoreDir.value, {recursive: true})
      // Without the folder nothing can be written. Only unsaved settings are told to the user; for
      // the state file the save ends silently.
      if (!folder.success) return void (file === settingsFile && tellUnsaved(errorFrom(folder)))
      await collect(file, stores)
      await file.flush()
    })

  /** Makes the folder and the files where they are missing. */
  async function init() {
    const userDataDir = await appApi.getInstallDir()
    console.log("userDataDir: ", userDataDir)
    const folder = childPath(userDataDir, "appConfig")
    await fsApi.mkdir(folder, {recursive: true})
    appStoreDir.value = folder
    stateFile = new JsonStateFile(childPath(folder, "state.json"))
    const settings = childPath(folder, "settings.json")
    settingsFile = new JsonStateFile(settings, Number.POSITIVE_INFINITY, tellUnsaved)
    await ensureFile(stateFile.filePath)
    await ensureFile(settingsFile.filePath)
  }

  // The file is looked up when one of these four is called, not when its turn comes: a call made
  // before init has set the file does nothing, even if init finishes while it waits.
  const loadState = () => load(stateFile, stateStores)
  const loadSetting = () => load(settingsFile, settingsStores)
  const saveState = () => save(stateFile, stateStores)
  const saveSetting = () => save(settingsFile, settingsStores)

  return {
    appStoreDir,
    recentOpenStore,
    pluginMarketStore,
    markdownShortcutSettingStore,
    markdownImageSettingStore,
    editorPreferencesStore,
    documentViewStateStore,
    init,
    loadState,
    loadSetting,
    saveState,
    saveSetting,
    // State comes before settings, and an error in the first leaves the second unread.
    async load() {
      await loadState()
      await loadSetting()
    },
    async save() {
      await saveState()
      await saveSetting()
    },
    debug: () => recentOpenStore.debug(),
  }
})
