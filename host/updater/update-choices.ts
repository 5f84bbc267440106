/*
 * Keeps the user's update choices in two small files and in memory. The constructor starts reading
 * both, and the public methods wait for that, so none answers from the defaults too early or has
 * its change overwritten by the loading.
 */
import {join} from "node:path"
import {isRecord} from "../../packages/core"
import {StateFile} from "../state-file"

/** A version as people read it: some services put a "v" before it. */
export const withoutMark = (version: string) => version.replace(/^v/, "")

/** What the user has decided about updates: whether to look for them, and which versions to skip. */
export class UpdateChoices {
  private readonly automatic: StateFile
  private readonly ignored: StateFile
  private isAutomatic = true
  private skipped: string[] = []
  private readonly loaded: Promise<void>

  constructor(folder: string) {
    this.automatic = new StateFile(join(folder, "auto-update.json"))
    this.ignored = new StateFile(join(folder, "ignored-versions.json"))
    this.loaded = this.load()
  }

  private async load() {
    const [automatic, ignored] = await Promise.all(
      [this.automatic, this.ignored].map(file => file.read().catch(() => undefined)),
    )
    // Only a stored enabled: false switches checks off; a missing or unreadable file leaves them
    // on.
    this.isAutomatic = !(isRecord(automatic) && automatic.enabled === false)
    if (Array.isArray(ignored)) this.skipped = ignored.filter(entry => typeof entry === "string").slice(-100)
  }

  async looksForUpdates() {
    await this.loaded
    return this.isAutomatic
  }

  async setLooksForUpdates(isAutomatic: boolean) {
    await this.loaded
    this.isAutomatic = isAutomatic
    // A failed write is only logged: the choice then holds until the application ends.
    await this.automatic
      .write({enabled: isAutomatic})
      .catch(error => console.error("[updater] failed to persist auto-update pref:", error))
  }

  async isSkipped(version: string) {
    await this.loaded
    return this.skipped.includes(withoutMark(version))
  }

  async skip(version: string) {
    await this.loaded
    // With 100 versions stored, a new one pushes out the oldest. Skipping a version again doesn't
    // move it to the end.
    const skipped = [...new Set([...this.skipped, withoutMark(version)])].slice(-100)
    await this.ignored.write(skipped)
    this.skipped = skipped
  }
}
