/*
 * Joins the headings of the active file with the remembered open ones and hands out the rows to
 * draw. The nodes are read when the path changes and then replaced by each matching snapshot; from
 * them the computed values derive all rows, the open keys and the visible rows. Toggling writes to
 * `headings`, whose map is reactive, so the rows follow without further calls.
 */
import {createSharedComposable} from "@vueuse/core"
import {computed, nextTick, onScopeDispose, shallowRef, watch} from "vue"
import {isMarkdownNote, outlineKey} from "../../../packages/core"
import {
  getPluginOutline,
  navigatePluginOutline,
  type OutlineNode,
  subscribePluginOutline,
} from "../../../packages/plugin-core"
import {appEvents} from "../../services"
import {useExtensionTabsStore, useFileTreeStore, useLayoutStore} from "../../stores"
import {createExpandedHeadings} from "./expanded-headings"
import {type OutlineRow, openRows, outlineRows} from "./outline-rows"

/** The headings of the active file, the same in each panel that shows them. */
export const useOutline = createSharedComposable(() => {
  const tree = useFileTreeStore()
  const headings = createExpandedHeadings()
  const path = computed(() => tree.activeFile?.path ?? "")
  const nodes = shallowRef<OutlineNode[]>([])

  watch(
    path,
    path => {
      nodes.value = (path && getPluginOutline(path)?.nodes) || []
    },
    {immediate: true},
  )
  onScopeDispose(
    subscribePluginOutline(snapshot => {
      // Snapshots carry the normalised key of their file, so the path is normalised before
      // comparing. Those of other files are ignored.
      if (path.value && snapshot.filePath === outlineKey(path.value)) nodes.value = snapshot.nodes
    }),
  )
  watch(
    () => tree.workDir ?? "",
    folder =>
      headings
        .useWorkspace(folder)
        .catch(error => console.error("Could not read the outline state of the workspace", error)),
    {immediate: true},
  )

  const allRows = computed(() => outlineRows(nodes.value))
  // Headings with nothing below them have an undefined `isOpen` and drop out here.
  const parents = computed(() => allRows.value.filter(({isOpen}) => isOpen).map(({key}) => key))
  /** All are open until the user closes one. */
  const open = computed(() => new Set(headings.of(path.value) ?? parents.value))
  const rows = computed(() => openRows(allRows.value, open.value))
  // `every` holds for an empty list, so the length keeps a flat outline from counting as expanded.
  const allExpanded = computed(
    () => parents.value.length > 0 && parents.value.every(key => open.value.has(key)),
  )

  // Filtering the parents keeps the keys in text order and drops those that no longer belong to a
  // heading with others below it.
  function setOpen(keys: Iterable<string>) {
    const wanted = new Set(keys)
    if (path.value)
      headings.set(
        path.value,
        parents.value.filter(key => wanted.has(key)),
      )
  }
  const expandAll = () => setOpen(parents.value)
  // An empty list is stored, which `??` doesn't replace, so the file stays closed instead of
  // falling back to all open.
  const collapseAll = () => setOpen([])

  return {
    path,
    rows,
    allExpanded,
    /** Stores at once which headings are open, before the window closes. */
    save: headings.save,
    expandAll,
    collapseAll,
    toggleAll: () => (allExpanded.value ? collapseAll() : expandAll()),
    toggle({key, isOpen}: OutlineRow) {
      setOpen(isOpen ? [...open.value].filter(other => other !== key) : [...open.value, key])
    },
    async jumpTo({node: {id}}: OutlineRow) {
      // Whatever lies over the text goes away.
      useExtensionTabsStore().showDocument()
      useLayoutStore().showMiddle()
      // Lets Vue bring the document back into the page before the jump is sent to it.
      await nextTick()
      if (!isMarkdownNote(path.value)) return navigatePluginOutline(path.value, id)
      appEvents.emitSync("markdown-outline-jump", {path: path.value, id: Number(id)})
    },
  }
})
