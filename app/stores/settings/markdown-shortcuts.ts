import {defineStore} from "pinia"
import {computed} from "vue"
import {getMarkdownShortcutBindings} from "../../../editor/shortcuts"
import {refOf, storedIn} from "../stored-values"
import {settings} from "./settings-table"

/** The keys that the user gave to Markdown commands. */
export const useMarkdownShortcutStore = defineStore("markdown-shortcut-setting", () => {
  /** Keys by command id; only those that the user changed. */
  const overrides = refOf(settings["markdown.shortcuts"])
  const bindings = computed(() => getMarkdownShortcutBindings(overrides.value))

  function update(value: unknown) {
    overrides.value = settings["markdown.shortcuts"].check(value)
  }
  const reset = () => update({})

  return {
    overrides,
    bindings,
    update,
    reset,
    ...storedIn(settings, {"markdown.shortcuts": overrides}),
  }
})
