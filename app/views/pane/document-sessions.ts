import {type DocumentState, errorMessage, isDocumentDirty} from "../../../packages/core"
import type {DiscardOptions} from "../../../packages/core/channels/documents"
import {DocumentClient, type DocumentsApi} from "../../services"

/** Documents kept open at the host after their tab was left, so that coming back costs nothing. */
const MAX_RETAINED_SESSIONS = 6

/** A failure with the document that it belongs to. */
export class DocumentError extends Error {
  override readonly name = "DocumentError"

  constructor(
    readonly path: string,
    cause: unknown,
  ) {
    super(errorMessage(cause), {cause})
  }
}

/** The documents that this window holds, by path; the one used last stands last. */
export class DocumentSessionCache {
  private readonly sessions = new Map<string, DocumentClient>()
  private readonly knownFailures = new WeakMap<DocumentClient, string>()

  constructor(
    private readonly documents: DocumentsApi,
    /** Hears every state; `previousPath` is the path before it. */
    private readonly onChange: (path: string, state: DocumentState, previousPath: string) => void,
  ) {}

  async open(path: string, signal?: AbortSignal, createOnSave = false): Promise<string> {
    signal?.throwIfAborted()
    const known = this.sessions.get(path)
    if (known) {
      this.sessions.delete(path)
      this.sessions.set(path, known)
      return known.text
    }
    const client = new DocumentClient(this.documents)
    const dispose = () => client.dispose()
    signal?.addEventListener("abort", dispose)
    try {
      await client.open(path, createOnSave ? {createOnSave} : undefined)
    } finally {
      signal?.removeEventListener("abort", dispose)
    }
    if (signal?.aborted) {
      client.dispose()
      // The host counts the opening all the same.
      this.release(client)
      throw signal.reason
    }
    this.sessions.set(path, client)
    this.follow(client, path)
    this.trim(client)
    return client.text
  }

  private follow(client: DocumentClient, openedPath: string) {
    let path = openedPath
    let {pathEpoch} = client.state
    client.onChange = state => {
      const previousPath = path
      if (state.pathEpoch !== pathEpoch) {
        this.sessions.delete(path)
        path = state.path
        pathEpoch = state.pathEpoch
        this.sessions.set(path, client)
      }
      // The file is gone and its text given up: another one may take the name.
      if (state.resourceState === "missing" && !isDocumentDirty(state)) this.letGo(path, client)
      this.onChange(path, state, previousPath)
    }
  }

  private letGo(path: string, client: DocumentClient) {
    this.sessions.delete(path)
    client.dispose()
    this.release(client)
  }

  /** Lets go of the oldest documents; never of one with unsaved edits, nor of the one just opened. */
  private trim(justOpened: DocumentClient) {
    while (this.sessions.size > MAX_RETAINED_SESSIONS) {
      const clean = [...this.sessions].find(([, client]) => !client.dirty && client !== justOpened)
      if (!clean) return
      this.letGo(...clean)
    }
  }

  private release(client: DocumentClient) {
    this.documents
      .release(client.state.documentId)
      .catch(error => console.error("Document release failed", error))
  }

  private client(path: string): DocumentClient {
    const client = this.sessions.get(path)
    if (!client) throw new Error("Document has not been bound")
    return client
  }

  /** A document's session, whatever path the document has by now. */
  find = (documentId: string) =>
    [...this.sessions.values()].find(({state}) => state.documentId === documentId)
  has = (path: string) => this.sessions.has(path)
  text = (path: string) => this.sessions.get(path)?.text
  state = (path: string) => this.sessions.get(path)?.state
  failure = (path: string) => this.client(path).failure
  conflicted = (path: string) => this.client(path).conflicted

  rendered = (path: string, text: string, revision?: number) => this.client(path).setRendered(text, revision)
  refreshRendered = (path: string, text: string) => this.client(path).refreshRendered(text)

  /** Makes this window the writer of the document. */
  async takeOver(path: string) {
    const client = this.client(path)
    client.state = await this.documents.takeOver(client.state.documentId)
    this.onChange(path, client.state, path)
  }

  /** Hands all edits to the host. Every document gets its turn; the first failure is thrown at the end. */
  drain = () => this.forEach([...this.sessions.keys()], client => client.drain())

  async flush(path: string, recreate = false) {
    try {
      await this.client(path).save(false, recreate)
    } catch (error) {
      throw new DocumentError(path, error)
    }
  }

  /**
   * Saves every document with unsaved edits, but for those that wait for the user's decision. What keeps a
   * document from being saved is thrown once, however often it is tried again.
   */
  flushAll = () =>
    this.forEach(this.savable(), async client => {
      try {
        await client.save()
        this.knownFailures.delete(client)
      } catch (error) {
        const message = errorMessage(error)
        if (this.knownFailures.get(client) === message) return
        this.knownFailures.set(client, message)
        throw error
      }
    })

  /** Paths of the documents with unsaved edits that can be saved without asking. */
  savable = () =>
    this.unsaved().filter(path => {
      const {conflicted, state} = this.client(path)
      return !conflicted && state.resourceState === "present"
    })

  private async forEach(paths: string[], work: (client: DocumentClient) => Promise<void>) {
    let failure: DocumentError | undefined
    for (const path of paths) {
      try {
        await work(this.client(path))
      } catch (error) {
        failure ??= new DocumentError(path, error)
      }
    }
    if (failure) throw failure
  }

  /** Writes over a file that was changed elsewhere, as long as it still holds the text that the user saw. */
  async forceSave(path: string, expectedDisk: string) {
    const client = this.client(path)
    await client.drain().catch(() => {})
    const result = await this.documents.save(client.state.documentId, true, expectedDisk)
    if (result.status !== "saved" && result.status !== "unchanged")
      throw new DocumentError(path, result.message)
  }

  discardChanges = (path: string, options?: DiscardOptions) => this.client(path).discard(options)
  versions = (path: string) => this.documents.versions(this.client(path).state.documentId)

  /** Paths of the documents with unsaved edits, least recently used first. */
  unsaved = () => [...this.sessions].filter(([, client]) => client.dirty).map(([path]) => path)
}
