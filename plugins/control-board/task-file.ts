import {reactive} from "vue"
import {createTurns, type DocumentState, errorMessage} from "../../packages/core"
import type {PreparationReason} from "../../packages/core/channels/documents"
import {documentLifecycle, documentsApi} from "./host"
import {type FileNames, findFile, placeFor} from "./place"

/** Makes a new text of the file's. It can be made anew of the text that another program was faster to write. */
export type Change = (text: string) => string

const apply = (changes: readonly Change[], text: string) =>
  changes.reduce((changed, change) => change(changed), text)

/** What this window has made of the file's text with its first changes. */
interface Draft {
  text: string
  /** How many of the changes are in it. */
  count: number
}

/** These end the window: what is not in the document by then would be lost. */
const closingReasons: readonly PreparationReason[] = ["close", "quit", "update"]

/**
 * The Markdown file with the tasks. Each change is saved at once, also when windows and other programs write the
 * same file. What can't be saved is kept, and tried again.
 */
class TaskFile {
  readonly state = reactive({text: "", failure: "", isShared: false})

  private document?: DocumentState
  /** What the disk doesn't have yet. */
  private changes: Change[] = []
  /** The text that the changes start from. */
  private base = ""
  private draft?: Draft
  /** Of the user who has made the last change. */
  private locale = ""
  private readonly inTurn = createTurns()

  constructor(private readonly names: FileNames) {
    documentsApi.onChange(state => {
      if (state.documentId === this.document?.documentId) this.take(state)
    })
    documentLifecycle.register({
      prepare: async reason => {
        await this.sync()
        const isInDocument = this.draft?.count === this.changes.length
        if (this.changes.length && !isInDocument && closingReasons.includes(reason))
          throw new Error(this.state.failure)
      },
      resume: () => void this.sync(),
    })
  }

  get path() {
    return this.document?.path ?? ""
  }

  /** Shows the change at once. The file is made under its name in this language when there is none. */
  change(change: Change, locale: string): Promise<void> {
    this.changes.push(change)
    this.locale = locale
    this.show()
    return this.sync()
  }

  /** Shows the file if there is one, and writes what isn't saved yet. A failure stands in the state. */
  sync(): Promise<void> {
    return this.inTurn(async () => {
      try {
        const found = this.document ? undefined : await findFile(this.names)
        if (found) this.take(await documentsApi.open(found))
        while (this.changes.length) await this.write()
        this.state.failure = ""
      } catch (error) {
        this.state.failure = errorMessage(error)
      }
    })
  }

  private async write() {
    const isOpen = this.document !== undefined
    const path = this.path || (await placeFor(this.names, this.locale))
    // Opened anew, the document has the file's latest text.
    this.take(await documentsApi.open(path, {createOnSave: true}))
    const {documentId} = this.document!
    try {
      await this.writeInto(documentId)
    } finally {
      if (isOpen) await documentsApi.release(documentId, false, true).catch(() => {})
    }
  }

  private async writeInto(documentId: string) {
    const changes = [...this.changes]
    for (let disk: string | undefined; ; ) {
      if (disk !== undefined) this.base = disk
      this.draft = {text: apply(changes, this.base), count: changes.length}
      await this.edit(this.draft.text)
      const result = await documentsApi.save(documentId, disk !== undefined, disk, true)
      if (result.status === "saved" || result.status === "unchanged") {
        this.settle()
        this.take(result.snapshot)
        return
      }
      // The edits of a tab are not ours to give up: it offers the user both texts.
      if (result.status !== "conflict" || this.state.isShared) throw new Error(result.message)
      disk = (await documentsApi.versions(documentId)).disk
    }
  }

  private async edit(content: string) {
    const {documentId, revision: baseRevision, pathEpoch, leaseEpoch} = this.document!
    const operationId = crypto.randomUUID()
    const edit = {documentId, operationId, baseRevision, pathEpoch, leaseEpoch, content}
    this.take(await documentsApi.edit(edit))
  }

  /** The draft is on the disk. */
  private settle() {
    if (!this.draft) return
    this.changes.splice(0, this.draft.count)
    this.base = this.draft.text
    this.draft = undefined
  }

  /** Notices and answers may overtake one another. */
  private take(state: DocumentState) {
    const known = this.document
    const isOld =
      known?.documentId === state.documentId && (state.stateVersion ?? 0) < (known.stateVersion ?? 0)
    if (!isOld) this.document = state
    const {content, revision, persistedRevision} = this.document!
    const isSaved = revision === persistedRevision
    const isDraft = content === this.draft?.text
    if (isSaved && isDraft) this.settle()
    else if (!isDraft) this.base = content
    this.state.isShared = !isSaved && (this.state.isShared || !isDraft)
    this.show()
  }

  private show() {
    this.state.text = apply(this.changes, this.base)
  }
}

export const agenda = new TaskFile({en: "Agenda.md", zh: "今日安排.md"})
