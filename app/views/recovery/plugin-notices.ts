import {createApp, h} from "vue"
import {registerDocumentNotice} from "../../../packages/plugin-core"
import ElementsRoot from "../../elements/ElementsRoot.vue"
import DocumentRecovery from "./DocumentRecovery.vue"
import type {RecoverableDocument} from "./recoverable-document"

/** Lets plugins tell of their documents as the window does of its own. */
export const provideDocumentNotices = () =>
  registerDocumentNotice((element, document) => {
    const notice = createApp(() =>
      h(ElementsRoot, () => h(DocumentRecovery, {document: document as RecoverableDocument})),
    )
    // The element may hold the plugin's view.
    const place = (element as Element).ownerDocument.createElement("div")
    ;(element as Element).prepend(place)
    notice.mount(place)
    return () => {
      notice.unmount()
      place.remove()
    }
  })
