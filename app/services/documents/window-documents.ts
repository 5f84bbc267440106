import {type BridgeGetter, type BridgePage, getBridge} from "../bridge"
import {createDocumentsApi, type DocumentsApi, documentsApi} from "./documents-api"
import {DocumentLifecycle} from "./lifecycle"

/** The road to the documents of one window: this page's own, or of a window that it opened. */
export interface WindowDocuments {
  api: DocumentsApi
  lifecycle: DocumentLifecycle
  bridge: BridgeGetter
  /** Whether the window answers the host's preparation requests. */
  started: boolean
}

/** The documents of this page's own window. */
export const documentLifecycle = new DocumentLifecycle(documentsApi)

export const pageDocuments: WindowDocuments = {
  api: documentsApi,
  lifecycle: documentLifecycle,
  bridge: getBridge,
  started: false,
}

const otherPages = new WeakMap<BridgePage, WindowDocuments>()

/** The documents of a window, given by its global object. The host counts them as that window's. */
export function documentsForWindow(page: BridgePage): WindowDocuments {
  if (page === globalThis) return pageDocuments
  let record = otherPages.get(page)
  if (!record) {
    const bridge = () => getBridge(page)
    const api = createDocumentsApi(bridge)
    record = {api, lifecycle: new DocumentLifecycle(api), bridge, started: false}
    otherPages.set(page, record)
  }
  return record
}
