import {nextTick, ref, shallowRef} from "vue"
import {dialogApi, documentsApi} from "../../services"
import {useEditorPreferencesStore, useFileTreeStore} from "../../stores"
import {type CloseDecision, type DocumentEntry, promptUnsavedDocuments} from "../../views"

/** The name proposed for a copy: "notes/a.md" becomes "notes/a-unsaved.md". */
export const unsavedCopyPath = (path: string) => path.replace(/(\.[^./\\]+)?$/, "-unsaved$1")

/** Asks the user, document by document, what to do with unsaved edits. Input to the window is blocked meanwhile. */
export function useUnsavedPrompt() {
  const blocked = ref(false)
  const request = shallowRef<{documents: DocumentEntry[]; resolve(decision?: CloseDecision): void}>()

  function decide(decision?: CloseDecision) {
    const pending = request.value
    request.value = undefined
    pending?.resolve(decision)
  }

  /** Answers whether every document was saved or discarded. */
  async function resolveUnsavedForClose(_reason: string, paths?: string[]): Promise<boolean> {
    try {
      return await promptUnsavedDocuments(
        documentsApi,
        document => {
          // Not before there is a question: what is blocked loses the keyboard.
          blocked.value = true
          decide() // a second question takes the place of one that nobody can answer any more
          return new Promise(resolve => {
            request.value = {documents: [document], resolve}
          })
        },
        async path => {
          useFileTreeStore().activateDocumentForClose(path)
          await nextTick()
        },
        path => dialogApi.saveFile(unsavedCopyPath(path)),
        paths,
        {autoSave: useEditorPreferencesStore().autoSave},
      )
    } finally {
      blocked.value = false
    }
  }

  return {blocked, request, decide, resolveUnsavedForClose}
}
