/*
 * Holds where pasted images go, as reactive values that are stored together under one key. Both
 * callers and the settings file write through `update`, which checks against the table with the
 * present values as fallback.
 */
import {defineStore} from "pinia"
import {computed, reactive, toRefs} from "vue"
import {checkValues, initialValues, storedIn, type ValuesOf} from "../stored-values"
import {markdownImages, settings} from "./settings-table"

type ImageSettings = ValuesOf<typeof markdownImages>

export const useMarkdownImageStore = defineStore("markdown-image-setting", () => {
  const values = reactive(initialValues(markdownImages))

  function update(record: Partial<ImageSettings>) {
    Object.assign(values, checkValues(markdownImages, record, values))
  }

  const stored = computed({get: () => ({...values}), set: update})
  return {...toRefs(values), update, ...storedIn(settings, {"markdown.images": stored})}
})
