import {type ChangeBatch, failure, samePath} from "../../../packages/core"
import type {DiscardOptions} from "../../../packages/core/channels/documents"
import {assertCurrent, registerTextNavigator, type TextLocation} from "../navigation"
import {registerSearchPreparation} from "../search/preparation"
import {DocumentClient} from "./document-client"
import {documentsApi, type OpenOptions} from "./documents-api"
import {type DocumentCondition, type DocumentSurface, OpenDocument} from "./open-document"

/** The editing surface of a `PluginDocument`. */
interface PluginDocumentOptions {
  /** Its edits are saved whatever the user's setting says, also into a file that was deleted. */
  savesByItself?: boolean
  /**
   * Shows the text, read-only when not writable. The first call creates the surface; further ones come when the text
   * changed elsewhere, or when who may write has changed.
   */
  changed(text: string, writable: boolean): void
  /** Finishes the surface's input and reports its current text through `capture`. */
  prepare?(): unknown
  /** Lifts what `prepare` froze. */
  resume?(): void
  /** A failure that no caller waits for. By default it goes to the console. */
  error?(error: unknown): void
  saved?(): unknown
  /** Something was typed, or the host has told something new. */
  updated?(): void
  /** Selects and shows a stretch of the text; true when it did. */
  reveal?(location: TextLocation): boolean | Promise<boolean>
}

/** A surface of a plugin's own as its document sees it: it hands its input over before another text may come. */
class PluginSurface implements DocumentSurface {
  isComposing = false
  private isReadOnly = false
  private isShown = false

  constructor(
    private readonly options: PluginDocumentOptions,
    private readonly client: DocumentClient,
  ) {}

  setReadOnly(isReadOnly: boolean) {
    if (isReadOnly === this.isReadOnly) return
    this.isReadOnly = isReadOnly
    if (this.isShown) this.options.changed(this.client.text, !isReadOnly)
  }

  synchronizeContent(text: string) {
    this.options.changed(text, !this.isReadOnly)
    this.isShown = this.isComposing = true
  }

  async whenDocumentSettled() {
    try {
      await this.options.prepare?.()
    } finally {
      this.isComposing = false
      // After the text that waits has come.
      setTimeout(() => this.resume())
    }
  }

  /** What nobody may write in stays frozen. */
  resume() {
    if (!this.isReadOnly) this.options.resume?.()
  }

  getContent = () => this.client.text
}

/**
 * Binds an editing surface of its own to one document: loads, saves by itself, follows changes made
 * elsewhere, shows search results. Its owner registers an adapter with the document lifecycle that forwards
 * to `prepare` and `resume`.
 */
export class PluginDocument {
  readonly client = new DocumentClient(documentsApi)
  /** What a notice tells of: there once it has opened. */
  document?: OpenDocument
  private readonly surface: PluginSurface
  private loading: Promise<void> = Promise.resolve()
  private readonly closing = new AbortController()
  private stops: (() => void)[] = []

  constructor(readonly options: PluginDocumentOptions) {
    this.surface = new PluginSurface(options, this.client)
  }

  get disposed() {
    return this.closing.signal.aborted
  }

  open(path: string, options?: OpenOptions): Promise<void> {
    this.loading = this.initialize(path, options)
    return this.loading
  }

  private async initialize(path: string, options?: OpenOptions) {
    const {client, closing, surface} = this
    const {error = console.error, updated, saved, savesByItself} = this.options
    let told: DocumentCondition = "clean"
    try {
      this.document = await OpenDocument.open(
        path,
        {
          onFailure: error,
          onText: updated,
          onState: ({facts}) => {
            updated?.()
            if (facts.condition === told) return
            told = facts.condition
            if (told === "conflict") error(client.failure ?? failure("changedOnDisk"))
            if (told === "failed") error(new Error(facts.failure))
          },
          onSaved: async () => {
            try {
              await saved?.()
            } catch (failure) {
              error(failure)
            }
          },
        },
        {...options, client, savesAlways: savesByItself, signal: closing.signal},
      )
    } catch (error) {
      if (this.disposed) return
      throw error
    }
    this.document.show(surface)
    this.stops = [
      registerSearchPreparation(() => client.drain()),
      registerTextNavigator(location => this.navigate(location)),
    ]
  }

  private async navigate(location: TextLocation): Promise<boolean> {
    if (this.disposed || !samePath(location.path, this.client.state.path)) return false
    assertCurrent(location, this.client)
    return (await this.options.reveal?.(location)) ?? false
  }

  /** The surface's new whole text. Saves by itself when the user wants that. */
  change(text: string) {
    this.document?.takeText(this.surface, text)
  }

  /**
   * What was changed on the surface since it told last, in offsets of the file's text.
   * @param text gives the whole text, for when the changes alone make no sense
   */
  changeBatches(batches: ChangeBatch[], text: () => string) {
    this.document?.takeChanges(this.surface, batches, text)
  }

  /** The surface's current text, reported while it prepares. */
  capture(text: string) {
    this.change(text)
  }

  async prepare() {
    try {
      await this.loading
    } catch (error) {
      if (this.client.state && !this.client.dirty) return
      throw error
    }
    await this.options.prepare?.()
    await this.client.drain()
  }

  resume() {
    this.surface.resume()
  }

  /** The text to save elsewhere. The surface stays prepared. */
  async draft(): Promise<string> {
    try {
      await this.options.prepare?.()
    } catch (error) {
      if (!this.client.conflicted) throw error
    }
    return this.client.text
  }

  /** @param explicit asked for by the user: saves a clean document too and makes a missing file again */
  async save(explicit = true) {
    const {client, document} = this
    if (client.state.writable !== false && (explicit || client.dirty)) await document?.save(explicit)
  }

  retry() {
    return this.save()
  }

  /** Takes the text on disk. False when the user declined. */
  async discard(options?: DiscardOptions): Promise<boolean> {
    return (await this.document?.discard(options)) ?? false
  }

  async flush() {
    try {
      await this.prepare()
      await this.save()
    } finally {
      this.resume()
    }
  }

  /** Unsaved edits stay with the host. */
  dispose() {
    for (const stop of this.stops) stop()
    this.closing.abort()
    void this.document?.close()
  }
}
