/*
 * Holds the words in one set, from which both the spellchecker and the file are supplied after
 * each change. Changes first wait for the single read, so early ones build on the stored words.
 */
import {hasCode} from "../../packages/core"
import type {StateFile} from "../state-file"

/** The user's own words: kept in a file and in the spellchecker. */
export class SpellcheckWords {
  private words = new Set<string>()
  private loading?: Promise<void>

  constructor(
    private readonly file: StateFile,
    /** Tells the spellchecker all words that it accepts beside its own. */
    private readonly accept: (words: string[]) => void,
  ) {}

  /** Reads the list, once. */
  load(): Promise<void> {
    // The promise is kept, so calls at the same time share one read.
    this.loading ??= this.read()
    return this.loading
  }

  async add(word: unknown) {
    await this.load()
    const trimmed = typeof word === "string" ? word.trim() : ""
    if (!trimmed) return
    this.words.add(trimmed)
    await this.save()
  }

  async replace(list: unknown) {
    if (!Array.isArray(list) || !list.every(word => typeof word === "string"))
      throw new Error("Spellcheck whitelist must be an array of strings")
    // Without this wait, a read that ends later would put the old words back.
    await this.load()
    this.words = new Set(list.map(word => word.trim()).filter(Boolean))
    await this.save()
  }

  private async read() {
    try {
      const list = await this.file.read()
      if (!Array.isArray(list)) return
      this.words = new Set(list.filter(word => typeof word === "string"))
      this.accept([...this.words])
    } catch (error) {
      // A missing file is created with an empty list, while a damaged one stays as it is until the
      // next change.
      if (hasCode(error, "ENOENT")) await this.save().catch(() => {})
      else console.error("load spellcheck whitelist failed", error)
    }
  }

  private save() {
    // Comes before the write, so the spellchecker is told even where saving fails.
    this.accept([...this.words])
    return this.file.write([...this.words].sort((one, other) => one.localeCompare(other)))
  }
}
