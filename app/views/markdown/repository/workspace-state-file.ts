import {errorFrom, errorMessage, isRecord} from "../../../../packages/core"
import {fsApi} from "../../../services"

/** Milliseconds between the last change and its write. */
const SAVE_DELAY = 250

/**
 * One JSON file of the workspace's state folder, written a moment after its last change. Other windows write it too:
 * each changes only its own entries.
 */
export class WorkspaceStateFile<Entry> {
  files: Record<string, Entry> = {}
  /** False when the file was there but could not be read. */
  wasReadable = true
  private readonly changed = new Set<string>()
  private timer?: ReturnType<typeof setTimeout>
  private saving = Promise.resolve()

  constructor(
    readonly folder: string,
    readonly name: string,
    private readonly saveError: string,
    private readonly isUsable: (entry: unknown) => entry is Entry,
  ) {}

  private get path() {
    return `${this.folder}/${this.name}`
  }

  async load() {
    try {
      this.files = (await this.read()) ?? {}
    } catch (error) {
      console.error("Could not read workspace UI state", error)
      this.wasReadable = false
    }
    return this
  }

  /** Answers nothing when there is no file. */
  private async read(): Promise<Record<string, Entry> | undefined> {
    if (!(await fsApi.exists(this.path))) return undefined
    const stored: unknown = JSON.parse(await fsApi.readFile(this.path))
    const files = isRecord(stored) && isRecord(stored.files) ? Object.entries(stored.files) : []
    return Object.fromEntries(files.filter((file): file is [string, Entry] => this.isUsable(file[1])))
  }

  /** To be told of each entry that was changed or deleted. */
  saveSoon(id: string) {
    this.changed.add(id)
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.save(), SAVE_DELAY)
  }

  save(): Promise<void> {
    clearTimeout(this.timer)
    this.saving = this.saving.then(() => this.write())
    return this.saving
  }

  private async write() {
    if (!this.changed.size) return
    const stored = await this.read().catch(() => undefined)
    const changed = [...this.changed]
    this.changed.clear()
    if (stored) {
      for (const id of changed) {
        const entry = this.files[id]
        if (entry) stored[id] = entry
        else delete stored[id]
      }
      this.files = stored
    }
    try {
      // Not the folders above it: a workspace that is away must not come back as an empty folder.
      await fsApi.mkdir(this.folder)
      const result = await fsApi.writeFile(
        this.path,
        JSON.stringify({version: 1, files: this.files}, null, 2),
      )
      if (!result.success) throw errorFrom(result)
    } catch (error) {
      for (const id of changed) this.changed.add(id)
      console.error(this.saveError, errorMessage(error))
    }
  }
}
