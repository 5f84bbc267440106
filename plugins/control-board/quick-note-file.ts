import {reactive} from "vue"
import {errorMessage} from "../../packages/core"
import {documentLifecycle, PluginDocument} from "./host"
import {type FileNames, placeFor} from "./place"

interface Surface {
  /** The text that it shows, with what was typed last. */
  read(): Promise<string>
}

/** The note that is always at hand. All its views in the window share it, and it stays open while the plugin is on. */
class QuickNoteFile {
  /** `failure` says why the note can't be opened. What becomes of it then is told by its document. */
  readonly state = reactive({text: "", isWritable: false, failure: ""})
  private readonly surfaces = new Set<Surface>()
  private readonly file = new PluginDocument({
    savesByItself: true,
    changed: (text, isWritable) => Object.assign(this.state, {text, isWritable}),
    prepare: async () => {
      for (const surface of this.surfaces) {
        const text = await surface.read()
        if (text === this.state.text) continue
        this.state.text = text
        this.file.capture(text)
      }
    },
    resume: () => {},
    error: error => console.error("The quick note isn't saved", error),
  })
  private opening?: Promise<void>
  path = ""

  constructor(private readonly names: FileNames) {
    documentLifecycle.register({prepare: () => this.file.prepare(), resume: () => this.file.resume()})
  }

  get document() {
    return this.file.document
  }

  /** Opens the note. Its file is made with the first letter, under its name in this language. */
  open(locale: string): Promise<void> {
    this.opening ??= this.openNow(locale).catch(error => {
      this.opening = undefined
      this.state.failure = errorMessage(error)
    })
    return this.opening
  }

  private async openNow(locale: string) {
    this.path = await placeFor(this.names, locale)
    await this.file.open(this.path, {createOnSave: true})
    this.state.failure = ""
  }

  edit(text: string) {
    if (text === this.state.text || !this.state.isWritable) return
    this.state.text = text
    this.file.change(text)
  }

  /** An editor whose last words must not be missed. Answers the function that withdraws it. */
  addSurface(surface: Surface) {
    this.surfaces.add(surface)
    return () => this.surfaces.delete(surface)
  }
}

export const quickNote = new QuickNoteFile({en: "Quick note.md", zh: "随手小记.md"})
