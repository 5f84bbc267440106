import {isRecord} from "../../packages/core"
import type {StateFile} from "../state-file"

interface RememberedWindow {
  /** Names the window's record in its folder. */
  identity: string
  /** The workspace that it showed. */
  folder: string
}

const isRemembered = (value: unknown): value is RememberedWindow =>
  isRecord(value) && typeof value.identity === "string" && typeof value.folder === "string"

/**
 * Which windows are open, and on which folders, so that the next start brings them back: all that were open
 * when the application quit or was killed, or the one that was closed last.
 */
export class RememberedWindows {
  /** Folders by the windows' identities; the window used last comes last. */
  private readonly folders = new Map<string, string>()
  private isKept = false

  constructor(private readonly file: StateFile) {}

  /** The windows of the last run, the one used last at the end. They stay remembered until they are there. */
  async read(): Promise<RememberedWindow[]> {
    const stored = await this.file.read().catch(() => [])
    const windows = Array.isArray(stored) ? stored.filter(isRemembered) : []
    for (const {identity, folder} of windows)
      if (!this.folders.has(identity)) this.folders.set(identity, folder)
    return windows
  }

  identities(): string[] {
    return [...this.folders.keys()]
  }

  showsFolder(identity: string, folder: string) {
    this.folders.set(identity, folder)
    this.write()
  }

  used(identity: string) {
    const folder = this.folders.get(identity)
    if (folder === undefined) return
    this.folders.delete(identity)
    this.folders.set(identity, folder)
  }

  closed(identity: string) {
    if (this.isKept || this.folders.size === 1) return
    if (this.folders.delete(identity)) this.write()
  }

  /** A new window takes the place of one that can't go on: only it comes back. */
  replace(identity: string, successor: string) {
    const folder = this.folders.get(identity)
    if (folder === undefined) return
    this.folders.delete(identity)
    this.showsFolder(successor, folder)
  }

  /** The application quits: the windows that close from now on come back. */
  async keep() {
    this.isKept = true
    await this.write()
  }

  private write() {
    const windows = [...this.folders].map(([identity, folder]) => ({identity, folder}))
    return this.file.write(windows).catch(error => console.error("Could not remember the windows", error))
  }
}
