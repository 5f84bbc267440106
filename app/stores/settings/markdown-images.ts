import {defineStore} from "pinia"
import {ref} from "vue"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

/** Where pasted images are stored: at the workspace's root, beside the note, or in a folder of the user's. */
export type ImageLocation = "project" | "document" | "custom"

export interface ImageSettings {
  location: ImageLocation
  customDirectory: string
}

export const useMarkdownImageStore = defineStore("markdown-image-setting", () => {
  const location = ref<ImageLocation>("project")
  const customDirectory = ref("")

  function update(value: Partial<ImageSettings>) {
    const isKnown = value.location === "project" || value.location === "custom"
    location.value = isKnown ? value.location! : "document"
    customDirectory.value = String(value.customDirectory ?? "")
  }

  async function saveState(file: JsonStateFile) {
    file.set("markdown.images", {location: location.value, customDirectory: customDirectory.value})
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    update(file.get<Partial<ImageSettings>>("markdown.images", {location: "project"}))
    return WorkspaceResult.SUCCESS
  }

  return {location, customDirectory, update, saveState, loadState, dump() {}}
})
