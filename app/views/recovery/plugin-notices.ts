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
    notice.mount(element as Element)
    return () => notice.unmount()
  })
