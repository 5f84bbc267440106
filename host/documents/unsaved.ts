import {type DocumentState, isDocumentDirty} from "../../packages/core"
import type {Dialogs, ShellWindow} from "../../shell"
import type {Ask} from "./ask"
import type {DocumentService} from "./service"

/** Who writes the documents: a window, or the host itself for drafts of windows that are gone. */
interface Writer {
  id: number
  /** Where the user is asked. */
  window?: ShellWindow
}

interface ResolveOptions {
  /** Save what is present without asking. */
  autoSave?: boolean
  /** Only documents at these paths or in these folders. */
  paths?: string[]
}

/** Asks the user, document by document, what becomes of unsaved text. */
export class UnsavedDocuments {
  constructor(
    private readonly service: DocumentService,
    private readonly dialogs: Dialogs,
    private readonly ask: Ask,
  ) {}

  /**
   * Answers true when every document concerned was saved or discarded; false when the user cancelled or a
   * save failed for good. The documents stay frozen either way.
   */
  async resolve(writer: Writer, {autoSave = false, paths}: ResolveOptions = {}): Promise<boolean> {
    this.service.freeze(writer.id, true)
    const isMeant = await this.service.testWithin(paths)
    const concerned = () =>
      this.service.list(writer.id).filter(document => document.writerId === writer.id && isMeant(document))
    for (const document of concerned())
      if (isDocumentDirty(document) && !(await this.settle(writer, document, autoSave))) return false
    return concerned().every(({revision, persistedRevision}) => revision === persistedRevision)
  }

  private async settle(writer: Writer, document: DocumentState, autoSave: boolean): Promise<boolean> {
    const {documentId, path} = document
    const isQuiet = autoSave && document.resourceState === "present"
    if (!isQuiet) {
      const answer = await this.ask(
        ({unsaved, unsavedDetail, save, discard, saveAs, cancel}) => ({
          kind: "warning",
          title: unsaved,
          message: path,
          detail: unsavedDetail,
          buttons: {save, discard, saveAs, cancel},
          defaultButton: "save",
        }),
        writer.window,
      )
      if (answer !== "save") return this.settleWithoutSaving(writer, document, answer)
    }
    for (let recreate = !isQuiet; ; recreate = true) {
      const result = await this.service.save(documentId, writer.id, {recreate})
      if (result.status === "saved" || result.status === "unchanged") return true
      const answer = await this.ask(
        ({saveFailed, retry, saveAs, discard, cancel}) => ({
          kind: "error",
          title: saveFailed,
          message: result.message,
          detail: path,
          buttons: {retry, saveAs, discard, cancel},
        }),
        writer.window,
      )
      if (answer !== "retry") return this.settleWithoutSaving(writer, document, answer)
    }
  }

  private async settleWithoutSaving(
    writer: Writer,
    {documentId, path}: DocumentState,
    answer: "discard" | "saveAs" | "cancel",
  ): Promise<boolean> {
    if (answer === "discard") await this.service.discard(documentId, writer.id)
    if (answer !== "saveAs") return answer === "discard"
    const target = await this.dialogs.pickSavePath({startPath: path}, writer.window)
    if (!target) return false
    try {
      await this.service.saveAs(documentId, writer.id, target, true)
      return true
    } catch (error) {
      await this.ask(({ok}) => ({kind: "error", message: error, buttons: {ok}}), writer.window)
      return false
    }
  }
}
