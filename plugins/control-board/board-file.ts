import {reactive} from "vue"
import {errorMessage} from "../../packages/core"
import {documentLifecycle, documentsApi, fsApi, initialNotesApi, PluginDocument} from "./host"

interface Surface {
  /** The text that it shows, with what was typed last. */
  read(): Promise<string>
}

/**
 * One of the board's two Markdown files in the notes folder. All its views in the window share it, and it stays open
 * while the plugin is on.
 */
export class BoardFile {
  readonly state = reactive({text: "", isOpen: false, isWritable: false, failure: ""})
  private readonly surfaces = new Set<Surface>()
  private readonly document = new PluginDocument({
    changed: (text, isWritable) => Object.assign(this.state, {text, isWritable, isOpen: true, failure: ""}),
    prepare: async () => {
      for (const surface of this.surfaces) {
        const text = await surface.read()
        if (text === this.state.text) continue
        this.state.text = text
        this.document.capture(text)
      }
    },
    resume: () => {},
    error: error => this.fail(error),
  })
  private opening: Promise<void> = Promise.resolve()
  path = ""

  /** @param names in the languages of the interface; the first file that exists is taken */
  constructor(private readonly names: {en: string; zh: string}) {
    documentLifecycle.register({prepare: () => this.document.prepare(), resume: () => this.document.resume()})
  }

  private fail(error: unknown) {
    this.state.failure = errorMessage(error)
  }

  private async find(folder: string): Promise<string | undefined> {
    for (const name of Object.values(this.names)) {
      const path = await fsApi.join(folder, name)
      if (await fsApi.exists(path)) return path
    }
  }

  /**
   * Opens the file if it is there. A failure stands in the state.
   * @param locale makes it, under a name in this language, when it isn't
   */
  open(locale?: string): Promise<void> {
    this.opening = this.opening
      .then(() => (this.state.isOpen ? undefined : this.openNow(locale)))
      .catch(error => this.fail(error))
    return this.opening
  }

  private async openNow(locale?: string) {
    const folder = await initialNotesApi.get()
    let path = await this.find(folder)
    if (!path && locale) {
      path = await fsApi.join(folder, locale.startsWith("zh") ? this.names.zh : this.names.en)
      await fsApi.mkdir(folder, {recursive: true})
      const made = await fsApi.create(path, "")
      if (!made.success) throw new Error(made.message)
    }
    if (!path) return
    this.path = path
    await this.document.open(path)
  }

  edit(text: string) {
    if (text === this.state.text || !this.state.isWritable) return
    this.state.text = text
    this.document.change(text)
  }

  /** An editor whose last words must not be missed. Answers the function that withdraws it. */
  addSurface(surface: Surface) {
    this.surfaces.add(surface)
    return () => this.surfaces.delete(surface)
  }

  /** Lets this window write what another one has written so far. */
  async takeOver() {
    await documentsApi.takeOver(this.document.client.state.documentId)
  }
}

export const quickNote = new BoardFile({en: "Quick note.md", zh: "随手小记.md"})
export const agenda = new BoardFile({en: "Agenda.md", zh: "今日安排.md"})
