import {reactive} from "vue"
import {errorMessage} from "../../packages/core"
import {openFileComparison} from "../../packages/plugin-core"
import {documentLifecycle, documentsApi, PluginDocument} from "./host"
import {type FileNames, placeFor} from "./place"
import type {Texts} from "./texts"

interface Surface {
  /** The text that it shows, with what was typed last. */
  read(): Promise<string>
}

/** The note that is always at hand. All its views in the window share it, and it stays open while the plugin is on. */
export class QuickNoteFile {
  readonly state = reactive({text: "", isWritable: false, failure: "", isInConflict: false})
  private readonly surfaces = new Set<Surface>()
  private readonly document = new PluginDocument({
    savesByItself: true,
    changed: (text, isWritable) => {
      Object.assign(this.state, {text, isWritable})
      this.calm()
    },
    prepare: async () => {
      for (const surface of this.surfaces) {
        const text = await surface.read()
        if (text === this.state.text) continue
        this.state.text = text
        this.document.capture(text)
      }
    },
    resume: () => {},
    saved: () => this.calm(),
    error: error => this.fail(error),
  })
  private opening?: Promise<void>
  path = ""

  constructor(private readonly names: FileNames) {
    documentLifecycle.register({prepare: () => this.document.prepare(), resume: () => this.document.resume()})
  }

  private calm() {
    Object.assign(this.state, {failure: "", isInConflict: false})
  }

  private fail(error: unknown) {
    const {conflicted, state} = this.document.client
    this.state.failure = errorMessage(error)
    this.state.isInConflict = conflicted || state?.resourceState === "conflict"
  }

  /** Opens the note. Its file is made with the first letter, under its name in this language. */
  open(locale: string): Promise<void> {
    this.opening ??= this.openNow(locale).catch(error => {
      this.opening = undefined
      this.fail(error)
    })
    return this.opening
  }

  private async openNow(locale: string) {
    this.path = await placeFor(this.names, locale)
    await this.document.open(this.path, {createOnSave: true})
  }

  edit(text: string) {
    if (text === this.state.text || !this.state.isWritable) return
    this.state.text = text
    this.document.change(text)
  }

  /** Tries again what has failed. A conflict is the user's to settle. */
  async retry() {
    if (!this.state.failure || this.state.isInConflict || !this.path) return
    await this.document.retry().catch(error => this.fail(error))
  }

  /** Shows the text here beside the one that another program has written, and lets the user choose. */
  async compare(texts: Texts) {
    const {client} = this.document
    const {disk} = await documentsApi.versions(client.state.documentId)
    const takeDisk = () => this.document.discard({skipConfirm: true, expectedDisk: disk})
    const keepMine = async () => {
      const {text} = client
      await takeDisk()
      this.edit(text)
      await this.document.save()
    }
    const comparison = openFileComparison({
      path: this.path,
      before: disk,
      after: client.text,
      beforeLabel: texts.fromDisk,
      afterLabel: texts.fromHere,
      actions: [
        {label: texts.takeDisk, run: takeDisk},
        {label: texts.keepMine, run: keepMine},
      ].map(({label, run}) => ({
        label,
        run: async () => {
          await run()
          comparison.close()
        },
      })),
    })
  }

  /** An editor whose last words must not be missed. Answers the function that withdraws it. */
  addSurface(surface: Surface) {
    this.surfaces.add(surface)
    return () => this.surfaces.delete(surface)
  }
}

export const quickNote = new QuickNoteFile({en: "Quick note.md", zh: "随手小记.md"})
