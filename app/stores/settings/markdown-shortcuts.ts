import {defineStore} from "pinia"
import {computed, ref} from "vue"
import {getMarkdownShortcutBindings, markdownShortcutDefinitions} from "../../../editor/shortcuts"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

const knownIds = new Set(markdownShortcutDefinitions.map(({id}) => id))

/** The keys that the user gave to Markdown commands. */
export const useMarkdownShortcutStore = defineStore("markdown-shortcut-setting", () => {
  /** Keys by command id; only those that the user changed. */
  const overrides = ref<Record<string, string>>({})
  const bindings = computed(() => getMarkdownShortcutBindings(overrides.value))

  function update(value: unknown) {
    const entries = Object.entries(Object(value)).flatMap(([id, key]) =>
      knownIds.has(id) && typeof key === "string" && key.trim() ? [[id, key.trim()] as const] : [],
    )
    overrides.value = Object.fromEntries(entries)
  }

  const reset = () => update({})

  async function saveState(file: JsonStateFile) {
    file.set("markdown.shortcuts", overrides.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    update(file.get("markdown.shortcuts", {}))
    return WorkspaceResult.SUCCESS
  }

  return {overrides, bindings, update, reset, saveState, loadState, dump() {}}
})
