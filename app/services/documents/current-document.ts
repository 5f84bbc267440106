import {type ShallowRef, shallowRef} from "vue"

interface CurrentDocumentText {
  path: string
  text: string
}

/** The text in the active editor. */
export const currentDocumentText: ShallowRef<CurrentDocumentText> = shallowRef({path: "", text: ""})

export function setCurrentDocumentText(path: string, text: string) {
  const current = currentDocumentText.value
  if (current.path !== path || current.text !== text) currentDocumentText.value = {path, text}
}
