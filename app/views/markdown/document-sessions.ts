import {errorMessage, isDocumentDirty} from "../../../packages/core"
import {DocumentClient, type DocumentsApi} from "../../services"
import {type DocumentListener, MarkdownDocument} from "./markdown-document"

/** Documents kept open at the host after their tab was left, so that coming back costs nothing. */
const MAX_RETAINED_SESSIONS = 6

/** A failure with the document that it belongs to. */
export class DocumentError extends Error {
  override readonly name = "DocumentError"

  constructor(
    readonly path: string,
    cause: unknown,
    readonly operation: "load" | "save" = "save",
  ) {
    super(errorMessage(cause), {cause})
  }
}

/** The Markdown documents that this window holds, by path; the one used last stands last. */
export class DocumentSessionCache {
  private readonly documents = new Map<string, MarkdownDocument>()
  private readonly knownFailures = new WeakMap<MarkdownDocument, string>()

  /** @param hasTab whether the user has a path open */
  constructor(
    private readonly api: DocumentsApi,
    private readonly listener: DocumentListener,
    private readonly hasTab: (path: string) => boolean,
  ) {}

  async open(path: string, signal?: AbortSignal, createOnSave = false): Promise<MarkdownDocument> {
    signal?.throwIfAborted()
    const known = this.documents.get(path)
    if (known) {
      this.documents.delete(path)
      this.documents.set(path, known)
      return known
    }
    const client = new DocumentClient(this.api)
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
    const document = new MarkdownDocument(path, client, {
      ...this.listener,
      onState: (changed, previousPath) => this.follow(changed, previousPath),
    })
    this.documents.set(path, document)
    this.trim(document)
    return document
  }

  private follow(document: MarkdownDocument, previousPath: string) {
    const {path, client} = document
    if (path !== previousPath) {
      this.documents.delete(previousPath)
      this.documents.set(path, document)
    }
    // The file is gone and its text given up or closed before: another one may take the name.
    const isGivenUp = !isDocumentDirty(client.state) || !(client.dirty || this.hasTab(path))
    if (document.facts.isMissing && isGivenUp) this.letGo(path, document)
    this.listener.onState(document, previousPath)
  }

  private letGo(path: string, document: MarkdownDocument) {
    this.documents.delete(path)
    document.dispose()
    this.release(document.client)
  }

  /** Lets go of the oldest documents; never of one with unsaved edits, nor of the one just opened. */
  private trim(justOpened: MarkdownDocument) {
    while (this.documents.size > MAX_RETAINED_SESSIONS) {
      const clean = [...this.documents].find(
        ([, document]) => !document.client.dirty && document !== justOpened,
      )
      if (!clean) return
      this.letGo(...clean)
    }
  }

  private release({state}: DocumentClient) {
    this.api.release(state.documentId).catch(error => console.error("Document release failed", error))
  }

  /** Makes this window the writer of the document. */
  async takeOver({id, client}: MarkdownDocument) {
    client.state = await this.api.takeOver(id)
    client.onChange?.(client.state)
  }

  /** The text on disk and the host's. */
  versions = ({id}: MarkdownDocument) => this.api.versions(id)

  async flush({path, client}: MarkdownDocument, recreate = false) {
    try {
      await client.save(false, recreate)
    } catch (error) {
      throw new DocumentError(path, error)
    }
  }

  /** Writes over a file that was changed elsewhere, as long as it still holds the text that the user saw. */
  async forceSave({id, path, client}: MarkdownDocument, expectedDisk: string) {
    await client.drain().catch(() => {})
    const result = await this.api.save(id, true, expectedDisk)
    if (result.status !== "saved" && result.status !== "unchanged")
      throw new DocumentError(path, result.message)
  }

  /** Hands all edits to the host. Every document gets its turn; the first failure is thrown at the end. */
  drain = () => this.forEach([...this.documents.values()], ({client}) => client.drain())

  /**
   * Saves every document with unsaved edits, but for those that wait for the user's decision. What keeps a
   * document from being saved is thrown once, however often it is tried again.
   */
  flushAll = () =>
    this.forEach(this.savable(), async document => {
      try {
        await document.client.save()
        this.knownFailures.delete(document)
      } catch (error) {
        // Its banner offers what is to be done.
        if (document.facts.isMissing) return
        const message = errorMessage(error)
        if (this.knownFailures.get(document) === message) return
        this.knownFailures.set(document, message)
        throw error
      }
    })

  /** The documents with unsaved edits that can be saved without asking, least recently used first. */
  savable = () =>
    [...this.documents.values()].filter(
      ({client}) => client.dirty && !client.conflicted && client.state.resourceState === "present",
    )

  private async forEach(documents: MarkdownDocument[], work: (document: MarkdownDocument) => Promise<void>) {
    let failure: DocumentError | undefined
    for (const document of documents) {
      try {
        await work(document)
      } catch (error) {
        failure ??= new DocumentError(document.path, error)
      }
    }
    if (failure) throw failure
  }
}
