/*
 * Holds the editor's preferences as one reactive object whose values are checked by the settings
 * table. Single setters check one value, `update` checks a whole record, and `stored` joins `dump`
 * and `update` so that the settings file goes through the same checks.
 */
import {defineStore} from "pinia"
import {computed, reactive, toRefs} from "vue"
import {initialValues, storedIn} from "../stored-values"
import {
  checkEditorPreferences,
  type EditorPreferenceValues,
  editorPreferences,
  SCROLL_SYNC_MODES,
  settings,
} from "./settings-table"

export type EditingMode = EditorPreferenceValues["editingMode"]
export type ScrollSyncMode = EditorPreferenceValues["splitScrollMode"]

export const isScrollSyncMode = (value: unknown): value is ScrollSyncMode =>
  SCROLL_SYNC_MODES.includes(value as ScrollSyncMode)

/** The stored form; `syncSplitScroll` is kept for older readers. */
type EditorPreferenceRecord = EditorPreferenceValues & {syncSplitScroll: boolean}

export const useEditorPreferencesStore = defineStore("editor-preferences-setting", () => {
  const preferences = reactive(initialValues(editorPreferences))

  // Derived from the mode, so the two can't disagree. Switching on picks "preview-follows-source",
  // even when the mode was "both".
  const syncSplitScroll = computed({
    get: () => preferences.splitScrollMode !== "off",
    set: on => {
      preferences.splitScrollMode = on ? "preview-follows-source" : "off"
    },
  })

  /** Takes a full record; values of the wrong kind become allowed ones. */
  function update(record: Readonly<Record<string, unknown>>) {
    Object.assign(preferences, checkEditorPreferences(record, preferences))
  }

  const setEditingMode = (mode: EditingMode) => {
    preferences.editingMode = mode
  }
  const setSyncSplitScroll = (on: boolean) => {
    syncSplitScroll.value = on
  }
  const setSplitScrollMode = (mode: unknown) => {
    // This check has no present value to fall back on: an unknown mode becomes "off".
    preferences.splitScrollMode = editorPreferences.splitScrollMode.check(mode)
  }
  const setSplitRatio = (ratio: number) => {
    // A ratio of 0.95 becomes 0.8; something that isn't a number leaves the present ratio.
    preferences.splitRatio = editorPreferences.splitRatio.check(ratio, preferences.splitRatio)
  }
  const setMinimapWidth = (width: number) => {
    // Rounded before it is clamped to 48 to 240: 47.6 gives 48.
    preferences.minimapWidth = editorPreferences.minimapWidth.check(width, preferences.minimapWidth)
  }

  /** The record as it is stored. */
  const dump = (): EditorPreferenceRecord => ({...preferences, syncSplitScroll: syncSplitScroll.value})

  const stored = computed<EditorPreferenceValues>({get: dump, set: update})
  return {
    ...toRefs(preferences),
    syncSplitScroll,
    update,
    setEditingMode,
    setSyncSplitScroll,
    setSplitScrollMode,
    setSplitRatio,
    setMinimapWidth,
    dump,
    ...storedIn(settings, {"editor.preferences": stored}),
  }
})
