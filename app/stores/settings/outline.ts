import {defineStore} from "pinia"
import {ref} from "vue"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

export const useOutlineStore = defineStore("outline-setting", () => {
  const showAutoNumber = ref(false)

  async function saveState(file: JsonStateFile) {
    file.set("outline.showAutoNumber", showAutoNumber.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    showAutoNumber.value = file.get<unknown>("outline.showAutoNumber", false) === true
    return WorkspaceResult.SUCCESS
  }

  return {showAutoNumber, saveState, loadState, dump() {}}
})
