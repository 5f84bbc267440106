import {defineStore} from "pinia"
import {computed, ref} from "vue"

/** The tab id of a plugin's workspace view. */
interface WorkspaceTabId {
  pluginId: string
  viewId?: string
}

const WORKSPACE = "workspace:"

export function parseWorkspaceTabId(id: string | null | undefined): WorkspaceTabId | null {
  if (!id?.startsWith(WORKSPACE)) return null
  const [pluginId = "", viewId] = id.slice(WORKSPACE.length).split(":")
  return viewId === undefined ? {pluginId} : {pluginId, viewId}
}

interface RecentTab {
  kind: "extension" | "document"
  key: string
}

/** The tabs that show plugin and theme views, and the order in which all tabs were last shown. */
export const useExtensionTabsStore = defineStore("extension-tabs", () => {
  const openIds = ref<string[]>([])
  /** The extension tab in front, or null while a document is. */
  const activeId = ref<string | null>(null)
  /** Raised whenever an extension tab comes to the front. */
  const activationId = ref(0)
  const workspacePluginId = computed(() => parseWorkspaceTabId(activeId.value)?.pluginId ?? null)
  /** Most recent last. */
  let recent: RecentTab[] = []

  const forget = (kind: RecentTab["kind"], key: string) => {
    recent = recent.filter(tab => tab.kind !== kind || tab.key !== key)
  }
  const remember = (kind: RecentTab["kind"], key: string) => {
    forget(kind, key)
    recent.push({kind, key})
  }
  const latestDocument = () => recent.findLast(tab => tab.kind === "document")?.key

  /** Brings back the tab that was shown before, if it is an extension's. */
  function showLatestExtension() {
    const latest = recent.at(-1)
    activeId.value = latest?.kind === "extension" ? latest.key : null
    if (activeId.value) activationId.value++
  }

  function openPlugin(id: string) {
    if (!openIds.value.includes(id)) openIds.value.push(id)
    remember("extension", id)
    activeId.value = id
    activationId.value++
  }

  function openWorkspace(pluginId: string, viewId?: string) {
    openPlugin(WORKSPACE + pluginId + (viewId ? `:${viewId}` : ""))
  }

  /** Opens a plugin's view unless the user has been to an extension tab already. */
  function openStartupWorkspace(pluginId: string) {
    if (activeId.value === null && activationId.value === 0) openWorkspace(pluginId)
  }

  function showDocument(key = latestDocument()) {
    if (key) remember("document", key)
    activeId.value = null
  }

  /** @returns the document that was shown most recently of those that remain */
  function closeDocumentTab(key: string, wasActive: boolean): string | undefined {
    forget("document", key)
    if (wasActive) showLatestExtension()
    return latestDocument()
  }

  function restoreDocumentTabs(keys: readonly string[], activeKey?: string) {
    const extensions = recent.filter(tab => tab.kind === "extension")
    const ordered = keys.filter(key => key !== activeKey)
    if (activeKey && keys.includes(activeKey)) ordered.push(activeKey)
    const documents = ordered.map((key): RecentTab => ({kind: "document", key}))
    recent = activeId.value ? [...documents, ...extensions] : [...extensions, ...documents]
  }

  function renameDocumentTab(oldKey: string, newKey: string) {
    forget("document", newKey)
    for (const tab of recent) if (tab.kind === "document" && tab.key === oldKey) tab.key = newKey
  }

  function closePlugin(id: string) {
    openIds.value = openIds.value.filter(open => open !== id)
    forget("extension", id)
    if (activeId.value === id) showLatestExtension()
  }

  function closeAll() {
    openIds.value = []
    recent = recent.filter(tab => tab.kind === "document")
    activeId.value = null
  }

  return {
    openIds,
    activeId,
    activationId,
    workspacePluginId,
    openPlugin,
    openWorkspace,
    openStartupWorkspace,
    showDocument,
    closeDocumentTab,
    restoreDocumentTabs,
    renameDocumentTab,
    closePlugin,
    closeAll,
  }
})
