import {type ShallowRef, shallowRef} from "vue"

interface CurrentDocumentText {
  readonly path: string
  /** Putting it together takes a while for a long text: only who needs it reads it. */
  readonly text: string
}

/** The text in the active editor; another record after each change. */
export const currentDocumentText: ShallowRef<CurrentDocumentText> = shallowRef({path: "", text: ""})

export function setCurrentDocumentText(path: string, read: () => string) {
  currentDocumentText.value = {
    path,
    get text() {
      return read()
    },
  }
}
