import {join} from "node:path"
import * as channels from "../../packages/core/channels/documents"
import type {Ipc} from "../ipc"
import {isDoneWithin} from "../patience"
import {StateFile} from "../state-file"
import {DocumentProtocol, type ProtocolOptions} from "./protocol"
import {DocumentService} from "./service"
import {withRight} from "./session"
import {WriteCoordinator} from "./write-coordinator"

/** Milliseconds in which what saves itself is saved when the application is asked to end. */
const SAVING = 500

type DocumentsOptions = Omit<ProtocolOptions, "documentService"> & {ipc: Ipc}

/** Makes what holds the documents, orders their writes and settles them before a window closes. */
export function createDocuments(options: DocumentsOptions) {
  const {shell, ipc} = options
  const writeCoordinator = new WriteCoordinator()
  const documentService = new DocumentService(writeCoordinator, (state, windowIds) => {
    for (const window of shell.windows.all())
      if (windowIds.includes(window.id)) ipc.send(window, channels.changed, withRight(state, window))
  })
  documentService.followFiles()
  const {userData} = shell.app.folders
  const keptDrafts = documentService.keepDrafts(new StateFile(join(userData, "unsaved-documents.json")))
  // At log-out the desktop may end the host by force while the user is still being asked about unsaved text.
  shell.app.onQuitRequested(() => void setTimeout(() => keptDrafts.keepAll(), SAVING).unref())
  const protocol = new DocumentProtocol({
    ...options,
    documentService,
    async beforeQuit() {
      await isDoneWithin(1000, keptDrafts.forgetOutdated())
      await options.beforeQuit()
    },
  })
  return {documentService, writeCoordinator, keptDrafts, protocol}
}
