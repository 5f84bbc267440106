import {join} from "node:path"
import type {DocumentState} from "../../packages/core"
import type {DiscardOptions} from "../../packages/core/channels/documents"
import * as documents from "../../packages/core/channels/documents"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {createAsk} from "./ask"
import {TransactionJournal} from "./journal"
import type {DocumentProtocol} from "./protocol"
import {setTransactionJournal} from "./safe-write"
import type {DocumentService} from "./service"

export interface DocumentIpcOptions {
  shell: Shell
  ipc: Ipc
  documentService: DocumentService
  protocol: DocumentProtocol
  /** The window's page reported for the first time that it takes preparation requests. */
  onReady(window: ShellWindow): void
}

/** Removes what a crash left; documents open only after that. */
function recoverTransactions(userData: string) {
  const journal = new TransactionJournal(join(userData, "document-transactions.json"))
  const recovery = journal.initialize().then(() => setTransactionJournal(journal))
  recovery.catch(error => console.error("Document transaction initialization failed", error))
  return recovery
}

/** Answers the windows' requests about documents. */
export function registerDocumentIpc(options: DocumentIpcOptions) {
  const {shell, ipc, documentService: service, protocol} = options
  const ask = createAsk(shell.dialogs, shell.app.locale)
  const recovery = recoverTransactions(shell.app.folders.userData)
  const withRight = <State extends {writerId: number | null}>(state: State, {id}: ShellWindow) => ({
    ...state,
    writable: state.writerId === id,
  })

  ipc.handle(documents.ready, sender => {
    if (protocol.preparations.reportReady(sender)) options.onReady(sender)
  })
  ipc.handle(documents.read, (sender, path) => service.read(path, sender.id))
  ipc.handle(documents.open, async (sender, path, open) => {
    await recovery
    const state = await service.open(path, sender.id, {createOnSave: open?.createOnSave === true})
    if (sender.isDestroyed) {
      service.disconnect(sender.id)
      throw new Error("Window closed while opening document")
    }
    return withRight(state, sender)
  })
  ipc.handle(documents.edit, (sender, edit) => withRight(service.edit(edit, sender.id), sender))
  ipc.handle(documents.patch, (sender, edit) => withRight(service.patch(edit, sender.id), sender))
  ipc.handle(documents.freeze, sender => service.freeze(sender.id, true))
  ipc.handle(documents.save, (sender, documentId, force, expectedDisk, recreate) =>
    service.save(documentId, sender.id, {force: force === true, expectedDisk, recreate: recreate === true}),
  )
  ipc.handle(documents.saveAs, (sender, documentId, path) => service.saveAs(documentId, sender.id, path))
  ipc.handle(documents.versions, async (sender, documentId) => {
    const document = find(service.list(sender.id), documentId)
    if (!document) throw new Error("Document closed")
    await service.refresh(document.path)
    return service.versions(documentId, sender.id)
  })
  ipc.handle(documents.list, sender => service.list(sender.id).map(state => withRight(state, sender)))
  ipc.handle(documents.release, (sender, documentId, discard, keepUnsaved) =>
    service.release(documentId, sender.id, {discard, keepUnsaved}),
  )
  ipc.handle(documents.discard, (sender, documentId, choice) => discard(sender, documentId, choice))
  ipc.handle(documents.resolve, (sender, reason, autoSave, paths) =>
    protocol.resolveUnsavedDocuments(sender, reason, autoSave, paths),
  )
  ipc.handle(documents.cancel, sender => protocol.resumeDocuments(sender))
  ipc.handle(documents.endOperation, sender => protocol.endOperation(sender))
  ipc.handle(documents.takeOver, (sender, documentId) => takeOver(sender, documentId))
  ipc.handle(documents.prepared, (sender, id, error) => {
    if (!protocol.preparations.answer(sender, id, error)) protocol.resumeDocuments(sender)
  })
  ipc.handle(documents.awaitingDecision, (sender, id, show) => {
    if (protocol.preparations.awaitDecision(sender, id)) protocol.showForDecision(sender, show === true)
  })

  async function discard(sender: ShellWindow, documentId: string, choice: DiscardOptions = {}) {
    const document = find(protocol.writableDocuments(sender), documentId)
    if (!document) throw new Error("Document is read-only")
    const {path, frozen} = document
    service.freeze(sender.id, true)
    try {
      if (!choice.skipConfirm) {
        const answer = await ask(
          {
            kind: "warning",
            message: ["Discard unsaved changes in this document?", "放弃此文档的未保存修改？"],
            detail: path,
            buttons: {discard: ["Discard changes", "放弃修改"], cancel: ["Cancel", "取消"]},
          },
          sender,
        )
        if (answer !== "discard") return null
      }
      if (choice.expectedDisk !== undefined) {
        await service.refresh(path)
        const {disk} = service.versions(documentId, sender.id)
        const isMissing = find(service.list(sender.id), documentId)?.resourceState === "missing"
        if (isMissing || disk !== choice.expectedDisk)
          throw new Error("File changed again; review the latest disk version before continuing")
      }
      await service.discard(documentId, sender.id)
      await service.refresh(path)
    } finally {
      if (!frozen) service.freeze(sender.id, false)
    }
    const state = find(service.list(sender.id), documentId)
    if (!state) throw new Error("Document closed")
    return withRight(state, sender)
  }

  async function takeOver(sender: ShellWindow, documentId: string) {
    const document = find(service.list(), documentId)
    if (!document) throw new Error("Document closed")
    const writer = shell.windows
      .all()
      .find(({id, isDestroyed}) => id === document.writerId && id !== sender.id && !isDestroyed)
    try {
      if (writer) {
        await protocol.requestDocumentPreparation(writer, "transfer")
        service.freeze(writer.id, true)
      }
      return withRight(service.takeOver(documentId, sender.id), sender)
    } finally {
      if (writer) protocol.resumeDocuments(writer)
    }
  }
}

const find = (states: DocumentState[], documentId: string) =>
  states.find(state => state.documentId === documentId)
