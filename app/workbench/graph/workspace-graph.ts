/*
 * Holds the link graph of the active workspace for its readers. A refresh shows the stored graph
 * first if none is there, then replaces it with a freshly computed one and stores that when its
 * structure has changed. Refreshes may overlap; a shared counter lets only the newest one change
 * the state after a wait.
 */
import {defineStore} from "pinia"
import {computed, ref, shallowRef} from "vue"
import type {GraphIndex} from "../../../packages/core/channels/graph"
import {failureText} from "../../i18n"
import {graphIndexApi, linksApi} from "../../services"
import {countsWikiLinks, linkScope} from "../../views"
import {structureOf} from "./visible-graph"

/** Milliseconds without another link until the graph is stored again: all of it goes to the host. */
const SAVE_PAUSE = 60_000

async function loadCachedGraphIndex(root: string): Promise<GraphIndex | null> {
  const stored = await graphIndexApi.load(root).catch(() => null)
  // A graph of another schema or workspace counts as none, just as a failed load does.
  return stored?.schemaVersion === 1 && stored.workspace === root ? stored : null
}

async function saveGraphIndex(root: string, index: GraphIndex) {
  if (index.workspace !== root) throw new Error("Graph index workspace mismatch")
  await graphIndexApi.save(index)
}

/** How the files of the workspace hang together. The last known graph shows until the present one is there. */
export const useWorkspaceGraphStore = defineStore("workspace-graph", () => {
  // Shallow, so Vue notices only a new graph, not changes within one.
  const index = shallowRef<GraphIndex | null>(null)
  const loading = ref(false)
  const error = ref("")
  const activeRoot = ref("")
  /** How long the last refresh took, in milliseconds. */
  const duration = ref(0)
  let generation = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function saveAfter(pause: number, root: string, graph: GraphIndex) {
    // One timer serves all saves. With changes at 0 and 40 seconds, the graph is stored once, at
    // 100.
    clearTimeout(timer)
    const save = () =>
      saveGraphIndex(root, graph).catch(error => console.error("Could not store the graph", error))
    timer = setTimeout(save, pause)
  }

  async function refresh(folder: string) {
    const root = folder.trim()
    const own = ++generation
    const isNewest = () => own === generation
    // The graph of another folder must not show under this one. Refreshing the same folder keeps
    // the graph in view.
    if (activeRoot.value !== root || !root) {
      activeRoot.value = root
      index.value = null
    }
    error.value = ""
    loading.value = Boolean(root)
    // An empty folder has still raised the counter, so a refresh under way can no longer fill the
    // store.
    if (!root) return
    const startedAt = performance.now()
    try {
      const stored = index.value ? null : await loadCachedGraphIndex(root)
      if (stored && isNewest()) index.value = stored
      const graph = await linksApi.graph(linkScope(), countsWikiLinks())
      if (!isNewest()) return
      // Read only now, since it may be the stored graph that was put there above.
      const before = index.value
      index.value = graph
      // With nothing to compare to, the graph is stored without a pause.
      if (!before) saveAfter(0, root, graph)
      else if (structureOf(before) !== structureOf(graph)) saveAfter(SAVE_PAUSE, root, graph)
    } catch (failure) {
      // A graph already shown stays beside the error.
      if (isNewest()) error.value = failureText(failure)
    } finally {
      if (isNewest()) {
        // An older refresh must not end the loading state of the newer one.
        loading.value = false
        duration.value = performance.now() - startedAt
      }
    }
  }

  // Without a graph this is an empty map.
  const nodesByPath = computed(() => new Map(index.value?.nodes.map(node => [node.path, node])))
  return {index, loading, error, activeRoot, duration, nodesByPath, refresh}
})
