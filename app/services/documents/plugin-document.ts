import {type ChangeBatch, driveKey} from "../../../packages/core"
import type {DiscardOptions} from "../../../packages/core/channels/documents"
import {assertCurrent, registerTextNavigator, type TextLocation} from "../navigation"
import {registerSearchPreparation} from "../search/preparation"
import {AutosaveTimer} from "./autosave-timer"
import {DocumentClient} from "./document-client"
import {documentsApi, type OpenOptions} from "./documents-api"
import {documentLifecycle} from "./window-documents"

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
  prepare(): unknown
  /** Lifts what `prepare` froze. */
  resume(): void
  /** A failure that no caller waits for. */
  error(error: unknown): void
  saved?(): unknown
  /** Something was typed, or the host has told something new. */
  updated?(): void
  /** Selects and shows a stretch of the text; true when it did. */
  reveal?(location: TextLocation): boolean | Promise<boolean>
}

const isSameFile = (a: string, b: string) => driveKey(a) === driveKey(b)

/**
 * Binds an editing surface of its own to one document: loads, saves by itself, follows changes made
 * elsewhere, shows search results. Its owner registers an adapter with the document lifecycle that forwards
 * to `prepare` and `resume`.
 */
export class PluginDocument {
  readonly client = new DocumentClient(documentsApi)
  disposed = false

  private rebinding: Promise<void> = Promise.resolve()
  private loading: Promise<void> = Promise.resolve()
  private readonly autosave = new AutosaveTimer(() => this.saveUnasked())
  /** What the surface shows: a version of the client's text. */
  private shown?: {version: number; writable: boolean}
  /** A change was refused: the surface's offsets mean nothing to the client until it has the whole text. */
  private isAstray = false
  private stopSearchPreparation?: () => void
  private stopTextNavigation?: () => void

  constructor(readonly options: PluginDocumentOptions) {}

  private get writable() {
    return this.client.state.writable !== false
  }

  open(path: string, options?: OpenOptions): Promise<void> {
    this.loading = this.initialize(path, options)
    return this.loading
  }

  private async initialize(path: string, options?: OpenOptions) {
    const {client} = this
    await client.open(path, options)
    if (this.disposed) {
      client.dispose()
      return
    }
    client.onChange = () => this.follow()
    this.show()
    client.setRendered(client.text)
    this.stopSearchPreparation = registerSearchPreparation(() => client.drain())
    this.stopTextNavigation = registerTextNavigator(location => this.navigate(location))
  }

  private async navigate(location: TextLocation): Promise<boolean> {
    if (this.disposed || !isSameFile(location.path, this.client.state.path)) return false
    assertCurrent(location, this.client)
    return (await this.options.reveal?.(location)) ?? false
  }

  /** A notice may come while the surface has the newer text: only what it doesn't show yet is shown. */
  private show() {
    const {client, writable, shown} = this
    const version = client.textVersion
    if (shown?.version === version && shown.writable === writable && !this.isAstray) return
    this.shown = {version, writable}
    this.isAstray = false
    this.options.changed(client.text, writable)
  }

  private follow() {
    const {client, options} = this
    options.updated?.()
    if (client.conflicted) options.error(client.failure)
    else if (client.needsBinding) {
      this.rebinding = this.rebinding.catch(() => {}).then(() => this.rebind())
      this.rebinding.catch(error => options.error(error))
    } else this.show()
  }

  private async rebind() {
    const {client, options} = this
    if (this.disposed || !client.needsBinding) return
    try {
      await options.prepare()
      await client.drain()
      if (this.disposed) return
      const {revision} = client.state
      this.show()
      client.setRendered(client.text, revision)
    } finally {
      options.resume()
    }
  }

  /** The surface's new whole text. Saves by itself when the user wants that. */
  change(text: string) {
    this.edit(() => this.client.edit(text))
  }

  /**
   * What was changed on the surface since it told last, in offsets of the file's text.
   * @param text gives the whole text, for when the changes alone make no sense
   */
  changeBatches(batches: ChangeBatch[], text: () => string) {
    this.edit(() => (this.isAstray ? this.client.edit(text()) : this.client.editChanges(batches)))
  }

  private edit(apply: () => void) {
    const {client, writable, options} = this
    const before = client.textVersion
    try {
      apply()
      this.isAstray = false
      this.saveSoon()
    } catch (error) {
      // In conflict the client takes the text all the same.
      this.isAstray = client.textVersion === before
      options.error(error)
    } finally {
      if (!this.isAstray) this.shown = {version: client.textVersion, writable}
      options.updated?.()
    }
  }

  private get savesUnasked() {
    return this.options.savesByItself || documentLifecycle.autoSave()
  }

  private saveSoon() {
    if (this.savesUnasked)
      this.autosave.restart(Math.max(1, Number(documentLifecycle.autoSaveInterval()) || 1))
    else this.autosave.stop()
  }

  private saveUnasked() {
    if (!this.disposed && this.savesUnasked)
      this.save(this.options.savesByItself && this.client.dirty).catch(error => this.options.error(error))
  }

  /** The surface's current text, reported while it prepares. */
  capture(text: string) {
    this.client.capture(text)
  }

  async prepare() {
    try {
      await this.loading
    } catch (error) {
      if (this.client.state && !this.client.dirty) return
      throw error
    }
    this.autosave.stop()
    await this.rebinding
    await this.options.prepare()
    await this.client.drain()
  }

  resume() {
    this.options.resume()
    // The preparation stopped it, and perhaps nobody types again.
    if (!this.disposed && this.client.state && this.client.dirty) this.saveSoon()
  }

  /** The text to save elsewhere. The surface stays prepared. */
  async draft(): Promise<string> {
    try {
      await this.options.prepare()
    } catch (error) {
      if (!this.client.conflicted) throw error
    }
    return this.client.text
  }

  /** @param explicit asked for by the user: saves a clean document too and makes a missing file again */
  async save(explicit = true) {
    this.autosave.stop()
    if (!this.writable || !(explicit || this.client.dirty)) return
    await this.client.save(false, explicit)
    try {
      await this.options.saved?.()
    } catch (error) {
      this.options.error(error)
    }
  }

  async retry() {
    await this.client.retry()
    await this.save()
  }

  /** Takes the text on disk. False when the user declined. */
  async discard(options?: DiscardOptions): Promise<boolean> {
    await this.rebinding.catch(() => {})
    this.rebinding = Promise.resolve()
    if (!(await this.client.discard(options))) return false
    this.isAstray = true
    this.show()
    this.client.setRendered(this.client.text)
    return true
  }

  async flush() {
    try {
      await this.prepare()
      await this.save()
    } finally {
      this.options.resume()
    }
  }

  /** Unsaved edits stay with the host. */
  dispose() {
    this.stopSearchPreparation?.()
    this.stopTextNavigation?.()
    this.disposed = true
    this.autosave.stop()
    if (!this.client.state) {
      this.client.dispose()
      return
    }
    void this.release()
  }

  private async release() {
    const {client, options} = this
    // The last edits reach the host before the document is given up there, and the disk if the user leaves that to us.
    await client.drain().catch(() => {})
    if (this.savesUnasked && !client.conflicted) await this.save(false).catch(() => {})
    client.dispose()
    try {
      await documentsApi.release(client.state.documentId, false, true)
    } catch (error) {
      options.error(error)
    }
  }
}
