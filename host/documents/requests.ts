/*
 * Connects the documents channel to the document service and the protocol. Handlers pass on the id
 * of the calling window, so that the service can tell whose document or draft is meant, and they
 * send document states back through `withRight`. Simple requests go straight to the service, while
 * anything that must hold a window still or ask its user goes through the protocol. Recovery
 * starts once at registration, and opening a document waits for it.
 */
import {join} from "node:path"
import {type DocumentState, failure} from "../../packages/core"
import type {DiscardOptions} from "../../packages/core/channels/documents"
import * as documents from "../../packages/core/channels/documents"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {isDoneWithin} from "../patience"
import {createAsk} from "./ask"
import {TransactionJournal} from "./journal"
import type {KeptDrafts} from "./kept-drafts"
import type {DocumentProtocol} from "./protocol"
import {setTransactionJournal} from "./safe-write"
import type {DocumentService} from "./service"
import {withRight} from "./session"

interface DocumentIpcOptions {
  shell: Pick<Shell, "app" | "dialogs" | "windows">
  ipc: Ipc
  documentService: DocumentService
  keptDrafts: KeptDrafts
  protocol: DocumentProtocol
  /** The window's page reported for the first time that it takes preparation requests. */
  onReady(window: ShellWindow): void
}

const RECOVERY_MS = 5000

/** Removes what a crash left beside the documents. */
async function recoverTransactions(userData: string) {
  const journal = new TransactionJournal(join(userData, "document-transactions.json"))
  await journal.initialize()
  // Comes after `initialize`, so a journal whose initialization fails is not installed for the
  // writing code.
  setTransactionJournal(journal)
}

/** Answers the windows' requests about documents. */
export function registerDocumentIpc(options: DocumentIpcOptions) {
  const {shell, ipc, documentService: service, protocol} = options
  const ask = createAsk(shell.dialogs)
  /** Documents open only after that, or when a drive with something to recover takes too long. */
  const recovery = isDoneWithin(
    RECOVERY_MS,
    Promise.all([recoverTransactions(shell.app.folders.userData), options.keptDrafts.restore()]),
  )

  ipc.serve(documents, {
    ready(window) {
      if (protocol.preparations.reportReady(window)) options.onReady(window)
    },
    read: (window, path) => service.read(path, window.id),
    async open(window, path, open) {
      await recovery
      const state = await service.open(path, window.id, {createOnSave: open?.createOnSave === true})
      // The window can close while the service opens the document. Its closing has then already
      // disconnected its documents, so this late one needs a disconnect of its own or it would
      // stay attached to a window that is gone.
      if (window.isDestroyed) {
        service.disconnect(window.id)
        throw new Error("Window closed while opening document")
      }
      return withRight(state, window)
    },
    async isHeld(_, path) {
      await recovery
      return (await service.within([path])).length > 0
    },
    edit: (window, edit) => withRight(service.edit(edit, window.id), window),
    patch: (window, edit) => withRight(service.patch(edit, window.id), window),
    freeze: window => service.freeze(window.id, true),
    // The flags come from a page, and just the literal `true` turns them on: a missing `force` or
    // a value such as 1 counts as false.
    save: (window, documentId, force, expectedDisk, recreate) =>
      service.save(documentId, window.id, {force: force === true, expectedDisk, recreate: recreate === true}),
    saveAs: (window, documentId, path, mayReplace) =>
      service.saveAs(documentId, window.id, path, mayReplace === true),
    async versions(window, documentId) {
      const document = find(service.list(window.id), documentId)
      if (!document) throw failure("documentClosed")
      await service.refresh(document.path)
      return service.versions(documentId, window.id)
    },
    state(window, documentId) {
      const document = find(service.list(window.id), documentId)
      if (!document) throw failure("sessionClosed")
      return withRight(document, window)
    },
    // The list leaves out `content`, so that it stays small however long the documents are;
    // `state` delivers a single document with its text.
    list: window => service.list(window.id).map(({content: _, ...facts}) => withRight(facts, window)),
    release: (window, documentId, discard, keepUnsaved) =>
      service.release(documentId, window.id, {discard, keepUnsaved}),
    discard,
    resolve: (window, reason, autoSave, paths) =>
      protocol.resolveUnsavedDocuments(window, reason, autoSave, paths),
    // Ends even a preparation that is still running, whereas `endOperation` leaves the window as
    // it is while one runs.
    cancel: window => protocol.resumeDocuments(window),
    endOperation: window => protocol.endOperation(window),
    takeOver,
    prepared(window, id, error) {
      // An answer that the preparations don't accept makes the window editable again, so that its
      // page isn't left waiting.
      if (!protocol.preparations.answer(window, id, error)) protocol.resumeDocuments(window)
    },
    awaitingDecision(window, id, show) {
      if (protocol.preparations.awaitDecision(window, id)) protocol.showForDecision(window, show === true)
    },
  })

  // Answers null when the user declines, otherwise the state after discarding. The whole window is
  // frozen meanwhile, so nothing typed during the question or the disk check is lost unasked.
  // `frozen` is read beforehand: if another operation had already frozen the window, it stays
  // frozen at the end.
  async function discard(window: ShellWindow, documentId: string, choice: DiscardOptions = {}) {
    const document = find(protocol.writableDocuments(window), documentId)
    if (!document) throw new Error("Document is read-only")
    const {path, frozen} = document
    service.freeze(window.id, true)
    try {
      if (!choice.skipConfirm) {
        const answer = await ask(
          ({discardDocument, discard, cancel}) => ({
            kind: "warning",
            message: discardDocument,
            detail: path,
            buttons: {discard, cancel},
          }),
          window,
        )
        if (answer !== "discard") return null
      }
      // The user chose on the basis of a certain disk version, which may have changed since, even
      // during the question. If "a" was expected and the refresh finds "b", or the file is
      // missing, this fails before anything is discarded.
      if (choice.expectedDisk !== undefined) {
        await service.refresh(path)
        const {disk} = service.versions(documentId, window.id)
        const isMissing = find(service.list(window.id), documentId)?.resourceState === "missing"
        if (isMissing || disk !== choice.expectedDisk) throw failure("changedAgain")
      }
      await service.discard(documentId, window.id)
      await isDoneWithin(1000, service.refresh(path))
    } finally {
      if (!frozen) service.freeze(window.id, false)
    }
    // Looked up again because the state found at the start predates the discard, and the document
    // may have been closed during the waits.
    const state = find(service.list(window.id), documentId)
    if (!state) throw failure("documentClosed")
    return withRight(state, window)
  }

  // Moves the right to write to the asking window. A living writer first hands over its pending
  // input and is then frozen, so its last keystrokes are part of what is taken over and no new
  // ones follow. Without such a writer, because there is none, it is the asking window itself or
  // its window is destroyed, the service is asked directly.
  async function takeOver(window: ShellWindow, documentId: string) {
    const document = find(service.list(), documentId)
    if (!document) throw failure("documentClosed")
    const writer = shell.windows
      .all()
      .find(({id, isDestroyed}) => id === document.writerId && id !== window.id && !isDestroyed)
    try {
      if (writer) {
        await protocol.requestDocumentPreparation(writer, "transfer")
        service.freeze(writer.id, true)
      }
      return withRight(service.takeOver(documentId, window.id), window)
    } finally {
      // Runs after a failure too, or the former writer would stay frozen.
      if (writer) protocol.resumeDocuments(writer)
    }
  }
}

const find = (states: DocumentState[], documentId: string) =>
  states.find(state => state.documentId === documentId)
