import {type ShallowRef, shallowRef} from "vue"

export interface ShownText {
  /** Putting it together takes a while for a long text: only who needs it reads it. */
  readonly text: string
  readonly length: number
}

interface CurrentDocumentText extends ShownText {
  readonly path: string
}

/** The text in the active editor; another record after each change. */
export const currentDocumentText: ShallowRef<CurrentDocumentText> = shallowRef({
  path: "",
  text: "",
  length: 0,
})

export function setCurrentDocumentText(path: string, document: ShownText) {
  currentDocumentText.value = {
    path,
    get text() {
      return document.text
    },
    get length() {
      return document.length
    },
  }
}
