import {type BridgePage, getBridge} from "../bridge"
import {createDocumentsApi, documentsApi} from "./documents-api"
import {DocumentLifecycle} from "./lifecycle"
import type {WindowDocuments} from "./types"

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
