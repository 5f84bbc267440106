import {errorFrom, errorMessage, isRecord} from "../../../../packages/core"
import {fsApi} from "../../../services"

/** Milliseconds between the last change and its write. */
const SAVE_DELAY = 250

/** One JSON file of the workspace's state folder, written whole a moment after its last change. */
export class WorkspaceStateFile<Entry> {
  files: Record<string, Entry> = {}
  /** False when the file was there but could not be read. */
  wasReadable = true
  private timer?: ReturnType<typeof setTimeout>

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
      if (await fsApi.exists(this.path)) this.files = this.read(JSON.parse(await fsApi.readFile(this.path)))
    } catch (error) {
      console.error("Could not read workspace UI state", error)
      this.wasReadable = false
    }
    return this
  }

  private read(stored: unknown): Record<string, Entry> {
    const files = isRecord(stored) && isRecord(stored.files) ? Object.entries(stored.files) : []
    return Object.fromEntries(files.filter((file): file is [string, Entry] => this.isUsable(file[1])))
  }

  saveSoon() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.save(), SAVE_DELAY)
  }

  async save() {
    clearTimeout(this.timer)
    try {
      // Not the folders above it: a workspace that is away must not come back as an empty folder.
      await fsApi.mkdir(this.folder)
      const result = await fsApi.writeFile(
        this.path,
        JSON.stringify({version: 1, files: this.files}, null, 2),
      )
      if (!result.success) throw errorFrom(result)
    } catch (error) {
      console.error(this.saveError, errorMessage(error))
    }
  }
}
