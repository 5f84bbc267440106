import {
  type ContentRequest,
  type DocumentState,
  hasCode,
  type PatchRequest,
  type SentDocumentState,
} from "../../../packages/core"
import * as documents from "../../../packages/core/channels/documents"
import {
  ask,
  type BridgeGetter,
  emitSharedEvent,
  getBridge,
  hear,
  type PageBridge,
  requester,
  subscribeSharedChannel,
} from "../bridge"
import {reportOutcome} from "../errors"

export interface OpenOptions {
  /** Opens a file that doesn't exist yet; the first save creates it. */
  createOnSave?: boolean
}

/** Hosts that don't know patch requests; edits go to them as whole texts. */
const hostsWithoutPatches = new WeakSet<PageBridge>()

/**
 * The host leaves a text out that the window has already. This puts it back in, from what the host and the
 * window's own edits told last.
 */
function createTextMemory(bridge: BridgeGetter) {
  const known = new Map<string, DocumentState>()
  const remember = <State extends DocumentState | null>(state: State): State => {
    if (state) known.set(state.documentId, state)
    return state
  }
  return {
    remember,
    forget: (documentId: string) => known.delete(documentId),
    complete(sent: SentDocumentState): DocumentState | Promise<DocumentState> {
      const {content} = sent
      if (content !== undefined) return remember({...sent, content})
      const last = known.get(sent.documentId)
      if (last?.revision === sent.revision) return remember({...sent, content: last.content})
      return ask(bridge(), documents.state, sent.documentId).then(remember)
    },
  }
}

/** The client of the host's documents service, over the bridge of the window that it serves. */
export function createDocumentsApi(bridge: BridgeGetter = getBridge) {
  const {changed, prepare, prepared} = documents
  const {remember, forget, complete} = createTextMemory(bridge)

  return {
    /** The current text of a document that this window has open, else the file's text. */
    read: requester(documents.read, bridge),

    isHeld: requester(documents.isHeld, bridge),

    async open(path: string, options?: OpenOptions): Promise<DocumentState> {
      const sent = options?.createOnSave === true ? [{createOnSave: true}] : []
      return remember(await ask(bridge(), documents.open, path, ...sent))
    },

    edit: async (request: ContentRequest) => remember(await ask(bridge(), documents.edit, request)),

    /** Sends change batches; `text` is what they produce here. */
    async patch(request: PatchRequest, text: string): Promise<DocumentState> {
      const page = bridge()
      const asWholeText = () => {
        const {batches: _, ...edit} = request
        return ask(page, documents.edit, {...edit, content: text} satisfies ContentRequest)
      }
      if (hostsWithoutPatches.has(page)) return asWholeText()
      let answer: Awaited<ReturnType<typeof sendPatch>>
      const sendPatch = () => ask(page, documents.patch, request)
      try {
        answer = await sendPatch()
      } catch (error) {
        if (!hasCode(error, "NO_HANDLER")) throw error
        hostsWithoutPatches.add(page)
        return asWholeText()
      }
      const state = remember({
        ...answer,
        content: answer.content ?? text,
        operationId: request.operationId,
      })
      // The host tells every window but the one that sent the batches.
      emitSharedEvent(page, changed, state)
      return state
    },

    async save(documentId: string, force?: boolean, expectedDisk?: string, recreate?: boolean) {
      const flags = [force === true, expectedDisk, recreate === true] as const
      const result = await ask(bridge(), documents.save, documentId, ...flags)
      return {...result, snapshot: await complete(result.snapshot)}
    },
    /** Freezes every document that this window writes. */
    freeze: requester(documents.freeze, bridge),
    saveAs: requester(documents.saveAs, bridge),
    list: requester(documents.list, bridge),
    async release(documentId: string, discard?: boolean, keepUnsaved?: boolean) {
      await ask(bridge(), documents.release, documentId, discard, keepUnsaved)
      forget(documentId)
    },
    /** Answers null when the user declined. */
    async discard(documentId: string, options?: documents.DiscardOptions): Promise<DocumentState | null> {
      return remember(await ask(bridge(), documents.discard, documentId, options))
    },
    versions: requester(documents.versions, bridge),
    /** Saves or discards unsaved documents as the user wishes; false when the user cancelled. */
    async resolve(
      reason: documents.PreparationReason,
      autoSave: boolean,
      paths?: string[],
    ): Promise<boolean> {
      return ask(bridge(), documents.resolve, reason, autoSave, paths)
    },
    cancel: requester(documents.cancel, bridge),
    endOperation: requester(documents.endOperation, bridge),
    takeOver: requester(documents.takeOver, bridge),

    onChange: (listener: (state: DocumentState) => void) =>
      subscribeSharedChannel(bridge(), changed, (_event, sent) => {
        const state = complete(sent)
        // Only a text that this window has never seen takes a request; the document may be closed by then.
        if (state instanceof Promise) state.then(listener, () => {})
        else listener(state)
      }),

    /** Answers the host's preparation requests when the handler is done or has failed. */
    onPrepare(handler: (request: documents.PreparationRequest) => unknown) {
      const page = bridge()
      return hear(page, prepare, request =>
        reportOutcome(
          () => handler(request),
          failure => ask(page, prepared, request.id, ...(failure ? [failure] : [])),
        ),
      )
    },
  }
}

export type DocumentsApi = ReturnType<typeof createDocumentsApi>

export const documentsApi = createDocumentsApi()
