import {isDocumentDirty} from "../../../packages/core"
import {type DocumentListener, OpenDocument} from "../../services"
import {DocumentError} from "../document-error"

/** Documents kept open at the host after their tab was left, so that coming back costs nothing. */
const MAX_RETAINED_SESSIONS = 6

/** The Markdown documents that this window holds, by path; the one used last stands last. */
export class DocumentSessionCache {
  private readonly documents = new Map<string, OpenDocument>()

  /** @param hasTab whether the user has a path open */
  constructor(
    private readonly listener: DocumentListener,
    private readonly hasTab: (path: string) => boolean,
  ) {}

  async open(path: string, signal?: AbortSignal, createOnSave = false): Promise<OpenDocument> {
    signal?.throwIfAborted()
    const known = this.documents.get(path)
    if (known) {
      this.documents.delete(path)
      this.documents.set(path, known)
      return known
    }
    const listener: DocumentListener = {
      ...this.listener,
      onState: (changed, previousPath) => this.follow(changed, previousPath),
    }
    const document = await OpenDocument.open(path, listener, {signal, createOnSave})
    this.documents.set(path, document)
    this.trim(document)
    return document
  }

  private follow(document: OpenDocument, previousPath: string) {
    const {path, client, facts} = document
    if (path !== previousPath) {
      this.documents.delete(previousPath)
      this.documents.set(path, document)
    }
    // The file is gone and its text given up or closed before: another one may take the name.
    const isGivenUp = !isDocumentDirty(client.state) || !(client.dirty || this.hasTab(path))
    if (facts.condition === "missing" && isGivenUp) this.letGo(path, document)
    this.listener.onState?.(document, previousPath)
  }

  private letGo(path: string, document: OpenDocument) {
    this.documents.delete(path)
    void document.close()
  }

  /** Lets go of the oldest documents; never of one with unsaved edits, nor of the one just opened. */
  private trim(justOpened: OpenDocument) {
    while (this.documents.size > MAX_RETAINED_SESSIONS) {
      const clean = [...this.documents].find(
        ([, document]) => !document.client.dirty && document !== justOpened,
      )
      if (!clean) return
      this.letGo(...clean)
    }
  }

  /** Hands all edits to the host. Every document gets its turn; the first failure is thrown at the end. */
  async drain() {
    let failure: DocumentError | undefined
    for (const {path, client} of [...this.documents.values()])
      await client.drain().catch(error => {
        failure ??= new DocumentError(path, error)
      })
    if (failure) throw failure
  }
}
