/*
 * Keeps the pane layout as one partial set of values laid over the defaults, from which the full
 * and the visible layout are computed. Loading fills that set from a JSON file; later changes to
 * it start a timer whose end writes the full layout back. Nothing is written until `initialize`
 * has set the file, nor while it is loading. `saveState` and `loadState` take any state file, so
 * window records can carry the layout too.
 */
import {defineStore} from "pinia"
import {computed, ref, watch} from "vue"
import {childPath} from "../../../packages/core"
import {appApi, fsApi} from "../../services"
import {JsonStateFile} from "../../services/state-files"
import {WorkspaceResult} from "../workspace-result"

/** Panes of the window; lengths in pixels. */
const DEFAULT_LAYOUT = {
  initialLeftPx: 300,
  initialRightPx: 300,
  minLeft: 150,
  minRight: 200,
  minMiddle: 300,
  dividerWidth: 6,
  expandLeft: true,
  expandRight: true,
  /** 0: half of the explorer's column. */
  outlineHeight: 0,
  outlineExpanded: true,
  rightOutlineExpanded: true,
  /** The right pane takes the middle pane's place. */
  rightMaximized: false,
}

export type Layout = typeof DEFAULT_LAYOUT
type LayoutKey = keyof Layout

const layoutKeys = Object.keys(DEFAULT_LAYOUT) as LayoutKey[]

/** Milliseconds between the last change and its write. */
const SAVE_DELAY = 200

/**
 * A stored value must have its default's type, and numbers must be finite and above zero. Zero
 * passes for `outlineHeight` alone, where it has a meaning: a `minLeft` of 0 is refused, an
 * `outlineHeight` of 0 is kept.
 */
const isUsable = (key: LayoutKey, value: unknown) => {
  if (typeof value !== typeof DEFAULT_LAYOUT[key]) return false
  if (typeof value !== "number") return true
  return Number.isFinite(value) && (value > 0 || (value === 0 && key === "outlineHeight"))
}

export const useLayoutStore = defineStore("window-layout-store", () => {
  const customLayout = ref<Partial<Layout>>({...DEFAULT_LAYOUT})
  const mergedLayout = computed<Layout>(() => ({...DEFAULT_LAYOUT, ...customLayout.value}))
  const zenMode = ref(false)
  // Zen mode only masks the panes here. `mergedLayout` keeps their real state, so leaving zen mode
  // brings them back and saving never stores the mask.
  const visibleLayout = computed<Layout>(() =>
    zenMode.value
      ? {...mergedLayout.value, expandLeft: false, expandRight: false, rightMaximized: false}
      : mergedLayout.value,
  )
  /** Whether the layout file was read or written. */
  const hasPersistedLayout = ref(false)
  // Counts resets, so that one can be noticed even when the layout already had its default values.
  const resetRevision = ref(0)

  let file: JsonStateFile | undefined
  let initializing: Promise<void> | undefined
  let isLoading = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let writes: Promise<void> = Promise.resolve()

  async function load() {
    isLoading = true
    try {
      const folder = childPath(await appApi.getInstallDir(), "appConfig")
      await fsApi.mkdir(folder, {recursive: true})
      file = new JsonStateFile(childPath(folder, "layout.json"))
      if (await fsApi.exists(file.filePath)) {
        await file.load()
        await loadState(file)
        hasPersistedLayout.value = file.loaded
      }
      file.clear()
    } finally {
      isLoading = false
    }
  }

  function initialize(): Promise<void> {
    // Callers share one load. A failed one is forgotten, so the next call tries again.
    initializing ??= load().catch(error => {
      initializing = undefined
      throw error
    })
    return initializing
  }

  function updateLayout(patch: Partial<Layout>) {
    customLayout.value = {...customLayout.value, ...patch}
  }

  /** What the user goes to stands in the middle: the right pane gives that place back. */
  function showMiddle() {
    if (mergedLayout.value.rightMaximized) updateLayout({rightMaximized: false})
  }

  function toggleZenMode() {
    zenMode.value = !zenMode.value
  }

  function reset() {
    zenMode.value = false
    customLayout.value = {...DEFAULT_LAYOUT}
    resetRevision.value++
  }

  /** Writes the layout file now. */
  function flushPending(): Promise<void> {
    clearTimeout(timer)
    const target = file
    if (!target || isLoading) return writes
    // Writes queue up behind each other, and each reads the layout when its turn comes, not when
    // it was asked for.
    writes = writes.then(async () => {
      await saveState(target)
      await target.flush()
      hasPersistedLayout.value = true
    })
    return writes
  }

  watch(
    customLayout,
    () => {
      if (!file || isLoading) return
      // Each change restarts the wait, so dragging a divider ends in one write.
      clearTimeout(timer)
      timer = setTimeout(
        () => flushPending().catch(error => console.error("Saving layout failed", error)),
        SAVE_DELAY,
      )
    },
    {deep: true, flush: "sync"},
  )

  async function saveState(target: JsonStateFile) {
    for (const key of layoutKeys) target.set(`layout.${key}`, mergedLayout.value[key])
    return WorkspaceResult.SUCCESS
  }

  async function loadState(source: JsonStateFile) {
    const stored = layoutKeys.map(key => [key, source.get(`layout.${key}`, DEFAULT_LAYOUT[key])] as const)
    // Refused values are dropped, not replaced: a stored `minLeft` of -5 leaves no entry, and
    // `mergedLayout` then yields 150.
    customLayout.value = Object.fromEntries(stored.filter(([key, value]) => isUsable(key, value)))
    return WorkspaceResult.SUCCESS
  }

  const dump = () => console.log("layout", mergedLayout.value)

  return {
    customLayout,
    mergedLayout,
    zenMode,
    visibleLayout,
    hasPersistedLayout,
    resetRevision,
    initialize,
    updateLayout,
    showMiddle,
    toggleZenMode,
    reset,
    flushPending,
    saveState,
    loadState,
    dump,
  }
})
