import {errorFrom, hasCode, isRecord} from "../../../packages/core"
import {fsApi} from "../clients"
import {mergeValues} from "./merge-values"

type Values = Map<string, unknown>

/** Milliseconds between the last `set` and its write. */
const SAVE_DELAY = 300
const MAX_ATTEMPTS = 8

/** A copy that no later change of the value reaches. */
const snapshot = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value))

const parseValues = (text: string): Values => {
  const values = JSON.parse(text)
  if (!isRecord(values)) throw new Error("The file holds no JSON object")
  return new Map(Object.entries(values))
}

/**
 * A JSON object in a file that several windows may write. It is replaced as a whole, so that no reader sees
 * half of it, and a write keeps what others changed in the meantime.
 */
export class JsonStateFile {
  /** The values to write, in the order in which they are written. */
  preferences: Values = new Map()
  loaded = false
  readonly saveDelay = SAVE_DELAY

  /** What this window knows to be in the file: the rest was changed by others. */
  private known: Values = new Map()
  private timer?: ReturnType<typeof setTimeout>
  private requested = false
  private writing?: Promise<void>

  /**
   * @param joinedLevels how deep the changes of several windows are joined; records below change as a whole
   * @param onFailure told when the file could not be written
   */
  constructor(
    readonly filePath: string,
    private readonly joinedLevels = 1,
    private readonly onFailure?: (error: unknown) => void,
  ) {}

  async load() {
    if (this.loaded) return
    try {
      if (await fsApi.exists(this.filePath)) {
        this.preferences = parseValues(await fsApi.readFile(this.filePath))
        this.known = new Map(this.preferences)
      }
      this.loaded = true
    } catch (error) {
      console.error("加载", this.filePath, "失败.", error)
    }
  }

  /** The stored value as it is: to be checked before it is used. */
  get(key: string, fallback?: unknown): unknown {
    return this.preferences.get(key) ?? fallback
  }

  set(key: string, value: unknown) {
    this.preferences.set(key, snapshot(value))
    this.requested = true
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.flush(), this.saveDelay)
  }

  /** Starts over: the next write holds just the keys that are set from now on. */
  clear() {
    this.preferences = new Map()
  }

  /** Takes the present values as the ones that are in the file: only later changes are written over others'. */
  markKnown() {
    clearTimeout(this.timer)
    this.requested = false
    this.known = new Map(this.preferences)
  }

  /** Writes what was set; settles when that is done or has failed. */
  async flush(): Promise<void> {
    clearTimeout(this.timer)
    while (this.requested || this.writing) {
      this.writing ??= this.write().finally(() => {
        this.writing = undefined
      })
      await this.writing
    }
  }

  private async write() {
    this.requested = false
    try {
      const values = new Map(this.preferences)
      for (let attempt = 1; !(await this.replace(values)); attempt++)
        if (attempt === MAX_ATTEMPTS) throw new Error("Other windows keep changing the file")
      this.known = values
    } catch (error) {
      console.error("保存", this.filePath, "失败.", error)
      this.onFailure?.(error)
    }
  }

  /** Answers false when the file changed while it was being replaced. */
  private async replace(values: Values): Promise<boolean> {
    const current = (await fsApi.exists(this.filePath)) ? await fsApi.readFile(this.filePath) : undefined
    const others = await this.valuesOfOthers(current)
    const merge = (key: string, value: unknown) => {
      const theirs = others.get(key) ?? undefined
      return theirs === undefined ? value : mergeValues(this.known.get(key), value, theirs, this.joinedLevels)
    }
    const merged = [...values].map(([key, value]) => [key, merge(key, value)])
    const text = JSON.stringify(Object.fromEntries(merged), null, 2)
    if (text === current) return true
    const result =
      current === undefined
        ? await fsApi.create(this.filePath, text)
        : await fsApi.writeExistingFile(this.filePath, text, current)
    if (result.success) return true
    if (current === undefined ? hasCode(result, "EEXIST") : hasCode(result, "ECONFLICT", "ENOENT"))
      return false
    throw errorFrom(result)
  }

  private async valuesOfOthers(text = ""): Promise<Values> {
    try {
      return text.trim() ? parseValues(text) : new Map()
    } catch {
      // Someone may still find their settings in it.
      const copy = `${this.filePath}.damaged-${Date.now()}`
      const result = await fsApi.copy(this.filePath, copy)
      if (!result.success) throw errorFrom(result)
      return new Map()
    }
  }
}
