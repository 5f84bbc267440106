import {mkdir, open, readFile, rename} from "node:fs/promises"
import {dirname} from "node:path"

/** A small JSON file of the host's own. It holds an old value or the new one, never a part of either. */
export class StateFile {
  private lastWrite: Promise<void> = Promise.resolve()

  /** @param mode who may read and write it; everybody, as far as the system's mask allows, by default */
  constructor(
    readonly path: string,
    private readonly mode = 0o666,
  ) {}

  /** Rejects when the file is missing (ENOENT) or damaged. */
  async read(): Promise<unknown> {
    return JSON.parse(await readFile(this.path, "utf8"))
  }

  /** Writes follow one another in the order of the calls. */
  write(value: unknown): Promise<void> {
    const text = `${JSON.stringify(value, null, 2)}\n`
    const written = this.lastWrite.catch(() => {}).then(() => this.replace(text))
    this.lastWrite = written
    return written
  }

  private async replace(text: string) {
    const temporary = `${this.path}.tmp`
    await mkdir(dirname(this.path), {recursive: true})
    const file = await open(temporary, "w", this.mode)
    try {
      await file.writeFile(text)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temporary, this.path)
  }
}
